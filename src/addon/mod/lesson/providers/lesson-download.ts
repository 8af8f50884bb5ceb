import { inject, Service } from '@angular/core';

import { CoreCourseActivityDownload, CoreCourseDownloadOptions } from '@core/activity/downloads/activity-download';
import { unlessUnreadable } from '@core/course/downloads/lost-requests';
import type { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreGroupsProvider } from '@core/course/providers/groups';
import { CoreSitesReadingStrategy } from '@providers/sites';
import type { CoreFileSizeSum } from '@providers/utils/dom-types';
import { inParts } from '@providers/utils/promises';
import type { CoreWSExternalFile } from '@providers/ws/records';

import { isSet } from '../classes/flag';
import { LessonPageKind, LessonPageType } from '../constants';
import { AddonModLessonProvider } from './lesson';
import { AddonModLessonAccess } from './lesson-access';
import type { AddonModLessonLessonRecord, AddonModLessonPageListEntry } from './records';

/** Downloads a lesson with all of its pages, and what the learner has done in it. */
@Service()
export class AddonModLessonPrefetchHandler extends CoreCourseActivityDownload<AddonModLessonLessonRecord> {
    // What the learner does does not make a copy old: timers.
    override readonly updatesNames =
        /^configuration$|^.*files$|^grades$|^gradeitems$|^pages$|^answers$|^questionattempts$|^pagesviewed$/;

    readonly leftOutText = 'addon.mod_lesson.passwordbeforedownload';

    private readonly access = inject(AddonModLessonAccess);
    private readonly groups = inject(CoreGroupsProvider);
    private readonly lessons = inject(AddonModLessonProvider);

    constructor() {
        super(inject(AddonModLessonProvider).records);
    }

    /** Learners have no use for a lesson that they cannot take offline. Nothing but a password may keep them out. */
    async isDownloadable({ id }: CoreCourseModuleData, courseId: number, siteId?: string): Promise<boolean> {
        const lesson = await this.lessons.getLesson(courseId, id, { siteId });
        const accessInfo = await this.lessons.getAccessInformation(lesson.id, { siteId });
        const { length } = accessInfo.preventaccessreasons;
        const isUseful = isSet(accessInfo.canviewreports) || this.lessons.isLessonOffline(lesson);

        return isUseful && (!length || (length === 1 && this.lessons.isPasswordProtected(accessInfo)));
    }

    override async getDownloadSize(
        module: CoreCourseModuleData,
        courseId: number,
        single?: boolean,
        siteId = this.sitesProvider.getCurrentSiteId(),
    ): Promise<CoreFileSizeSum> {
        if (!single && !(await this.opensUnasked(module, courseId, siteId))) {
            return { size: 0, total: true };
        }
        const options = { cmId: module.id, siteId, readingStrategy: CoreSitesReadingStrategy.OnlyNetwork };
        const listed = await this.lessons.getLesson(courseId, module.id, { siteId });
        const { lesson = listed, password } = await this.access.getLessonPassword(listed.id, { ...options, askPassword: single });
        const files = [...this.getIntroFilesFromInstance(module, lesson), ...(lesson.mediafiles ?? [])];
        const [{ size, total }, pages] = await Promise.all([
            this.fileLists.getDownloadSize(siteId, files),
            this.lessons.getPages(lesson.id, { cmId: module.id, password, siteId }),
        ]);

        return { size: pages.reduce((sum, { filessizetotal = 0 }) => sum + filessizetotal, size), total };
    }

    /** Nobody can be asked for the password of one lesson among many: it stays behind, so that the course comes without it. */
    override async prefetch(
        module: CoreCourseModuleData,
        courseId: number,
        single?: boolean,
        dirPath?: string,
        siteId = this.sitesProvider.getCurrentSiteId(),
    ): Promise<void> {
        if (single || (await this.opensUnasked(module, courseId, siteId))) {
            await super.prefetch(module, courseId, single, dirPath, siteId);
        }
    }

    override async invalidateModule(module: CoreCourseModuleData, courseId: number, siteId?: string): Promise<void> {
        await Promise.all([
            super.invalidateModule(module, courseId, siteId),
            this.lessons.records.invalidateAnswers(Number(module.instance), siteId),
        ]);
    }

    /** Brings a copy up to date after work was sent. Nobody is there to be asked. */
    override download(module: CoreCourseModuleData, courseId: number, _dirPath?: string, siteId?: string): Promise<unknown> {
        return this.prefetchPackage(module, courseId, false, (...args) => this.downloadActivity(...args, true), siteId);
    }

