import { inject, Service } from '@angular/core';
import { Platform } from '@ionic/angular/platform';

import { CoreCourseProvider } from '@core/course/providers/course';
import type { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreAppProvider } from '@providers/app';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { makeSingleton } from '@singletons/core.singletons';

import { AddonModLtiLauncher } from './launcher';
import { AddonModLtiLti, AddonModLtiProvider } from './lti';

/** Launches the tool of an activity, from its row or its screen. */
@Service()
export class AddonModLtiHelperProvider {
    private readonly app = inject(CoreAppProvider);
    private readonly courseProvider = inject(CoreCourseProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly launcher = inject(AddonModLtiLauncher);
    private readonly lti = inject(AddonModLtiProvider);
    private readonly sites = inject(CoreSitesProvider);
    private isLaunching = false;
    /** Asks how far people are in the tool that they have gone to. */
    private checkLaunched?: () => void;

    constructor() {
        const returned = () => {
            this.checkLaunched?.();
            this.checkLaunched = undefined;
        };
        inject(CoreEventsProvider).on(CoreEventsProvider.IAB_EXIT, returned);
        inject(Platform).resume.subscribe(returned);
    }

    /** One launch at a time. Never fails: what went wrong is shown. */
    async getDataAndLaunch(courseId: number, module: CoreCourseModuleData, lti?: AddonModLtiLti): Promise<void> {
        if (this.isLaunching) {
            return;
        }
        this.isLaunching = true;
        const siteId = this.sites.getCurrentSiteId();
        const loading = this.domUtils.showModalLoading();
        try {
            const id = lti?.id ?? (await loading.orCancel(this.lti.records.get(courseId, module.id, { siteId }))).id;
            const open = await loading.orCancel(this.prepare(id, module, siteId));
            void loading.dismiss();
            if (await open()) {
                // What they do there only the site knows.
                this.checkLaunched = () => this.courseProvider.checkModuleCompletion(courseId, module.completiondata, siteId);
                // Nobody waits for that.
                void this.logView(id, module, courseId, siteId);
            }
        } catch (error) {
            void this.domUtils.showErrorModalDefault(error, 'addon.mod_lti.errorlaunch', true);
        } finally {
            this.isLaunching = false;
            void loading.dismiss();
        }
    }

    /** Gives what opens the tool. */
    private async prepare(id: number, { url }: CoreCourseModuleData, siteId: string): Promise<() => Promise<boolean>> {
        const site = await this.sites.getSite(siteId);
        if (url && this.app.isMobile() && this.lti.isOpenInAppBrowserDisabledInSite(site)) {
            // The browser of the system has no access to files of the app, but the site can launch the tool there.
            return () => site.openInBrowserWithAutoLogin(url).then(() => true);
        }
        const { endpoint, parameters } = await this.lti.getLtiLaunchData(id, siteId);

        return () => this.launcher.launch(endpoint, parameters);
    }

    private async logView(id: number, module: CoreCourseModuleData, courseId: number, siteId: string): Promise<void> {
        try {
            await this.lti.logView(id, module.name, siteId);
            this.courseProvider.checkModuleCompletion(courseId, module.completiondata, siteId);
        } catch {
            // The site did not take it.
        }
    }
}

export class AddonModLtiHelper extends makeSingleton(AddonModLtiHelperProvider) {}
