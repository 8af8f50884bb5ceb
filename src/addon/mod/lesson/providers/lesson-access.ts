import { inject, Service } from '@angular/core';

import { CoreError } from '@classes/error';
import { CoreModals } from '@navigation/modals';
import { CoreSitesReadingStrategy } from '@providers/sites';
import type { CoreActivityWSOptions } from '@providers/sites/records';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWSError } from '@providers/ws';

import { AddonModLessonProvider } from './lesson';
import type { AddonModLessonAccessInfo, AddonModLessonLessonRecord, AddonModLessonQuestionAttemptRecord } from './records';

/** A lesson that the user may enter. */
export interface AddonModLessonGetPasswordResult {
    accessInfo: AddonModLessonAccessInfo;
    /** Only if the lesson has one. */
    password?: string;
    /** What the site tells to those who know the password. */
    lesson?: AddonModLessonLessonRecord;
}

/** Finds out whether the user may enter a lesson, and with which password. */
@Service()
export class AddonModLessonAccess {
    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly lessons = inject(AddonModLessonProvider);
    private readonly modals = inject(CoreModals);
    private readonly texts = inject(CoreTextUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);

    /** Asks the site itself. */
    readAccess(lessonId: number, options: CoreActivityWSOptions): Promise<AddonModLessonAccessInfo> {
        return this.lessons.getAccessInformation(lessonId, { ...options, readingStrategy: CoreSitesReadingStrategy.OnlyNetwork });
    }

    /** The same. */
    readAttempts(
        lessonId: number,
        retake: number,
        options: CoreActivityWSOptions,
    ): Promise<AddonModLessonQuestionAttemptRecord[]> {
        const readingStrategy = CoreSitesReadingStrategy.OnlyNetwork;

        return this.lessons.getQuestionsAttemptsOnline(lessonId, retake, { ...options, readingStrategy });
    }

    /**
     * The stored password, if the lesson has one. Fails if the site does not take it, and not as a refusal: with the right one,
     * the lesson takes what waits.
     */
    async findPassword(lessonId: number, accessInfo: AddonModLessonAccessInfo, siteId?: string): Promise<string | undefined> {
        if (!this.lessons.isPasswordProtected(accessInfo)) {
            return undefined;
        }
        const password = await this.lessons.getStoredPassword(lessonId, siteId);
        const readingStrategy = CoreSitesReadingStrategy.OnlyNetwork;
        try {
            await this.lessons.getLessonWithPassword(lessonId, { password, siteId, readingStrategy });
        } catch (error) {
            throw this.utils.isWebServiceError(error) ? new CoreError(this.texts.getErrorMessageFromError(error)) : error;
        }

        return password;
    }

    /**
     * Fails with the words of the site if something else than a password keeps the user out.
     *
     * @param options.askPassword Whether the user may be asked, which happens once.
     */
    async getLessonPassword(
        lessonId: number,
        { askPassword, ...options }: CoreActivityWSOptions & { askPassword?: boolean },
    ): Promise<AddonModLessonGetPasswordResult> {
        const accessInfo = await this.lessons.getAccessInformation(lessonId, options);
        const [first, ...others] = accessInfo.preventaccessreasons;
        if (!first) {
            return { accessInfo };
        }
        if (others.length || !this.lessons.isPasswordProtected(accessInfo)) {
            throw CoreWSError.refused(first.message);
        }
        const stored = await this.lessons.getStoredPassword(lessonId, options.siteId).catch(() => undefined);
        if (stored !== undefined) {
            try {
                return await this.validatePassword(lessonId, accessInfo, stored, options);
            } catch (error) {
                if (!this.utils.isWebServiceError(error)) {
                    throw error;
                }
            }
        }
        if (!askPassword) {
            throw CoreWSError.refused(first.message);
        }

        return this.validatePassword(lessonId, accessInfo, await this.askUserPassword(), options);
    }

    /** Fails if the site does not take the password, and stores it if it does. */
    async validatePassword(
        lessonId: number,
        accessInfo: AddonModLessonAccessInfo,
        password: string,
        options: CoreActivityWSOptions,
    ): Promise<AddonModLessonGetPasswordResult> {
        const lesson = await this.lessons.getLessonWithPassword(lessonId, { ...options, password });
        await this.utils.ignoreErrors(this.lessons.storePassword(lessonId, password, options.siteId));

        return { accessInfo, password, lesson };
    }

    private async askUserPassword(): Promise<string> {
        const password = await this.modals.open('AddonModLessonPasswordModalPage');
        if (password === undefined) {
            throw this.dom.createCanceledError();
        }

        return password;
    }
}
