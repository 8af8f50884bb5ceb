import { inject, NgModule, Type } from '@angular/core';

import { registerActivity } from '@core/activity/classes/register-activity';
import { CoreTagAreaDelegate } from '@core/tag/providers/area-delegate';
import { CorePages } from '@navigation/pages';
import { CoreConstants } from '@singletons/constants';

import type { AddonModDataFieldHandler } from './classes/field-handler';
import {
    AddonModDataFieldCheckboxHandler,
    AddonModDataFieldMenuHandler,
    AddonModDataFieldMultimenuHandler,
    AddonModDataFieldRadiobuttonHandler,
} from './fields/choice-handlers';
import { AddonModDataFieldDateHandler } from './fields/date-handler';
import { AddonModDataFieldFileHandler, AddonModDataFieldPictureHandler } from './fields/file-handlers';
import { AddonModDataFieldLatlongHandler } from './fields/latlong-handler';
import {
    AddonModDataFieldNumberHandler,
    AddonModDataFieldTextareaHandler,
    AddonModDataFieldTextHandler,
    AddonModDataFieldUrlHandler,
} from './fields/text-handlers';
import { AddonModDataPrefetchHandler } from './providers/data-download';
import { AddonModDataSyncProvider } from './providers/data-sync';
import { AddonModDataFieldsDelegate } from './providers/fields-delegate';
import {
    AddonModDataApproveLinkHandler,
    AddonModDataDeleteLinkHandler,
    AddonModDataEditLinkHandler,
    AddonModDataShowLinkHandler,
} from './providers/link-handlers';
import { AddonModDataTagAreaHandler } from './providers/tag-area-handler';

const PAGES = {
    AddonModDataEntryPage: () => import('./pages/entry/entry').then((m) => m.AddonModDataEntryPage),
    AddonModDataEditPage: () => import('./pages/edit/edit').then((m) => m.AddonModDataEditPage),
    AddonModDataSearchPage: () => import('./pages/search/search').then((m) => m.AddonModDataSearchPage),
};

declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

const FIELDS: Type<AddonModDataFieldHandler>[] = [
    AddonModDataFieldCheckboxHandler,
    AddonModDataFieldDateHandler,
    AddonModDataFieldFileHandler,
    AddonModDataFieldLatlongHandler,
    AddonModDataFieldMenuHandler,
    AddonModDataFieldMultimenuHandler,
    AddonModDataFieldNumberHandler,
    AddonModDataFieldPictureHandler,
    AddonModDataFieldRadiobuttonHandler,
    AddonModDataFieldTextHandler,
    AddonModDataFieldTextareaHandler,
    AddonModDataFieldUrlHandler,
];

@NgModule()
export class AddonModDataModule {
    constructor() {
        const fields = inject(AddonModDataFieldsDelegate);
        FIELDS.forEach((handler) => fields.registerHandler(inject(handler)));
        inject(CorePages).register(PAGES);
        registerActivity({
            type: 'data',
            name: 'AddonModData',
            component: () => import('./components/index/index').then((m) => m.AddonModDataIndexComponent),
            features: [
                CoreConstants.FEATURE_GROUPS,
                CoreConstants.FEATURE_GROUPINGS,
                CoreConstants.FEATURE_COMPLETION_HAS_RULES,
                CoreConstants.FEATURE_GRADE_HAS_GRADE,
                CoreConstants.FEATURE_GRADE_OUTCOMES,
                CoreConstants.FEATURE_RATE,
                CoreConstants.FEATURE_COMMENT,
            ],
            download: AddonModDataPrefetchHandler,
            sync: AddonModDataSyncProvider,
            links: {
                instanceIdParam: 'd',
                others: [
                    AddonModDataApproveLinkHandler,
                    AddonModDataDeleteLinkHandler,
                    AddonModDataShowLinkHandler,
                    AddonModDataEditLinkHandler,
                ],
            },
        });
        inject(CoreTagAreaDelegate).registerHandler(inject(AddonModDataTagAreaHandler));
    }
}
