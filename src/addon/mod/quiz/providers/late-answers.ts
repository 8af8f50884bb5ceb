import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { findMissingFiles, isLocalFile } from '@core/fileuploader/classes/file-list';
import { CoreAttachment, CoreFileUploaderProvider } from '@core/fileuploader/providers/fileuploader';
import { CoreQuestionProvider } from '@core/question/providers/question';
import { CoreQuestionDelegate } from '@core/question/providers/question-delegate';
import { CoreQuestionHelperProvider } from '@core/question/providers/question-helper';
import type { CoreQuestionAnswers } from '@core/question/providers/records';
import { CoreFileProvider } from '@providers/file';
import { CoreFileSessionProvider } from '@providers/file-session';
import { CoreSitesReadingStrategy } from '@providers/sites';
import { CoreSyncProvider } from '@providers/sync';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonModQuizFoundAnswers } from './found-answers';
import { AddonModQuizProvider } from './quiz';
import type { AddonModQuizPlay, AddonModQuizQuestionWSData, AddonModQuizReview } from './records';

/** How often a site that loses answers is asked what it has. */
const TRIES = 3;

/** An answer of which nobody knows whether it came in time. */
interface Answer {
    question: AddonModQuizQuestionWSData;
    answers: CoreQuestionAnswers;
}

/** Finds out which of the last answers an attempt ended without. */
@Service()
export class AddonModQuizLateAnswers {
    private readonly files = inject(CoreFileProvider);
    private readonly found = inject(AddonModQuizFoundAnswers);
    private readonly helper = inject(CoreQuestionHelperProvider);
    private readonly questions = inject(CoreQuestionProvider);
    private readonly quizzes = inject(AddonModQuizProvider);
    private readonly session = inject(CoreFileSessionProvider);
    private readonly sync = inject(CoreSyncProvider);
    private readonly translate = inject(TranslateService);
    private readonly types = inject(CoreQuestionDelegate);
    private readonly uploader = inject(CoreFileUploaderProvider);
    private readonly utils = inject(CoreUtilsProvider);

    /**
     * Keeps at hand, on the page of the quiz, what the site has not got, and says so. To be called while the questions are on screen.
     *
     * @param isLikely Whether they came so early that most sites have taken them. One that shows what it has tells better.
     * @return Whether there is anything.
     */
    async keep(play: AddonModQuizPlay, last: readonly Answer[], isLikely = false): Promise<boolean> {
        if (!last.length) {
            return false;
        }
        const { quiz, siteId } = play;
        const questions = (await this.readReview(play))?.questions ?? [];
        const isShown = last.every(({ question }) => questions.some(({ slot }) => slot === question.slot));
        const areThere = await Promise.all(last.map((answer) => this.isThere(answer, questions, play)));
        const lost = last.filter((_answer, index) => !isShown || !areThere[index]);
        // What comes together is taken as a whole, or not at all.
        if (isLikely && (!isShown || lost.length < last.length)) {
            return false;
        }
        if (lost.length) {
            const areTextsThere = lost.every((answer) => this.isTextThere(answer, questions, play));
            const reason = !isShown ? 'warningattemptunclear' : areTextsThere ? 'warningfileslost' : 'warninganswerslate';
            await this.sync.addNotice(
                {
                    component: AddonModQuizProvider.COMPONENT,
                    itemId: this.quizzes.getNoticeItem(play.attempt.id),
                    activityId: quiz.id,
                    warning: this.translate.instant(`addon.mod_quiz.${reason}`),
                    text: lost.map(({ answers, question }) => this.found.toHtml(answers, question)).join(''),
                    folder: await this.keepFiles(lost, play),
                },
                siteId,
            );
        }

        return lost.length > 0;
    }

    /** Nothing if the site shows none, or cannot be asked. */
    private async readReview({ attempt, siteId }: AddonModQuizPlay): Promise<AddonModQuizReview | undefined> {
        const options = { siteId, readingStrategy: CoreSitesReadingStrategy.OnlyNetwork };
        for (let tries = 0; tries < TRIES; tries++) {
            try {
                return await this.quizzes.getAttemptReview(attempt.id, options);
            } catch (error) {
                if (this.utils.isWebServiceError(error)) {
                    return undefined;
                }
            }
        }

        return undefined;
    }

    private async isThere(
        answer: Answer,
        questions: readonly AddonModQuizQuestionWSData[],
        play: AddonModQuizPlay,
    ): Promise<boolean> {
        const { question } = answer;
        const onSite = questions.find(({ slot }) => slot === question.slot);
        if (!onSite || !this.isTextThere(answer, questions, play)) {
            return false;
        }
        const files = this.getFiles(question, play);
        const found = this.helper.getResponseFileAreaFiles(onSite, 'attachments');
        // The page may be gone by now, and its files with it.
        const added = await this.uploader.describeFiles(files.filter(isLocalFile)).catch(() => []);

        return found.length >= files.length && !findMissingFiles(added, found).length;
    }

    private isTextThere(
        { answers, question }: Answer,
        questions: readonly AddonModQuizQuestionWSData[],
        play: AddonModQuizPlay,
    ): boolean {
        const onSite = questions.find(({ slot }) => slot === question.slot);

        return !!onSite && this.found.holds(onSite, answers, this.getOwner(play));
    }

    private getFiles(question: AddonModQuizQuestionWSData, play: AddonModQuizPlay): CoreAttachment[] {
        const { component, componentId, siteId } = this.getOwner(play);

        return this.session.getFiles<CoreAttachment>(
            component,
            this.questions.getQuestionComponentId(question, componentId),
            siteId,
        );
    }

    /** Takes the files out of the questions, which drop them when they close. One that fails keeps no other back. */
    private async keepFiles(lost: readonly Answer[], play: AddonModQuizPlay): Promise<string | undefined> {
        const withFiles = lost.filter(({ question }) => this.getFiles(question, play).some(isLocalFile));
        if (!withFiles.length) {
            return undefined;
        }
        const owner = this.getOwner(play);
        const folder = `${this.files.getSiteFolder(play.siteId!)}/offlinequiz/${play.attempt.id}`;
        for (const { answers, question } of withFiles) {
            const named = Object.entries(answers).map(([name, value]) => [
                `q${play.attempt.uniqueid}:${question.slot}_${name}`,
                value,
            ]);
            // A file that the device cannot keep leaves the others there.
            await this.utils.ignoreErrors(this.types.prepareAnswers(question, Object.fromEntries(named), true, owner));
            const source = this.helper.getQuestionFolder(question, owner);
            await this.utils.ignoreErrors(this.files.moveDir(source, `${folder}/${question.slot}`));
        }

        return folder;
    }

    private getOwner({ quiz, siteId }: AddonModQuizPlay) {
        return { component: AddonModQuizProvider.COMPONENT, componentId: quiz.coursemodule, siteId };
    }
}
