import { Directive, inject, input } from '@angular/core';

import { NAV_PAGE, NavController } from '@navigation/nav-controller';

import { CoreSitePluginsCallWSOnClickBaseDirective } from './call-ws-on-click-base';

/** Calls a web service when its element is tapped. */
@Directive({ selector: '[core-site-plugins-call-ws]' })
export class CoreSitePluginsCallWSDirective extends CoreSitePluginsCallWSOnClickBaseDirective {
    /** An empty text stands for "Success". */
    readonly successMessage = input<string>();
    readonly goBackOnSuccess = input<unknown>();
    readonly refreshOnSuccess = input<unknown>();

    private readonly navController = inject(NavController, { optional: true });
    private readonly page = inject(NAV_PAGE, { optional: true });

    protected override wsCallSuccess(): void {
        const message = this.successMessage();
        if (message !== undefined) {
            this.domUtils.showToast(message || this.translate.instant('core.success'));
        }
        if (this.utils.isTrueOrOne(this.goBackOnSuccess())) {
            void (this.page && this.navController?.leave(this.page));
        } else if (this.utils.isTrueOrOne(this.refreshOnSuccess()) && !this.screen.isGone) {
            void this.parentContent?.refreshContent(true);
        }
    }
}
