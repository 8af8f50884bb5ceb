import { Service } from '@angular/core';

import type { AddonNotificationsProcessor } from '@addon/notifications/providers/records';
import { CoreDelegate, CoreDelegateHandler } from '@providers/delegate';

/** Offers the settings of one way that notifications take, such as the one to phones. */
export interface AddonMessageOutputHandler extends CoreDelegateHandler {
    /** The way's name on the site. */
    processorName: string;
    getDisplayData(processor: AddonNotificationsProcessor): AddonMessageOutputHandlerData;
}

/** An entry of the menu of notification preferences. */
export interface AddonMessageOutputHandlerData {
    priority: number;
    /** Key of the entry's text, or the text. */
    label: string;
    icon: string;
    /** The page that it opens. */
    page: string;
    pageParams?: Record<string, unknown>;
}

@Service()
export class AddonMessageOutputDelegate extends CoreDelegate<AddonMessageOutputHandler> {
    protected override readonly handlerNameProperty = 'processorName';

    constructor() {
        super('AddonMessageOutputDelegate');
    }

    getDisplayData(processor: AddonNotificationsProcessor): AddonMessageOutputHandlerData | undefined {
        return this.executeFunctionOnEnabled(processor.name, 'getDisplayData', [processor]);
    }
}
