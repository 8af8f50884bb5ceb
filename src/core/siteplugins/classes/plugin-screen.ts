import { Directive, inject, Signal } from '@angular/core';

import type { CorePageHooks } from '@navigation/page-host';
import { CoreLoggerProvider } from '@providers/logger';

import type { CoreSitePluginsPluginContentComponent } from '../components/plugin-content/plugin-content';
import { isScriptMistake } from './script-mistake';

/** Base of pages that show what a plug-in gives: its script may take part in the life of the page. */
@Directive()
export abstract class CoreSitePluginsScreen implements CorePageHooks {
    protected abstract readonly content: Signal<CoreSitePluginsPluginContentComponent | undefined>;

    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreSitePluginsScreen');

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

    /** Only there if the script may refuse: other pages can be swiped away, and nobody is kept while the content loads. */
    get ionViewCanLeave(): (() => Promise<boolean | void>) | undefined {
        const content = this.content();

        return content?.hasComponentFunction('ionViewCanLeave') ? () => this.askScript(content) : undefined;
    }

    private async askScript(content: CoreSitePluginsPluginContentComponent): Promise<boolean | void> {
        try {
            return (await content.callComponentFunction('ionViewCanLeave')) as boolean | void;
        } catch (error) {
            // A script says "stay" with a failure too. One that has a mistake would keep the user here for ever.
            if (!isScriptMistake(error)) {
                throw error;
            }
            this.logger.error('Error evaluating javascript', error);
        }
    }
}
