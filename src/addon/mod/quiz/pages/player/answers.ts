import { inject, Signal } from '@angular/core';

import { CoreQuestionDelegate } from '@core/question/providers/question-delegate';
import { CoreQuestionHelperProvider } from '@core/question/providers/question-helper';
import type { CoreQuestionAnswers, CoreQuestionField } from '@core/question/providers/records';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSitesReadingStrategy } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import type { CoreWSError } from '@providers/ws';

import type { AddonModQuizQuestionsComponent } from '../../components/questions/questions';
import { AddonModQuizHandIn, AddonModQuizProvider } from '../../providers/quiz';
import { AddonModQuizOfflineProvider } from '../../providers/quiz-offline';
import type { AddonModQuizPlay, AddonModQuizQuestionWSData } from '../../providers/records';
import { AddonModQuizAutoSave } from './auto-save';

/** The site has a newer state of a question than the page that was answered. */
const OUT_OF_SEQUENCE = 'submissionoutofsequencefriendlymessage';

/** What the page of an attempt shows. */
export interface AddonModQuizShown {
    play: Signal<AddonModQuizPlay | undefined>;
    questions: Signal<AddonModQuizQuestionWSData[]>;
    /** Absent while the summary is shown, and so is the form. */
    list: Signal<AddonModQuizQuestionsComponent | undefined>;
    form: () => HTMLFormElement | undefined;
}

/** How answers leave the page. */
interface Way {
    /** Whether the user is still at it. */
    isDraft?: boolean;
    /** Whether they are for the device's store; by default as the attempt is made. */
    offline?: boolean;
}

/** The answers on a page of an attempt, and their way to the site or into the device's store. To be made in a field. */
export class AddonModQuizAnswers {
    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly helper = inject(CoreQuestionHelperProvider);
    private readonly offline = inject(AddonModQuizOfflineProvider);
    private readonly quizzes = inject(AddonModQuizProvider);
    private readonly types = inject(CoreQuestionDelegate);

    readonly autoSave = new AddonModQuizAutoSave(
        {
            read: () => this.helper.getAnswersFromForm(this.shown.form()),
            save: () => this.send((answers) => this.quizzes.saveAttempt(this.shown.play()!, answers), { isDraft: true }),
            // Sites that want nothing on the way spare themselves, not the device.
            canSave: () => this.shown.play()!.offline || !!this.shown.play()!.quiz.autosaveperiod,
            getDelay: () => this.getSaveDelay(),
            keepsFiles: () => this.shown.play()!.offline,
        },
        inject(CoreLoggerProvider).getInstance('AddonModQuizAutoSave'),
    );

    constructor(private readonly shown: AddonModQuizShown) {}

    /** Hands the page in. */
    async handIn(how?: AddonModQuizHandIn): Promise<void> {
        const play = this.shown.play()!;
        const form = this.shown.form();
        await this.autoSave.handOver(() => this.send((answers) => this.quizzes.processAttempt(play, answers, how)));
        this.dom.triggerFormSubmittedEvent(form && { nativeElement: form }, !play.offline, play.siteId);
    }

    /** Ends the work on the page. Until another one is there, its questions need what they keep, such as chosen files. */
    async leavePage(): Promise<void> {
        this.autoSave.stopCheckChangesProcess();
        if (this.shown.questions().length) {
            await this.helper.clearTmpData(this.shown.questions(), this.getOwner());
        }
    }

    /** Has the site do what a button in a question says, whether or not the attempt is made offline. */
    press(button: CoreQuestionField): Promise<void> {
        return this.autoSave.handOver(() => this.handInPressed(button));
    }

    /** Gives the site the answers, on which the user may go on working. Gives the state that the attempt has then. */
    async handInOnline(more: CoreQuestionAnswers = {}): Promise<string> {
        const { attempt, preflightData, siteId } = this.shown.play()!;

        return this.send(
            (answers) => this.quizzes.processAttemptOnline(attempt.id, { ...answers, ...more }, preflightData, {}, siteId),
            { offline: false },
        );
    }

    private async handInPressed({ name, value }: CoreQuestionField): Promise<void> {
        const play = this.shown.play()!;
        if (!play.offline) {
            await this.handInOnline({ [name]: value });

            return;
        }
        const { attempt, siteId } = play;
        // Should the site's reply get lost, this tells later whose answers it has.
        await this.send((answers) => this.quizzes.saveAttempt(play, answers), { isDraft: true });
        const stored = await this.offline.getAnswers(attempt.id, siteId);
        await this.offline.noteSending(attempt.id, stored, siteId);
        await this.handInOnline({ [name]: value });
        await this.offline.noteSent(attempt.id, stored, siteId);
        // What is stored would hide what the site makes of the answers.
        const slots = this.shown.questions().map(({ slot }) => slot);
        await this.offline.removeQuestionsAndAnswers(attempt.id, slots, siteId);
    }

    /** Sends the answers; once more if the site has moved on meanwhile. */
    private async send<T>(send: (answers: CoreQuestionAnswers) => Promise<T>, way: Way = {}): Promise<T> {
        try {
            return await send(await this.prepare(way));
        } catch (error) {
            if ((error as Partial<CoreWSError> | undefined)?.errorcode !== OUT_OF_SEQUENCE) {
                throw error;
            }
            await this.fixSequenceChecks().catch(() => {
                throw error;
            });

            return send(await this.prepare(way));
        }
    }

    private async prepare({ isDraft, offline = this.shown.play()!.offline }: Way): Promise<CoreQuestionAnswers> {
        await this.shown.list()?.complete();
        const answers = this.helper.getAnswersFromForm(this.shown.form());
        // Files are uploaded once, with the whole page. Types leave them alone where the field that leads to them is missing.
        const later = isDraft && !offline ? Object.entries(answers).filter(([name]) => name.endsWith('_attachments')) : [];
        later.forEach(([name]) => delete answers[name]);
        await Promise.all(
            this.shown.questions().map((question) => this.types.prepareAnswers(question, answers, offline, this.getOwner())),
        );

        return Object.assign(answers, Object.fromEntries(later));
    }

    /** What was answered elsewhere meanwhile moved the questions on: the answers on screen follow. */
    private async fixSequenceChecks(): Promise<void> {
        const { attempt, preflightData, quiz, siteId } = this.shown.play()!;
        const { questions } = await this.quizzes.getAttemptData(attempt.id, attempt.currentpage, preflightData, {
            cmId: quiz.coursemodule,
            readingStrategy: CoreSitesReadingStrategy.OnlyNetwork,
            siteId,
        });
        const checks = Object.fromEntries(
            questions.flatMap(({ slot, html }) => {
                const check = this.helper.getQuestionSequenceCheckFromHtml(html);

                return check ? [[slot, check]] : [];
            }),
        );
        this.shown.list()?.updateSequenceCheck(checks);
        // The new checks reach the form with the next drawing.
        await new Promise(requestAnimationFrame);
    }

    private getOwner() {
        const { quiz, siteId } = this.shown.play()!;

        return { component: AddonModQuizProvider.COMPONENT, componentId: quiz.coursemodule, siteId };
    }

    private getSaveDelay(): number | undefined {
        const { attempt, offline, quiz, siteId } = this.shown.play()!;
        if (offline) {
            // Only the site has to be spared, and could be too late.
            return 0;
        }

        return this.quizzes.isAttemptTimeNearlyOver(quiz, attempt, siteId) ? undefined : Number(quiz.autosaveperiod);
    }
}
