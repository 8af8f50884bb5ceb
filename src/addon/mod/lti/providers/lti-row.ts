import { inject, Service } from '@angular/core';

import type { CoreCourseModuleHandlerData } from '@core/course/providers/module-handler';
import type { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreAppProvider } from '@providers/app';
import { CoreFilepoolFiles } from '@providers/filepool/files';
import { CoreSitesProvider } from '@providers/sites';

import { AddonModLtiProvider } from './lti';
import { AddonModLtiHelperProvider } from './lti-helper';

/** The row of a tool: with its own icon, and a button that launches it. */
@Service()
export class AddonModLtiRow {
    private readonly app = inject(CoreAppProvider);
    private readonly filepool = inject(CoreFilepoolFiles);
    private readonly helper = inject(AddonModLtiHelperProvider);
    private readonly lti = inject(AddonModLtiProvider);
    private readonly sites = inject(CoreSitesProvider);

    fill(row: CoreCourseModuleHandlerData, module: CoreCourseModuleData, courseId: number): void {
        row.showDownloadButton = false;
        row.buttons = [
            {
                icon: 'open-outline',
                label: 'addon.mod_lti.launchactivity',
                action: (_event, _navCtrl, launched, launchedCourseId) =>
                    this.helper.getDataAndLaunch(launchedCourseId, launched),
            },
        ];
        void this.showOwnIcon(row, module, courseId);
    }

    private async showOwnIcon(row: CoreCourseModuleHandlerData, { id }: CoreCourseModuleData, courseId: number): Promise<void> {
        const siteId = this.sites.getCurrentSiteId();
        const lti = await this.lti.records.get(courseId, id, { siteId }).catch(() => undefined);
        const url = lti?.secureicon || lti?.icon;
        if (!url) {
            return;
        }
        const file = { siteId, url, component: AddonModLtiProvider.COMPONENT, componentId: id };
        try {
            await this.filepool.download(file);
            row.icon = await this.filepool.getSrc(file);
        } catch {
            if (this.app.isOnline()) {
                row.icon = url;
            }
        }
    }
}
