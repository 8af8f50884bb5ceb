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
    /** The addresses of the links of a course, by account and course. */
    private readonly readings = new Map<string, Promise<Map<number, string>>>();

    fill(row: CoreCourseModuleHandlerData, module: CoreCourseModuleData, courseId: number, forCoursePage = false): void {
        const siteId = this.sites.getCurrentSiteId();
        const { action: showScreen } = row;
        row.showDownloadButton = false;
        row.action = async (event, navCtrl, opened, openedCourseId, options, params) => {
            const address = await this.findDirectAddress(opened, openedCourseId, siteId);
            if (address) {
                await this.open(address, opened, openedCourseId, siteId);
            } else {
                await showScreen?.(event, navCtrl, opened, openedCourseId, options, params);
            }
        };
        if (forCoursePage) {
            void this.addButton(row, module, courseId, siteId);
        }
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
            label: 'addon.mod_url.accessurl',
            action: async (_event, _navCtrl, opened, openedCourseId) => {
                await this.open(await this.helper.getAddress(opened, openedCourseId, siteId), opened, openedCourseId, siteId);
            },
        };
        row.buttons = [button];
        // Without a network there may be none, and then the screen says so.
        const address = await this.findAddress(module, courseId, siteId).catch(() => '');
        button.hidden = !address;
        row.icon = this.urls.guessIcon(address) || row.icon;
    }

    /** A course may have a hundred links: what is read for one row serves them all. */
    private async findAddress({ id, contents }: CoreCourseModuleData, courseId: number, siteId: string): Promise<string> {
        if (contents) {
            return contents[0]?.fileurl ?? '';
        }
        const key = `${siteId}/${courseId}`;
        let reading = this.readings.get(key);
        if (!reading) {
            reading = this.readAddresses(courseId, siteId).finally(() => this.readings.delete(key));
            this.readings.set(key, reading);
        }

        return (await reading).get(id) ?? '';
    }

    private async readAddresses(courseId: number, siteId: string): Promise<Map<number, string>> {
        const modules = await this.courseProvider.getModulesOfType('url', courseId, siteId);

        return new Map(modules.map(({ id, contents }) => [id, contents?.[0]?.fileurl ?? '']));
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

    private async open(address: string, module: CoreCourseModuleData, courseId: number, siteId: string): Promise<void> {
        void this.helper.logView(module, courseId, siteId);
        await this.helper.open(address);
    }
}
