import { inject } from '@angular/core';

import { CoreCourseProvider } from '@core/course/providers/course';
import type {
    CoreCourseModuleHandler,
    CoreCourseModuleHandlerData,
    CoreCourseModuleMainComponentType,
} from '@core/course/providers/module-handler';
import type { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreLoggerProvider } from '@providers/logger';

import type { CoreSitePluginsHandlerOrigin } from '../../providers/kinds';
import { CoreSitePluginsProvider } from '../../providers/siteplugins';
import { CoreSitePluginsBaseHandler } from './base-handler';

/** A type of activity. */
export class CoreSitePluginsModuleHandler extends CoreSitePluginsBaseHandler implements CoreCourseModuleHandler {
    readonly modName = this.origin.key;
    readonly supportedFeatures = this.origin.schema.supportedfeatures;
    readonly supportsFeature?: (feature: string) => unknown;

    private readonly courseProvider = inject(CoreCourseProvider);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreSitePluginsModuleHandler');
    private readonly sitePlugins = inject(CoreSitePluginsProvider);

    constructor(origin: CoreSitePluginsHandlerOrigin) {
        super(origin);
        const script = origin.initResult.jsResult as { supportsFeature?: unknown } | undefined;
        if (typeof script?.supportsFeature === 'function') {
            this.supportsFeature = script.supportsFeature.bind(script);
        }
    }

    getData(
        module: CoreCourseModuleData,
        courseId: number,
        _sectionId?: number,
        forCoursePage?: boolean,
    ): CoreCourseModuleHandlerData {
        const { displaydata, coursepagemethod, downloadbutton, offlinefunctions, method } = this.origin.schema;
        const icon = displaydata?.icon || this.courseProvider.getModuleIconSrc(this.modName, module.modicon);
        const look = { icon, class: displaydata?.class };
        const courseMethod = forCoursePage ? coursepagemethod : undefined;
        if (module.noviewlink && !courseMethod) {
            const title = module.description || module.handlerData?.title || '';
            // Or the course would show it twice.
            module.description = '';

            return { ...look, title, a11yTitle: '' };
        }

        const data: CoreCourseModuleHandlerData = {
            ...look,
            title: module.name,
            showDownloadButton: downloadbutton === undefined ? Object.keys(offlinefunctions ?? {}).length > 0 : !!downloadbutton,
        };
        if (method) {
            data.action = (event, navCtrl, openedModule, openedCourseId, options) => {
                event.preventDefault();
                event.stopPropagation();
                const params = { title: openedModule.name, module: openedModule, courseId: openedCourseId };

                return navCtrl.push('CoreSitePluginsModuleIndexPage', params, options);
            };
        }
        if (courseMethod && module.visibleoncoursepage !== 0) {
            void this.loadRow(data, courseMethod, module, courseId);
        }

        return data;
    }

    getIconSrc(): string {
        return this.origin.schema.displaydata?.icon ?? '';
    }

    async getMainComponent(): Promise<CoreCourseModuleMainComponentType> {
        const { CoreSitePluginsModuleIndexComponent } = await import('../../components/module-index/module-index');

        return CoreSitePluginsModuleIndexComponent;
    }

    /** The course page follows what changes in the record. */
    private async loadRow(
        data: CoreCourseModuleHandlerData,
        method: string,
        module: CoreCourseModuleData,
        courseId: number,
    ): Promise<void> {
        data.loading = true;
        try {
            const args = { courseid: courseId, cmid: module.id };
            const { templates } = await this.sitePlugins.getContent(this.origin.plugin.component, method, args);
            module.description = '';
            data.title = templates?.[0]?.html ?? '';
        } catch (error) {
            this.logger.error('Error calling course page method:', error);
        } finally {
            data.loading = false;
        }
    }
}
