import { Directive, Signal } from '@angular/core';

import type { CorePageHooks } from '@navigation/page-host';

import type { CoreSitePluginsPluginContentComponent } from '../components/plugin-content/plugin-content';

/** Base of pages that show what a plug-in gives: its script may take part in the life of the page. */
@Directive()
export abstract class CoreSitePluginsScreen implements CorePageHooks {
    protected abstract readonly content: Signal<CoreSitePluginsPluginContentComponent | undefined>;

    ionViewWillEnter(): void {
        this.content()?.callComponentFunction('ionViewWillEnter');
    }

    ionViewDidEnter(): void {
        this.content()?.callComponentFunction('ionViewDidEnter');
    }

    ionViewWillLeave(): void {
        this.content()?.callComponentFunction('ionViewWillLeave');
    }

    ionViewDidLeave(): void {
        this.content()?.callComponentFunction('ionViewDidLeave');
    }

    ionViewWillUnload(): void {
        this.content()?.callComponentFunction('ionViewWillUnload');
    }
}
