/*
 * Brings the modules and summary files of course sections onto the device, and writes status,
 * flags and progress into the section records that screens read. A download goes from `prefetch`
 * through `prefetchAndCalculate` and `prefetchIfNeeded` to the prefetch delegate, which handles
 * the modules; `calculateStatus` then settles the record, whether that worked or not. The entry
 * that stands for all sections has no download of its own: its status is combined from those of
 * the others. `prefetch` does not ask about sizes, so a caller that wants a confirmation has to
 * await `confirmSize` first.
 */
import { inject, Service } from '@angular/core';

import { trackProperties } from '@classes/tracked-record';
import { CoreConstants, CorePackageStatus } from '@singletons/constants';
import { CoreEventsProvider } from '@providers/events';
import { CoreFilepoolLists } from '@providers/filepool/lists';
import { CoreFilepoolPackages } from '@providers/filepool/packages';
import { CoreFilepoolTexts } from '@providers/filepool/texts';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import type { CoreFileSizeSum } from '@providers/utils/dom-types';
import { CoreUtilsProvider } from '@providers/utils/utils';
import type { CoreWSExternalFile } from '@providers/ws/records';

import { CoreCourseProvider } from '../providers/course';
import { CoreCourseLastingDownload } from './lasting-download';
import { CoreCourseModulePrefetchDelegate } from './module-prefetch-delegate';
import { CoreCourseModulesProgress, CoreCourseModulesStatus, CoreCourseSection } from '../providers/records';

const isAllSections = (section: Pick<CoreCourseSection, 'id'>): boolean => section.id === CoreCourseProvider.ALL_SECTIONS_ID;

/** Lets screens follow how far a section is downloaded: this is written into its record as it changes. */
export function trackSection(section: CoreCourseSection): CoreCourseSection {
    // These are the fields that the code below writes while it works. One that screens should
    // follow as well has to be added to this list.
    return trackProperties(section, ['downloadStatus', 'canCheckUpdates', 'isDownloading', 'isCalculating', 'count', 'total']);
}

/** How much of its activities a course that is being downloaded has; nothing as long as that cannot be said. */
export function getDownloadProgress(sections: CoreCourseSection[]): number | undefined {
    let done = 0;
    let total = 0;
    for (const { modules = [], count = 0, total: running, isDownloading, downloadStatus } of sections) {
        // A running list counts by its progress; otherwise a section counts in full once it has a
        // status and is not downloading, and as nothing before. `calculateStatus` sets `total`
        // back to 0, which leads to the second case.
        const share = running ? count / running : Number(!!downloadStatus && !isDownloading);
        // Weighted by modules, so that a long section moves the figure more than a short one. With
        // 10 modules at 3 of 6 and 30 modules in a settled section, this gives (5 + 30) / 40 =
        // 0.875.
        done += share * modules.length;
        total += modules.length;
    }

    // The check also covers a course without modules, where 0 / 0 would give NaN.
    return done ? done / total : undefined;
}

