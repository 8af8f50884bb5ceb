import { inject, Service } from '@angular/core';

import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreCourseModuleHandlerButton, CoreCourseModuleHandlerData } from '@core/course/providers/module-handler';
import { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

import { AddonModUrlProvider } from './url';
import { AddonModUrlHelperProvider } from './url-helper';

/** The row of a link: a tap may lead to its address at once, and so does a button. */
@Service()
export class AddonModUrlRow {
    private readonly courseProvider = inject(CoreCourseProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly helper = inject(AddonModUrlHelperProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly urls = inject(AddonModUrlProvider);

    fill(row: CoreCourseModuleHandlerData, module: CoreCourseModuleData, courseId: number): void {
        const siteId = this.sites.getCurrentSiteId();
        const { action: showScreen } = row;
        row.showDownloadButton = false;
        row.hasWholeDescription = true;
        row.action = async (event, navCtrl, opened, openedCourseId, options, params) => {
            // Known only until the first wait; nothing where a link leads to the activity.
            const tapped = event.currentTarget as Element | null;
            const address = await this.findDirectAddress(opened, openedCourseId, siteId);
            if (address) {
                await this.open(address, opened, openedCourseId, siteId, tapped);
            } else {
                await showScreen?.(event, navCtrl, opened, openedCourseId, options, params);
            }
        };
        void this.addButton(row, module, courseId, siteId);
    }

    private async addButton(
        row: CoreCourseModuleHandlerData,
        module: CoreCourseModuleData,
        courseId: number,
        siteId: string,
    ): Promise<void> {
        const button: CoreCourseModuleHandlerButton = {
            hidden: true,
            icon: 'open-outline',
            label: 'core.openmodinbrowser',
            action: async ({ currentTarget }, _navCtrl, opened, openedCourseId) => {
                const address = await this.helper.getAddress(opened, openedCourseId, siteId);
                await this.open(address, opened, openedCourseId, siteId, currentTarget as Element | null);
            },
        };
        row.buttons = [button];
        // Without a network there may be none, and then the screen says so.
        const [file] = await this.courseProvider.getModuleContentsInList(module, courseId, siteId).catch(() => []);
        const address = file?.fileurl ?? '';
        button.hidden = !address;
        row.icon = this.urls.guessIcon(address) || row.icon;
    }

    /** Nothing if the screen comes first, which also tells what went wrong. */
    private async findDirectAddress(module: CoreCourseModuleData, courseId: number, siteId: string): Promise<string | undefined> {
        const loading = this.domUtils.showModalLoading();
        try {
            const address = await this.helper.getAddress(module, courseId, siteId);

            return (await this.helper.opensDirectly(module, address, courseId, siteId)) ? address : undefined;
        } catch {
            return undefined;
        } finally {
            void loading.dismiss();
        }
    }

    private async open(
        address: string,
        module: CoreCourseModuleData,
        courseId: number,
        siteId: string,
        tapped: Element | null,
    ): Promise<void> {
        void this.helper.logView(module, courseId, siteId);
        await this.helper.open(address, tapped ?? undefined);
    }
}
