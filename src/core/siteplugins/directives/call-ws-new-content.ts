import { Directive, input } from '@angular/core';

import type { CoreSiteWSPreSets } from '@providers/site';

import { CoreSitePluginsCallWSOnClickBaseDirective } from './call-ws-on-click-base';
import { NewContentInputs, NewContentOpener } from './new-content-opener';

/** Calls a web service when its element is tapped, and opens content that gets the answer as arguments. */
@Directive({ selector: '[core-site-plugins-call-ws-new-content]' })
export class CoreSitePluginsCallWSNewContentDirective
    extends CoreSitePluginsCallWSOnClickBaseDirective
    implements NewContentInputs
{
    readonly component = input<string>();
    readonly method = input<string>();
    readonly args = input<Record<string, unknown>>();
    readonly title = input<string>();
    readonly samePage = input<unknown>();
    readonly useOtherData = input<unknown>();
    readonly jsData = input<unknown>();
    readonly newContentPreSets = input<CoreSiteWSPreSets>();
    readonly ptrEnabled = input<unknown>();

    private readonly opener = new NewContentOpener();

    protected override wsCallSuccess(answer: unknown): void {
        // Whoever has left meanwhile is not led back.
        if (!this.screen.isGone) {
            void this.opener.open(this, this.newContentPreSets(), { ...(answer as object) });
        }
    }
}
