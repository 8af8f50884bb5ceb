import { Directive } from '@angular/core';

import type { CorePageHooks } from '@navigation/page-host';

/** Base of pages that show what a plug-in gives: its script may take part in the life of the page. */
@Directive()
export abstract class CoreSitePluginsScreen implements CorePageHooks {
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

    ionViewCanLeave(): boolean | void | Promise<boolean | void> {
        return this.callScript('ionViewCanLeave') as boolean | void | Promise<boolean | void>;
    }

    protected abstract callScript(name: keyof CorePageHooks): unknown;
}
