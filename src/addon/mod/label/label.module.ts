import { NgModule } from '@angular/core';

import { registerActivity } from '@core/activity/classes/register-activity';
import { CoreConstants } from '@singletons/constants';

import { AddonModLabelProvider } from './providers/label';
import { AddonModLabelPrefetchHandler } from './providers/label-download';

/** The feature's services without its handlers, for code that needs them as a group. */
export const ADDON_MOD_LABEL_PROVIDERS = [AddonModLabelProvider] as const;

@NgModule()
export class AddonModLabelModule {
    constructor() {
        registerActivity({
            type: 'label',
            name: 'AddonModLabel',
            // It stands in its course as the text that it is.
            component: undefined,
            isResource: true,
            features: [CoreConstants.FEATURE_IDNUMBER],
            fillRow: (row, module) => {
                const title = module.description || module.handlerData?.title || '';
                // Style sheets of sites know it by this name.
                Object.assign(row, { icon: '', title, a11yTitle: '', class: 'addon-mod-label-handler' });
                // Or the course would show it twice.
                module.description = '';
            },
            download: AddonModLabelPrefetchHandler,
            sync: undefined,
            links: { instanceIdParam: 'l' },
        });
    }
}
