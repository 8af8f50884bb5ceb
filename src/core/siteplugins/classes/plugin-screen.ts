import { Directive, inject } from '@angular/core';

import type { CorePageHooks } from '@navigation/page-host';
import { CoreLoggerProvider } from '@providers/logger';

const MISTAKES = [TypeError, ReferenceError, RangeError];

/** Base of pages that show what a plug-in gives: its script may take part in the life of the page. */
@Directive()
export abstract class CoreSitePluginsScreen implements CorePageHooks {
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreSitePluginsScreen');

    ionViewWillEnter(): void {
        this.callScript('ionViewWillEnter');
    }

    ionViewDidEnter(): void {
        this.callScript('ionViewDidEnter');
    }

    ionViewWillLeave(): void {
        this.callScript('ionViewWillLeave');
    }

    ionViewDidLeave(): void {
        this.callScript('ionViewDidLeave');
    }

    ionViewWillUnload(): void {
        this.callScript('ionViewWillUnload');
    }

    async ionViewCanLeave(): Promise<boolean | void> {
        try {
            return (await this.callScript('ionViewCanLeave')) as boolean | void;
        } catch (error) {
            // A script says "stay" with a failure too. One that has a mistake would keep the user here for ever.
            if (!MISTAKES.some((mistake) => error instanceof mistake)) {
                throw error;
            }
            this.logger.error('Error evaluating javascript', error);
        }
    }

    protected abstract callScript(name: keyof CorePageHooks): unknown;
}
