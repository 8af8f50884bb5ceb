import { inject, Service } from '@angular/core';

import { CoreEventsProvider, CoreEventSiteData } from '@providers/events';
import { CoreConcernedAnswersProvider } from '@providers/site/concerned';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreCourseModuleData } from '@core/course/providers/records';

/** Tells that something was written for an activity on a page of its own, so that what lists it loads anew. */
export const ACTIVITY_WRITTEN_EVENT = 'core_activity_written';

declare module '@providers/events' {
    interface CoreEventsData {
        [ACTIVITY_WRITTEN_EVENT]: CoreEventSiteData & {
            /** Id of the course module. */
            cmId: number;
            /** Whether the site has it; it is kept for later if not. */
            isSent: boolean;
        };
    }
}

/** Something that a user does in an activity and that the site must learn of. */
export interface CoreCourseActivityWork {
    /** Asks the user first. To decline is no failure. */
    confirm?(): Promise<unknown>;
    /** Sends it, or keeps it for later. Gives whether the site has it. */
    send(): Promise<boolean>;
    /** Key of the text that is shown when the site refuses it without a word. */
    errorMessage: string;
    /** Shows what came of it, before the user can go on. */
    showResult?(isSent: boolean): Promise<unknown>;
}

/** Sends what users do in activities while they wait: once, however often they tap. */
@Service()
export class CoreCourseActivitySender {
    private readonly concerned = inject(CoreConcernedAnswersProvider);
    private readonly courseProvider = inject(CoreCourseProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly events = inject(CoreEventsProvider);
    /** Modules of which something is being sent. The sign of it shows too late to keep a second tap away. */
    private readonly underWay = new Set<string>();

    /** Never fails: an error is shown. Gives whether it was done, now or for later. */
    async send(
        work: CoreCourseActivityWork,
        module: Pick<CoreCourseModuleData, 'id' | 'modname' | 'completiondata'>,
        courseId: number,
        siteId: string,
    ): Promise<boolean> {
        const key = `${siteId}#${module.id}`;
        if (this.underWay.has(key)) {
            return false;
        }
        this.underWay.add(key);

        let loading: { dismiss(): unknown } | undefined;
        try {
            await work.confirm?.();
            loading = this.domUtils.showModalLoading('core.sending', true);
            const isSent = await work.send();

            this.courseProvider.checkModuleCompletion(courseId, module.completiondata, siteId);
            if (isSent) {
                await this.noteSent(module.modname, courseId, siteId);
            }
            await work.showResult?.(isSent);

            return true;
        } catch (error) {
            void this.domUtils.showErrorModalDefault(error, work.errorMessage, true);

            return false;
        } finally {
            loading?.dismiss();
            this.underWay.delete(key);
        }
    }

    /** To be called once the site has something that was done in an activity: all screens show the course as it is then. Never fails. */
    async noteSent(modName: string, courseId: number, siteId: string): Promise<void> {
        try {
            await this.concerned.makeOld({ courseId }, siteId);
        } catch {
            // The site has it, which is what counts.
        }
        this.events.trigger(CoreEventsProvider.ACTIVITY_DATA_SENT, { module: modName });
    }
}
