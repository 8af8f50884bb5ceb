import { inject, Service } from '@angular/core';

import { CoreSitesProvider } from '@providers/sites';

import { CoreCourse } from './course';
import { CoreCourseModuleHandler, CoreCourseModuleHandlerData } from './module-handler';
import { CoreCourseModuleData } from './records';

/** Lists the modules whose type the app cannot show, with a way to them in the browser. */
@Service()
export class CoreCourseModuleDefaultHandler implements CoreCourseModuleHandler {
    name = 'CoreCourseModuleDefault';
    modName = 'default';

    private readonly sites = inject(CoreSitesProvider);

    isEnabled(): boolean {
        return true;
    }

    getData(module: CoreCourseModuleData): CoreCourseModuleHandlerData {
        const data: CoreCourseModuleHandlerData = {
            icon: CoreCourse.instance.getModuleIconSrc(module.modname, module.modicon),
            title: module.name,
            class: `core-course-default-handler core-course-module-${module.modname}-handler`,
            action: (event, navCtrl, openedModule, courseId, options) => {
                event.preventDefault();
                event.stopPropagation();

                return navCtrl.push('CoreCourseUnsupportedModulePage', { module: openedModule, courseId }, options);
            },
        };

        const { url } = module;
        if (url) {
            data.buttons = [
                {
                    icon: 'open',
                    label: 'core.openinbrowser',
                    action: (event) => {
                        event.preventDefault();
                        event.stopPropagation();

                        return this.sites.getCurrentSite()?.openInBrowserWithAutoLoginIfSameSite(url);
                    },
                },
            ];
        }

        return data;
    }

    getMainComponent(): undefined {
        return undefined;
    }

    displayRefresherInSingleActivity(): boolean {
        return true;
    }
}
