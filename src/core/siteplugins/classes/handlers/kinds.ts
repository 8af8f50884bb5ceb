import { inject } from '@angular/core';

import { CoreBlockDelegate } from '@core/block/providers/delegate';
import { CoreCourseModulePrefetchDelegate } from '@core/course/downloads/module-prefetch-delegate';
import { CoreCourseFormatDelegate } from '@core/course/providers/format-delegate';
import { CoreCourseModuleDelegate } from '@core/course/providers/module-delegate';
import { CoreCourseOptionsDelegate } from '@core/course/providers/options-delegate';
import { CoreMainMenuDelegate } from '@core/mainmenu/providers/delegate';
import { CoreQuestionBehaviourDelegate } from '@core/question/providers/behaviour-delegate';
import { CoreQuestionDelegate, CoreQuestionHandler } from '@core/question/providers/question-delegate';
import type { CoreQuestionOwner, CoreQuestionRecord } from '@core/question/providers/records';
import { CoreSettingsDelegate } from '@core/settings/providers/delegate';
import { CoreUserProfileFieldDelegate } from '@core/user/providers/profile-field-delegate';
import { CoreUserDelegate } from '@core/user/providers/user-delegate';

import type { CoreSitePluginsKinds } from '../../providers/kinds';
import { CoreSitePluginsBlockHandler } from './block-handler';
import { CoreSitePluginsCourseFormatHandler } from './course-format-handler';
import { CoreSitePluginsCourseOptionHandler } from './course-option-handler';
import { CoreSitePluginsMainMenuHandler } from './main-menu-handler';
import { CoreSitePluginsModuleHandler } from './module-handler';
import { CoreSitePluginsModulePrefetchHandler } from './module-prefetch-handler';
import { CoreSitePluginsQuestionBehaviourHandler } from './question-behaviour-handler';
import { CoreSitePluginsQuestionHandler } from './question-handler';
import { CoreSitePluginsSettingsHandler } from './settings-handler';
import { CoreSitePluginsUserProfileFieldHandler } from './user-profile-field-handler';
import { CoreSitePluginsUserProfileHandler } from './user-profile-handler';

/** What plug-ins can add to the app's core, by the names of its delegates. */
export const CORE_SITE_PLUGINS_KINDS: CoreSitePluginsKinds = {
    CoreMainMenuDelegate: {
        delegate: CoreMainMenuDelegate,
        needs: 'displaydata',
        createHandler: (origin) => new CoreSitePluginsMainMenuHandler(origin),
    },
    CoreCourseModuleDelegate: {
        delegate: CoreCourseModuleDelegate,
        prefix: 'mod_',
        needs: 'displaydata',
        createHandler: (origin) => {
            if (Object.keys(origin.schema.offlinefunctions ?? {}).length) {
                void inject(CoreCourseModulePrefetchDelegate).admitHandler(new CoreSitePluginsModulePrefetchHandler(origin));
            }

            return new CoreSitePluginsModuleHandler(origin);
        },
    },
    CoreUserDelegate: {
        delegate: CoreUserDelegate,
        needs: 'displaydata',
        createHandler: (origin) => new CoreSitePluginsUserProfileHandler(origin),
    },
    CoreCourseOptionsDelegate: {
        delegate: CoreCourseOptionsDelegate,
        needs: 'displaydata',
        createHandler: (origin) => new CoreSitePluginsCourseOptionHandler(origin),
    },
    CoreCourseFormatDelegate: {
        delegate: CoreCourseFormatDelegate,
        prefix: 'format_',
        createHandler: (origin) => new CoreSitePluginsCourseFormatHandler(origin),
    },
    CoreSettingsDelegate: {
        delegate: CoreSettingsDelegate,
        needs: 'displaydata',
        createHandler: (origin) => new CoreSitePluginsSettingsHandler(origin),
    },
    CoreBlockDelegate: {
        delegate: CoreBlockDelegate,
        prefix: 'block_',
        createHandler: (origin) => new CoreSitePluginsBlockHandler(origin),
    },
    CoreUserProfileFieldDelegate: {
        delegate: CoreUserProfileFieldDelegate,
        prefix: 'profilefield_',
        needs: 'method',
        createHandler: (origin) => new CoreSitePluginsUserProfileFieldHandler(origin),
    },
    CoreQuestionDelegate: {
        delegate: CoreQuestionDelegate,
        needs: 'method',
        createHandler: (origin) => new CoreSitePluginsQuestionHandler(origin),
        optional: [
            'getBehaviour',
            'getPreventSubmitMessage',
            'prepareAnswers',
            'validateSequenceCheck',
            'clearTmpData',
            'getAdditionalDownloadableFiles',
            'prepareSyncData',
            'deleteOfflineData',
        ] satisfies (keyof CoreQuestionHandler)[],
        getScriptArguments: (_operation, params) => {
            // Whose question it is, scripts get in pieces.
            const owner = params.at(-1) as Partial<CoreQuestionOwner> | undefined;

            return owner?.componentId === undefined
                ? params
                : [...params.slice(0, -1), owner.component, owner.componentId, owner.siteId];
        },
    },
    CoreQuestionBehaviourDelegate: {
        delegate: CoreQuestionBehaviourDelegate,
        prefix: 'qbehaviour_',
        needs: 'method',
        createHandler: (origin) => new CoreSitePluginsQuestionBehaviourHandler(origin),
        getScriptArguments: (operation, params) => {
            if (operation !== 'determineNewState') {
                return params;
            }
            const [attemptId, question, { component, componentId, siteId }] = params as [
                number,
                CoreQuestionRecord,
                CoreQuestionOwner,
            ];

            return [component, attemptId, question, componentId, siteId];
        },
    },
};
