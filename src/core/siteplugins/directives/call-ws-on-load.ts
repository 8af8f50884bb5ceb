import { Directive, OnInit } from '@angular/core';

import { CoreSitePluginsCallWSBaseDirective } from './call-ws-base';

/** Calls a web service as soon as its element is there, such as to note that something was viewed. */
@Directive({ selector: '[core-site-plugins-call-ws-on-load]' })
export class CoreSitePluginsCallWSOnLoadDirective extends CoreSitePluginsCallWSBaseDirective implements OnInit {
    ngOnInit(): void {
        void this.utils.ignoreErrors(this.callWS());
    }
}