/** Downloads the sections of courses, and shows how far they are. */
@Service()
export class CoreCourseSectionDownloads {
    private readonly courseProvider = inject(CoreCourseProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly fileLists = inject(CoreFilepoolLists);
    private readonly fileTexts = inject(CoreFilepoolTexts);
    private readonly lasting = inject(CoreCourseLastingDownload);
    private readonly packages = inject(CoreFilepoolPackages);
    private readonly prefetchDelegate = inject(CoreCourseModulePrefetchDelegate);
    private readonly utils = inject(CoreUtilsProvider);
    /** One for each section, so that it hears of its download once, however often it asks. */
    private readonly listeners = new WeakMap<CoreCourseSection, (progress: CoreCourseModulesProgress) => void>();

    /**
     * `prefetchModules` starts a list under this id and `calculateStatus` looks for it by the same
     * one, so both must take it from here. It holds neither site nor course, which is why these
     * are passed along with it.
     */
    getDownloadId({ id }: Pick<CoreCourseSection, 'id'>): string {
        return `Section-${id}`;
    }

    /**
     * Rejects for the entry of all sections, which has no modules list to ask about. For others it
     * updates the record and returns the counted lists with the same status that the record shows.
     */
    async calculateStatus(
        section: CoreCourseSection,
        courseId: number,
        refresh: boolean,
        checkUpdates: boolean,
        siteId: string,
    ): Promise<CoreCourseModulesStatus> {
        if (isAllSections(section)) {
            throw undefined;
        }
        trackSection(section);
        const result = await this.prefetchDelegate.getModulesStatus(
            section.modules ?? [],
            courseId,
            section.id,
            refresh,
            true,
            checkUpdates,
            siteId,
        );

        const downloadId = this.getDownloadId(section);
        section.isDownloading = this.prefetchDelegate.isBeingDownloaded(downloadId, siteId, courseId);
        if (section.isDownloading) {
            // Changed in the result too, not only in the record: `prefetchAndCalculate` reads the
            // returned status to decide whether to announce the section as settled.
            result.status = CoreConstants.DOWNLOADING;
            this.prefetchDelegate.setOnProgress(downloadId, this.getListener(section), siteId, courseId);
        } else {
            // Ends the use of `count / total` in `getDownloadProgress`; a leftover total would
            // keep the section at its last progress.
            section.total = 0;
        }
        section.downloadStatus = result.status;
        section.canCheckUpdates = this.prefetchDelegate.canCheckUpdates();

        return result;
    }

    async calculateStatuses(
        sections: CoreCourseSection[],
        courseId: number,
        refresh: boolean,
        checkUpdates: boolean,
        siteId: string,
    ): Promise<void> {
        sections.forEach((section) => (trackSection(section).isCalculating = true));
        const all = sections.find(isAllSections);

        try {
            // Each section drops its own `isCalculating` as soon as it is done, without waiting
            // for slower ones. If one fails, the whole entry keeps its former status, but the
            // `finally` below still ends its calculating state.
            const results = await Promise.all(
                sections
                    .filter((section) => section !== all)
                    .map((section) =>
                        this.calculateStatus(section, courseId, refresh, checkUpdates, siteId).finally(
                            () => (section.isCalculating = false),
                        ),
                    ),
            );
            if (all) {
                this.setWholeStatus(all, this.combine(results.map(({ status }) => status)));
                all.isDownloading = all.downloadStatus === CoreConstants.DOWNLOADING;
            }
        } finally {
            if (all) {
                all.isCalculating = false;
            }
        }
    }

    /**
     * Asks whether to download one section, or all of a list.
     *
     * @param title Names what it is about, where people may have asked for more meanwhile.
     */
    async confirmSize(
        courseId: number,
        section: CoreCourseSection | undefined,
        sections: CoreCourseSection[],
        alwaysConfirm: boolean,
        siteId: string,
        title?: string,
    ): Promise<void> {
        // Without a section, or with the entry of all sections, every real section of the list is
        // asked about.
        const asked = section && !isAllSections(section) ? [section] : sections.filter((entry) => !isAllSections(entry));
        const sizes = await this.lasting.goFirst(async () => {
            // Has to come before the sizes are asked for, since it fills in `contents` on the same
            // module records that are then passed to the delegate.
            await this.loadContents(asked, courseId, siteId);

            return Promise.all(
                asked.map(({ modules }) => this.prefetchDelegate.getDownloadSize(modules ?? [], courseId, siteId)),
            );
        });
        const hasEmbeddedFiles = asked.some(({ summary }) => this.getSummaryFiles(summary).length);
        // The sum covers modules only. Files embedded in a summary are not measured, so a single
        // one makes `total` false: two sections of 2000 and 3000 bytes give 5000, marked as
        // incomplete.
        const size: CoreFileSizeSum = {
            size: sizes.reduce((sum, entry) => sum + entry.size, 0),
            total: !hasEmbeddedFiles && sizes.every(({ total }) => total),
            siteId,
            title,
        };

        await this.domUtils.confirmDownloadSize(size, undefined, undefined, undefined, undefined, alwaysConfirm);
    }

    /** Downloads one section, or all of a list. */
    async prefetch(section: CoreCourseSection, courseId: number, sections: CoreCourseSection[], siteId: string): Promise<void> {
        if (!isAllSections(section)) {
            await this.prefetchAndCalculate(section, courseId, siteId);

            return;
        }

        trackSection(section).isDownloading = true;
        try {
            const statuses: CorePackageStatus[] = [];
            // The statuses arrive in the order in which sections finish, and only from those that
            // did not fail. If the joint promise rejects, the combined status is not written and
            // the whole entry keeps the one it had.
            await this.utils.allPromises(
                sections
                    .filter((entry) => !isAllSections(entry))
                    .map(async (entry) => statuses.push(await this.prefetchAndCalculate(entry, courseId, siteId))),
            );
            this.setWholeStatus(section, this.combine(statuses));
        } finally {
            section.isDownloading = false;
        }
    }

    /**
     * Does nothing for the entry of all sections or for a section with `hiddenbynumsections`.
     * After success `isDownloading` stays true here; it is `calculateStatus` that sets it by what
     * is really running, so a direct caller has to see to that afterwards.
     */
    async prefetchIfNeeded(section: CoreCourseSection, courseId: number, siteId: string): Promise<void> {
        if (isAllSections(section) || section.hiddenbynumsections) {
            return;
        }
        trackSection(section).isDownloading = true;

        // All three jobs start at once. The files of the summary belong to no module and are
        // therefore stored under the course's component and id.
        await this.utils.allPromises([
            this.prefetchModulesIfNeeded(section, courseId, siteId),
            this.prefetchDelegate.prefetchOverviews(section.modules ?? [], courseId, siteId),
            this.lasting.run(siteId, () =>
                this.fileLists.downloadOrPrefetchFiles({
                    siteId,
                    files: this.getSummaryFiles(section.summary),
                    prefetch: true,
                    component: CoreCourseProvider.COMPONENT,
                    componentId: courseId,
                }),
            ),
        ]);
    }

    /** Downloads the modules of a section. If they are on their way already, this completes, or fails, with them. */
    async prefetchModules(
        section: CoreCourseSection,
        { outdated, not_downloaded, downloading }: CoreCourseModulesStatus,
        courseId: number,
        siteId: string,
    ): Promise<void> {
        if (isAllSections(section)) {
            return;
        }
        trackSection(section).isDownloading = true;
        // Modules already on their way are passed too, so that the promise covers them as well and
        // not just what is new.
        await this.prefetchDelegate.prefetchModules(
            this.getDownloadId(section),
            [...outdated, ...not_downloaded, ...downloading],
            courseId,
            this.getListener(section),
            siteId,
        );
    }

    private async prefetchModulesIfNeeded(section: CoreCourseSection, courseId: number, siteId: string): Promise<void> {
        const modules = section.modules ?? [];
        // Must be finished before the status is read: syncing invalidates the cached status of
        // modules that can sync, and the known updates of the course, so that the lists below are
        // not built from what held before.
        await this.prefetchDelegate.syncModules(modules, courseId, siteId);
        let result: CoreCourseModulesStatus;
        try {
            result = await this.lasting.run(siteId, () =>
                this.prefetchDelegate.getModulesStatusToDownload(modules, courseId, section.id, siteId),
            );
        } catch (error) {
            // No list was started, so nothing is running for the modules, and the flag set by
            // `prefetchIfNeeded` is taken back before the error goes on.
            section.isDownloading = false;
            throw error;
        }

        // Nothing is left to fetch in these two cases, so no list is started for the section.
        if (result.status !== CoreConstants.DOWNLOADED && result.status !== CoreConstants.NOT_DOWNLOADABLE) {
            await this.prefetchModules(section, result, courseId, siteId);
        }
    }

    /** The section shows how things stand afterwards, whatever came of the download. */
    private async prefetchAndCalculate(section: CoreCourseSection, courseId: number, siteId: string): Promise<CorePackageStatus> {
        let status: CorePackageStatus;
        try {
            await this.prefetchIfNeeded(section, courseId, siteId);
        } finally {
            // Runs after a failure too; the error of the download then continues to the caller,
            // unless this calculation itself fails and its error takes the place of the first.
            ({ status } = await this.calculateStatus(section, courseId, false, false, siteId));
            // As long as something of the section is still being downloaded, the event is held
            // back, since the status is not final yet.
            if (status !== CoreConstants.DOWNLOADING) {
                // A screen that has loaded the course anew meanwhile shows another record of the section.
                this.events.trigger(CoreEventsProvider.SECTION_STATUS_CHANGED, { courseId, sectionId: section.id }, siteId);
            }
        }

        return status;
    }

    /** One answer for the whole course, where each module would ask for its own contents to know their size. */
    private async loadContents(sections: CoreCourseSection[], courseId: number, siteId: string): Promise<void> {
        const missing = this.courseProvider.getSectionsModules(sections).filter(({ contents }) => !contents);
        // For a single module, a request for the whole course would save nothing. An empty
        // `contents` array counts as present and is not asked for again.
        if (missing.length > 1) {
            const loaded = await this.utils.ignoreErrors(
                this.courseProvider.getSections(courseId, false, false, undefined, siteId),
                [],
            );
            const contents = new Map(
                this.courseProvider.getSectionsModules(loaded).map((module) => [module.id, module.contents]),
            );
            // If the request failed, the map is empty and `contents` stays undefined, as it does
            // for a module that the answer lacks. The size calculation goes on regardless.
            missing.forEach((module) => (module.contents = contents.get(module.id)));
        }
    }

    private setWholeStatus(all: CoreCourseSection, status: CorePackageStatus | undefined): void {
        all.downloadStatus = status;
        all.canCheckUpdates = this.prefetchDelegate.canCheckUpdates();
    }

    /**
     * Folds the statuses pair by pair, starting from undefined. With no statuses the result is
     * undefined, so a course without real sections shows none.
     */
    private combine(statuses: CorePackageStatus[]): CorePackageStatus | undefined {
        return statuses.reduce<CorePackageStatus | undefined>(
            (whole, status) => this.packages.determinePackagesStatus(whole, status),
            undefined,
        );
    }

    private getSummaryFiles(summary = ''): CoreWSExternalFile[] {
        return summary ? this.fileTexts.getFilesOfText(summary) : [];
    }

    /**
     * Kept by record and not by section id: a course that is loaded anew has new records, and each
     * gets a listener that writes into itself. The weak map lets records that are no longer used
     * go.
     */
    private getListener(section: CoreCourseSection): (progress: CoreCourseModulesProgress) => void {
        let listener = this.listeners.get(section);
        if (!listener) {
            listener = ({ count, total }) => Object.assign(section, { count, total });
            this.listeners.set(section, listener);
        }

        return listener;
    }
}
