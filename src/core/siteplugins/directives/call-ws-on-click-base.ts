import { Directive, inject, input } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import type { CoreSitePluginsWSPreSets } from '../providers/siteplugins';
import { CoreSitePluginsCallWSBaseDirective } from './call-ws-base';

/** Base of what calls a web service when its element is tapped. */
@Directive({ host: { '(click)': 'tap($event)' } })
export abstract class CoreSitePluginsCallWSOnClickBaseDirective extends CoreSitePluginsCallWSBaseDirective {
    /** Asks before the call. An empty text stands for "Are you sure?". */
    readonly confirmMessage = input<string>();
    readonly showError = input<unknown>();

    protected readonly translate = inject(TranslateService);
    private isRunning = false;

    protected async tap(event: Event): Promise<void> {
        event.preventDefault();
        event.stopPropagation();
        // A second tap would send the same again.
        if (this.isRunning) {
            return;
        }
        this.isRunning = true;
        try {
            const message = this.confirmMessage();
            if (message !== undefined) {
                await this.domUtils.showConfirm(message || this.translate.instant('core.areyousure'));
            }
            await this.callWithLoading();
        } catch (error) {
            // Also when the page is gone: nobody should believe that it was sent.
            if (this.showError() === undefined || this.utils.isTrueOrOne(this.showError())) {
                void this.domUtils.showErrorModalDefault(error, 'core.serverconnection', true);
            }
        } finally {
            this.isRunning = false;
        }
    }

    /** Templates that send something turn stored answers off. That must not count as failed while it may still arrive. */
    protected override getPreSetsForWS(): CoreSitePluginsWSPreSets | undefined {
        const preSets = this.preSets();
        const isChange = [preSets?.getFromCache, preSets?.saveToCache].every((isWanted) => isWanted !== undefined && !isWanted);

        return isChange ? { ...preSets, isChange } : preSets;
    }

    private async callWithLoading(): Promise<void> {
        const loading = this.domUtils.showModalLoading();
        try {
            await this.callWS();
        } finally {
            loading.dismiss();
        }
    }
}