    protected async downloadAnswers(
        { id }: AddonModLessonLessonRecord,
        options: CoreCourseDownloadOptions,
        module: CoreCourseModuleData,
    ): Promise<CoreWSExternalFile[]> {
        const { cmId, isUpdate, single, siteId } = options;
        const {
            accessInfo: before,
            lesson: opened,
            password,
        } = await this.access.getLessonPassword(id, { ...options, askPassword: single });
        const lesson = opened ?? (await this.lessons.getLesson(options.courseId, cmId, options));
        const isTeacher = isSet(before.canmanage);
        const isOffline = this.lessons.isLessonOffline(lesson);
        // With a time limit, the clock would begin to run while nobody looks.
        if (isOffline && !isUpdate && !isTeacher && !lesson.timelimit && !this.lessons.leftDuringTimed(before)) {
            await this.lessons.launchRetake(id, { password, siteId });
            // The new retake is no change that happened since the download.
            await this.utils.ignoreErrors(this.packages.updatePackageDownloadTime(siteId, this.component, cmId));
        }

        const accessInfo = await this.lessons.getAccessInformation(id, options);
        const withPassword = { ...options, password };
        const [pages] = await Promise.all([
            this.lessons.getPages(id, withPassword),
            this.lessons.getPagesPossibleJumps(id, options),
            this.lessons.getContentPagesViewedOnline(id, accessInfo.attemptscount, options),
            this.lessons.getQuestionsAttemptsOnline(id, accessInfo.attemptscount, options),
            this.lessons.getTimers(id, options),
            isSet(accessInfo.canviewreports)
                ? this.downloadReports(id, options, module)
                : this.downloadOwnRetakes(id, accessInfo.attemptscount, options),
        ]);
        // Others have nothing to show.
        const shown = pages.filter(
            ({ page }) => Number(page.type) === LessonPageType.question || Number(page.qtype) === LessonPageKind.branchTable,
        );
        // For sites, what was read last is where a learner stands. So that page comes after all others.
        const standing = shown.find(({ page }) => page.id === Number(accessInfo.lastpageseen)) ?? shown[0];
        const read = ({ page }: AddonModLessonPageListEntry) => this.lessons.getPageData(lesson, page.id, withPassword);
        const contents = await inParts(
            shown.filter((entry) => entry !== standing),
            read,
        );
        if (standing) {
            contents.push(await read(standing));
        }
        const answerFiles = contents.flatMap(({ answers }) =>
            answers.flatMap(({ answerfiles = [], responsefiles = [] }) => [...answerfiles, ...responsefiles]),
        );
        const texts = contents.map(({ page, pagecontent }) => `${pagecontent ?? ''}${page?.contents ?? ''}`).join('');

        return [...(lesson.mediafiles ?? []), ...answerFiles, ...this.fileTexts.getFilesOfText(texts)];
    }

    /** A lesson that is only taken online still tells what somebody did in it. */
    protected override async readOverview({ id }: AddonModLessonLessonRecord, options: CoreCourseDownloadOptions): Promise<void> {
        const { attemptscount } = await this.lessons.getAccessInformation(id, options);
        await this.downloadOwnRetakes(id, attemptscount, options);
    }

    /** Whether the lesson has no password, or the site still takes the one that is stored. */
    private async opensUnasked(module: CoreCourseModuleData, courseId: number, siteId: string): Promise<boolean> {
        const { id } = await this.lessons.getLesson(courseId, module.id, { siteId });
        const options = { cmId: module.id, siteId };
        if (!this.lessons.isPasswordProtected(await this.lessons.getAccessInformation(id, options))) {
            return true;
        }
        try {
            await this.access.getLessonPassword(id, { ...options, readingStrategy: CoreSitesReadingStrategy.OnlyNetwork });

            return true;
        } catch (error) {
            if (this.utils.isWebServiceError(error)) {
                return false;
            }
            throw error;
        }
    }

    /** What learners have answered. Some sites do not let them see it. */
    private async downloadOwnRetakes(id: number, count: number, options: CoreCourseDownloadOptions): Promise<void> {
        const retakes = Array.from({ length: count }, (_, number) => number);
        await inParts(retakes, (number) => unlessUnreadable(this.lessons.getUserRetake(id, number, options)));
    }

    private async downloadReports(id: number, options: CoreCourseDownloadOptions, module: CoreCourseModuleData): Promise<void> {
        const { groups } = await this.groups.getActivityGroupInfo(module.id, false, undefined, options.siteId, true);
        const groupIds = new Set([0, ...groups.map((group) => group.id)]);
        const overviews = await Promise.all(
            [...groupIds].map((groupId) => this.lessons.getRetakesOverview(id, { ...options, groupId })),
        );
        // Teachers who see only some groups are told of one at a time. Some learners are in several.
        const students = new Map(
            overviews.flatMap((overview) => overview?.students ?? []).map((student) => [student.id, student]),
        );
        const retakes = [...students.values()].flatMap(({ id: userId, attempts }) =>
            attempts.map((retake) => ({ userId, number: retake.try })),
        );
        await inParts(retakes, ({ number, userId }) => this.lessons.getUserRetake(id, number, { userId, ...options }));
    }
}
