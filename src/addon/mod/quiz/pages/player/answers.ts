import { inject, Signal } from '@angular/core';

import { CoreError } from '@classes/error';
import { CoreQuestionFilesError } from '@core/question/classes/files-error';
import { compareAllAnswers, getQuestionSlotFromName } from '@core/question/classes/names';
import { readAnswers } from '@core/question/classes/question-html';
import { CoreQuestionDelegate } from '@core/question/providers/question-delegate';
import { CoreQuestionHelperProvider } from '@core/question/providers/question-helper';
import type { CoreQuestionAnswers, CoreQuestionField, CoreQuestionNamedValue } from '@core/question/providers/records';
import { DeviceDatabases } from '@device/databases';
import { DeviceNetwork } from '@device/network';
import { CoreAppProvider } from '@providers/app';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { convertToElement } from '@providers/utils/dom-html';
import { CoreUtilsProvider } from '@providers/utils/utils';

import type { AddonModQuizQuestionsComponent } from '../../components/questions/questions';
import { AddonModQuizAttemptSender, AddonModQuizLeftAnswer, isOutOfSequence } from '../../providers/attempt-sender';
import { AddonModQuizEndings, GRACE } from '../../providers/endings';
import { AddonModQuizFoundAnswers } from '../../providers/found-answers';
import { AddonModQuizHandIn, AddonModQuizProvider } from '../../providers/quiz';
import { AddonModQuizChecks, AddonModQuizClassifiedAnswers, AddonModQuizOfflineProvider } from '../../providers/quiz-offline';
import type { AddonModQuizAttemptPage, AddonModQuizPlay, AddonModQuizQuestionWSData } from '../../providers/records';
import { CoreSiteClockProvider } from '@providers/site-clock';
import { AddonModQuizAutoSave } from './auto-save';
import { AddonModQuizKeptAnswers, AddonModQuizUnkept, awaitStorage } from './kept-answers';
import { waitForNextTry } from '../../classes/next-try';
import { AddonModQuizPageChanges } from './page-changes';

/** When the end is so near, in seconds, answers are saved as soon as they are given: the site may be slow, or lose some. */
const LAST_MINUTE = 60;
/** Seconds from a change until it is saved then. */
const LAST_DELAY = 3;

/** Milliseconds between the first two tries to upload a file. */
const UPLOAD_PAUSE = 5000;
/** The same at most: what a site turns away for ever costs data each time. */
const LONGEST_PAUSE = 40_000;

/** What the page of an attempt shows. */
export interface AddonModQuizShown {
    play: Signal<AddonModQuizPlay | undefined>;
    questions: Signal<AddonModQuizQuestionWSData[]>;
    /** Absent while the summary is shown, and so is the form. */
    list: Signal<AddonModQuizQuestionsComponent | undefined>;
    form: () => HTMLFormElement | undefined;
    /** Hears of the first refusal of answers that are saved on the way, until some are taken again. */
    noteRefusal?: (error: unknown) => void;
    /** Whether the page is handed in as soon as its files are up. */
    isLeaving?: () => boolean;
}

/** How answers leave the page. */
interface Way {
    /** Whether the user is still at it. */
    isDraft?: boolean;
    /** Whether they are for the device's store; by default as the attempt is made. */
    offline?: boolean;
    /** Whether nobody asked for it now: then newer answers of another device stand. */
    isAutomatic?: boolean;
    /** Whether files have to go up first. By default they do, unless it is a draft. */
    waitsForFiles?: boolean;
    /** Whether there is no time to ask the site anything first. */
    isUrgent?: boolean;
    /** The questions that have moved on by one on the site since their checks came. */
    moved?: ReadonlySet<number>;
    /** A question that goes in any case. */
    slot?: number;
    /** Whether no other question goes. */
    isAlone?: boolean;
}

/** A question whose answer the site is not known to have. */
export interface AddonModQuizUnsentAnswer {
    question: AddonModQuizQuestionWSData;
    /** By the names that fields have within the question. */
    answers: CoreQuestionAnswers;
}

/** The answers on a page of an attempt, and their way to the site or into the device's store. To be made in a field. */
export class AddonModQuizAnswers {
    private readonly app = inject(CoreAppProvider);
    private readonly clock = inject(CoreSiteClockProvider);
    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly endings = inject(AddonModQuizEndings);
    private readonly found = inject(AddonModQuizFoundAnswers);
    private readonly helper = inject(CoreQuestionHelperProvider);
    private readonly network = inject(DeviceNetwork);
    private readonly offline = inject(AddonModQuizOfflineProvider);
    private readonly quizzes = inject(AddonModQuizProvider);
    private readonly sender = inject(AddonModQuizAttemptSender);
    private readonly sites = inject(CoreSitesProvider);
    private readonly types = inject(CoreQuestionDelegate);
    private readonly utils = inject(CoreUtilsProvider);

    readonly autoSave = new AddonModQuizAutoSave(
        {
            hasUnsaved: () => this.look().getUnsaved().length > 0,
            // Files for the site have to be uploaded first.
            hasSavable: () =>
                this.look()
                    .getUnsaved()
                    .some(
                        (slot) => this.changes.isUploaded() || this.shown.play()!.offline || !this.changes.hasOnlyNewFiles(slot),
                    ),
            save: () => this.endings.bring(() => this.saveOnTheWay()),
            canSave: () => this.canSave(),
            getDelay: () => this.getSaveDelay(),
            keep: () => void this.kept.update(),
        },
        inject(CoreLoggerProvider).getInstance('AddonModQuizAutoSave'),
    );

    private readonly changes = new AddonModQuizPageChanges(() => this.clock.now(this.shown.play()?.siteId));
    private readonly kept = new AddonModQuizKeptAnswers(
        {
            findUnkept: () => this.findUnkept(),
            prepare: (slots, handIn) => this.prepareToKeep(slots, handIn),
            forget: (slots) => this.offline.forgetAnswers(this.shown.play()!.attempt.id, slots, this.shown.play()!.siteId),
        },
        inject(DeviceDatabases),
        inject(CoreLoggerProvider).getInstance('AddonModQuizKeptAnswers'),
    );
    /** How many seconds the site takes to save answers. */
    private saveTime = LAST_DELAY;
    /** The checks that the site has had for questions on screen since they came. */
    private readonly checks = new WeakMap<AddonModQuizQuestionWSData, CoreQuestionNamedValue>();
    /** The questions that may have been handed in since their checks came: the site takes no more of them until they have caught up. */
    private readonly behind = new Set<number>();
    /** What is on screen, as the site had it when it was last asked for its checks. */
    private readonly onSite = new WeakMap<readonly AddonModQuizQuestionWSData[], readonly AddonModQuizQuestionWSData[]>();
    /** What was left on the device of the questions that are about to be there. */
    private left: AddonModQuizLeftAnswer[] = [];
    private catchingUp?: Promise<void>;
    private wasRefused = false;

    constructor(private readonly shown: AddonModQuizShown) {}

    /** Whether a page could bring all that was left of the attempt, since only files are missing. */
    lacksOnlyFiles({ questions }: AddonModQuizAttemptPage): Promise<boolean> {
        return this.sender.lacksOnlyFiles(this.shown.play()!.attempt.id, questions, this.getOwner());
    }

    /** Puts what the device still has of questions into them, before they are shown. From then on the page brings it to the site. */
    async takeUp(questions: readonly AddonModQuizQuestionWSData[]): Promise<void> {
        const { attempt, siteId } = this.shown.play()!;
        const found = await this.sender.findLeft(attempt.id, questions, this.getOwner());
        const isThere = ({ answers, isOnSite }: AddonModQuizLeftAnswer) =>
            isOnSite && answers['attachments_offline'] === undefined;
        // Nothing else would do so, and people would be told later that it was not taken. But the exam opens in any case.
        const arrived = found.filter(isThere).map(({ question }) => question.slot);
        await (arrived.length && this.utils.ignoreErrors(this.offline.forgetAnswers(attempt.id, arrived, siteId)));
        this.left = found.filter((left) => !isThere(left));
        for (const { answers, isOnSite, question } of this.left) {
            const { attachments_offline: files, ...words } = answers;
            // The page has a check and an area for files of its own.
            const { attachments: _area, ':sequencecheck': _check, ...shown } = words;
            question.localAnswers = { ...(!isOnSite && shown), ...(files !== undefined && { attachments_offline: files }) };
            if (!isOnSite) {
                const onSite = this.helper.getAnswersFromForm(convertToElement(question.html));
                const own = this.offline.classifyAnswersInQuestions(onSite).get(question.slot)?.answers;
                this.changes.takeUp(question.slot, own ?? {});
            }
        }
    }

    /** To be called once all questions of the page are there: from then on it can be told what is changed. */
    noteReady(): void {
        this.look();
        const left = this.left.splice(0);
        if (!left.length) {
            return;
        }
        this.autoSave.startCheckChangesProcess();
        const withFiles = left.filter(({ answers }) => answers['attachments_offline'] !== undefined);
        withFiles.forEach(({ question }) => this.changes.noteFiles(question.slot));
        void this.kept.update();
        withFiles.forEach(({ question }) => void this.uploadFiles(question));
        this.saveNow();
    }

    /** To be called at every touch, before a question hears of it and changes. */
    noteTouch(event: Event): void {
        if (!this.autoSave.isTouched()) {
            if (event.type === 'click') {
                // Of screen readers nothing comes before, and what was clicked has changed by now.
                this.changes.touch(findSlot(event));
            }
            this.look();
            this.autoSave.startCheckChangesProcess();
        }
        const question = this.findQuestion(findSlot(event));
        if (question && this.types.hidesAnswers(question)) {
            this.changes.touchHidden(question.slot);
        }
    }

    /** To be called when an answer changes, with the event of its field. */
    noteChange(event: Event): void {
        this.changes.touch(findSlot(event));
        this.autoSave.noteChange();
    }

    /** To be called when files are added or removed. Those for the site go up at once, since they take longest. */
    noteFiles(event: Event): void {
        const question = this.findQuestion(findSlot(event));
        if (question) {
            this.changes.noteFiles(question.slot);
            this.autoSave.noteChange();
        }
        if (question && !this.shown.play()!.offline) {
            void this.uploadFiles(question);
        }
    }

    /** Hands the page in. Gives whether all of it went along. */
    async handIn(how?: AddonModQuizHandIn): Promise<boolean> {
        if (this.left.length && !how?.timeUp) {
            // Until their questions are there, files that were left on the device would stay there.
            await this.shown
                .list()
                ?.complete()
                .catch(() => undefined);
            this.noteReady();
        }
        const play = this.shown.play()!;
        const form = this.shown.form();
        const send = (answers: CoreQuestionAnswers) =>
            this.quizzes.processAttempt(play, answers, { ...how, isUrgent: how?.timeUp || this.isUrgent() });
        const handIn = () =>
            this.send(send, { isAutomatic: how?.timeUp, isUrgent: how?.timeUp, waitsForFiles: !how?.timeUp }).then(
                () => true,
                async (error) => {
                    if (!how?.timeUp || !isOutOfSequence(error)) {
                        throw error;
                    }
                    // The site would close the attempt if it were asked now. So at least what it has counts.
                    await send({});

                    return false;
                },
            );
        const isWhole = await this.autoSave.handOver(handIn, how?.timeUp);
        this.dom.triggerFormSubmittedEvent(form && { nativeElement: form }, !play.offline, play.siteId);

        return isWhole;
    }

    /** Makes a page that stays on screen after it was handed in fit for more answers. Tries until the site is reached. Never fails. */
    catchUp(): Promise<void> {
        this.catchingUp ??= this.endings.bring(() => this.followUntilThere()).finally(() => (this.catchingUp = undefined));

        return this.catchingUp;
    }

    /** Has the device keep what the site has not got yet. Gives whether nothing would be lost then if the page went. */
    async keep(): Promise<boolean> {
        return this.kept.isOver || this.kept.update();
    }

    /** Whether no file is still on its way. */
    hasAllFiles(): boolean {
        return this.changes.isUploaded();
    }

    /** How many files have still to be uploaded. */
    countMissingFiles(): number {
        return this.shown
            .questions()
            .reduce((count, question) => count + this.types.countMissingFiles(question, this.getOwner()), 0);
    }

    /** Completes when the files of the page are up, or one fails. People may go on working meanwhile. */
    async bringFiles(): Promise<void> {
        const missing = this.shown.questions().filter(({ slot }) => !this.changes.isUploaded(slot));
        await Promise.all(missing.map((question) => this.uploadOnce(question)));
    }

    /** What the site is not known to have of the page. */
    getUnsent(): AddonModQuizUnsentAnswer[] {
        const answers = this.offline.classifyAnswersInQuestions(this.read());
        const changed = this.changes.getUnsaved();

        return this.shown
            .questions()
            .filter(({ slot }) => changed.includes(slot))
            .map((question) => ({ question, answers: toSiteValues(answers.get(question.slot)?.answers ?? {}) }));
    }

    /**
     * Hands the attempt in. The app may be closed before the site says anything: so the device knows of it before it leaves, and brings it
     * then. What the site has refused is to be handed in anew.
     *
     * @param checks How the questions stand, if their user wants it. Nothing if the time is up.
     */
    async handInForGood(how: AddonModQuizHandIn, checks: AddonModQuizChecks = {}): Promise<boolean> {
        const keeping = this.shown.play()!.offline ? undefined : this.kept.update(checks);
        // When the time is up, a film that is being stored must hold nothing back.
        await (how.timeUp || (keeping && awaitStorage(keeping)));
        try {
            return await this.handIn(how);
        } catch (error) {
            if (this.utils.isWebServiceError(error)) {
                // What is stored only then would be handed in later.
                await awaitStorage(Promise.resolve(keeping).then(() => this.takeBack()));
            }
            throw error;
        }
    }

    /**
     * Gives the site the last answers, and leaves it to the site whether the time is up. The device brings them, and asks, if the app is closed
     * meanwhile. Gives the state that the attempt has then.
     */
    askWithLast(): Promise<string> {
        void this.kept.update({});
        const way = { isAutomatic: true, isUrgent: true, waitsForFiles: false };

        return this.autoSave.handOver(() => this.handInOnline({}, way), true);
    }

    /** Lets the user go on although the time seemed to be up. */
    goOn(): void {
        void this.keep().then(() => this.takeBack());
        void this.catchUp();
    }

    /** Has the device forget that the attempt was handed in. Never fails. */
    async takeBack(): Promise<void> {
        const { attempt, offline, siteId } = this.shown.play()!;
        if (!offline) {
            await this.utils.ignoreErrors(this.offline.forgetHandIn(attempt.id, siteId));
        }
    }

    /** To be called when the attempt is over, and what the site has not got of it is kept at hand. */
    async end(): Promise<void> {
        this.autoSave.stopCheckChangesProcess();
        await this.kept.end();
        await this.takeBack();
    }

    /** To be called when the attempt is answered in another tab of the browser, which has all that was on the device of it. */
    giveUp(): void {
        this.autoSave.stopCheckChangesProcess();
        this.kept.giveUp();
    }

    /**
     * Ends the work on the page. Until another one is there, its questions need what they keep, such as chosen files.
     *
     * @param isGone Whether the page is no more.
     */
    async leavePage(isGone = false): Promise<void> {
        const questions = this.shown.questions();
        const withFiles = this.shown.play()?.offline ? [] : questions.filter(({ slot }) => this.changes.countFiles(slot));
        const unsaved = this.changes.getUnsaved();
        const keeping = this.kept.leavePage(isGone);
        this.autoSave.stopCheckChangesProcess();
        this.changes.forget();
        this.behind.clear();
        // What is still there when the next page comes would come back with it.
        await keeping;
        if (withFiles.length) {
            const arrived = withFiles.filter(({ slot }) => this.kept.isOver || !unsaved.includes(slot));
            await Promise.all(arrived.map((question) => this.types.deleteOfflineData(question, this.getOwner())));
        }
        if (questions.length) {
            await this.helper.clearTmpData(questions, this.getOwner());
        }
    }

    /** Has the site do what a button in a question says, whether or not the attempt is made offline. */
    press(button: CoreQuestionField): Promise<void> {
        return this.autoSave.handOver(() => this.handInPressed(button));
    }

    /**
     * Gives the site the answers, on which the user goes on working. Gives the state that the attempt has then.
     *
     * @param isUrgent Whether the time may be up.
     */
    async handInOnTheWay(isUrgent = false): Promise<string> {
        const way = { isAutomatic: true, waitsForFiles: false };
        const state = await this.handInOnline({}, { ...way, isUrgent }).catch((error) => {
            if (!isUrgent || !isOutOfSequence(error)) {
                throw error;
            }

            return this.handInOnline({}, way);
        });
        // Some sites tell their time only with that.
        const mustAsk = !this.clock.isKnown(this.shown.play()!.siteId);
        if (state === AddonModQuizProvider.ATTEMPT_IN_PROGRESS && (mustAsk || this.mayAsk())) {
            await this.followSite().catch(() => void this.catchUp());
        }

        return state;
    }

    private async handInOnline(more: CoreQuestionAnswers, way: Way): Promise<string> {
        const { attempt, preflightData, siteId } = this.shown.play()!;
        const send = (answers: CoreQuestionAnswers) => {
            // What a button asks for may have been done, and only the answer got lost. Then it is no more, and would count twice.
            const onSite = this.onSite.get(this.shown.questions());
            const isOffered = ([name]: [string, unknown]) => !onSite || onSite.some(({ html }) => html.includes(`"${name}"`));
            const open = Object.fromEntries(Object.entries(more).filter(isOffered));

            // What a button does could count twice.
            const isUrgent = way.isUrgent || (!('slot' in way) && this.isUrgent());

            return this.quizzes.processAttemptOnline(attempt.id, { ...answers, ...open }, preflightData, { isUrgent }, siteId);
        };

        return this.send(send, { ...way, offline: false });
    }

    private async handInPressed({ name, value }: CoreQuestionField): Promise<void> {
        const play = this.shown.play()!;
        const slot = getQuestionSlotFromName(name);
        if (!play.offline) {
            await this.handInOnline({ [name]: value }, { slot });

            return;
        }
        const { attempt, siteId } = play;
        // Should the site's reply get lost, this tells later whose answers it has.
        await this.send((answers) => this.quizzes.saveAttempt(play, answers), { isDraft: true, slot });
        const stored = Object.fromEntries(
            Object.entries(await this.offline.getAnswers(attempt.id, siteId)).filter(
                ([field]) => getQuestionSlotFromName(field) === slot,
            ),
        );
        await this.offline.noteSending(attempt.id, stored, siteId);
        await this.handInOnline({ [name]: value }, { slot, isAlone: true });
        await this.offline.noteSent(attempt.id, stored, siteId);
        // What is stored would hide what the site makes of the answer. Those to other questions still wait to be sent.
        await this.offline.removeQuestionsAndAnswers(attempt.id, slot ? [slot] : [], siteId);
    }

    private async saveOnTheWay(): Promise<void> {
        try {
            await this.save();
            this.wasRefused = false;
        } catch (error) {
            if (this.utils.isWebServiceError(error) && !this.wasRefused) {
                this.wasRefused = true;
                this.shown.noteRefusal?.(error);
            }
            throw error;
        }
    }

    private async save(): Promise<void> {
        if (this.isTooLate()) {
            if (!document.hidden || this.getTimeLeft() <= 0) {
                // The one before it took too long.
                throw new CoreError();
            }
            // Who puts the app away now may not come back. Unlike what is saved, sites take this after the end too.
            await this.handInOnTheWay(true);

            return;
        }
        const begun = performance.now();
        try {
            if (!this.shown.play()!.offline && this.changes.getChanged().some((slot) => this.changes.hasNewFiles(slot))) {
                // Only what is handed in shows on other devices that it is newer: the text of a photo is often written on one.
                await this.handInOnTheWay();

                return;
            }
            // What is handed in goes after it.
            const save = (answers: CoreQuestionAnswers) => this.quizzes.saveAttempt(this.shown.play()!, answers, this.isUrgent());
            await this.send(save, { isDraft: true, isAutomatic: true });
        } finally {
            // The app may have slept meanwhile.
            this.saveTime = Math.min(Math.max((performance.now() - begun) / 1000, this.saveTime / 2), LAST_MINUTE / 2);
        }
    }

    /** Sends what the site does not surely have; once more if it has moved on meanwhile. */
    private async send<T>(send: (answers: CoreQuestionAnswers) => Promise<T>, way: Way = {}): Promise<T> {
        const { offline = this.shown.play()!.offline } = way;
        if (offline) {
            return this.kept.store(() => this.sendChanged(send, way));
        }
        const changes = this.look();
        if (!way.isUrgent && changes.getChanged().some((slot) => changes.hasOnlyNewFiles(slot))) {
            await this.followSite(way);
        }
        const moved = new Set(this.behind);
        try {
            return await this.sendChanged(send, way);
        } catch (error) {
            // A button may have done its work, and only the answer got lost. That shows in the page as the site has it now.
            const isInDoubt = 'slot' in way && !this.utils.isWebServiceError(error) && this.mayAsk();
            if (!isInDoubt && (!isOutOfSequence(error) || (way.isUrgent && !this.catchingUp && !moved.size))) {
                throw error;
            }
            await (way.isUrgent ? this.catchingUp : this.followSite(way))?.catch(() => {
                throw error;
            });

            // After the end the site must not be asked for its checks. What left last has moved them.
            return this.sendChanged(send, way.isUrgent && this.behind.size ? { ...way, moved } : way);
        }
    }

    private async sendChanged<T>(send: (answers: CoreQuestionAnswers) => Promise<T>, way: Way): Promise<T> {
        const all = this.read();
        const { offline = this.shown.play()!.offline } = way;
        const isOnlySaved = !!way.isDraft && !offline;
        const changed = isOnlySaved ? this.changes.getUnsaved() : this.changes.getChanged();
        const slots = [...new Set([...(way.isAlone ? [] : changed), ...(way.slot ? [way.slot] : [])])];
        const answers = Object.fromEntries(Object.entries(all).filter(([name]) => slots.includes(getQuestionSlotFromName(name))));
        slots.forEach((slot) => this.changes.takeOver(slot, answers));
        const taken = this.changes.take(slots);
        const unkept = await this.prepare(answers, slots, way);
        for (const name of Object.keys(answers)) {
            if (name.endsWith(':sequencecheck') && way.moved?.has(getQuestionSlotFromName(name))) {
                answers[name] = String(Number(answers[name]) + 1);
            }
        }
        const bySlot = this.offline.classifyAnswersInQuestions(answers);
        const leaving = taken.filter(({ slot }) => slot === way.slot || !this.isAsBefore(slot, bySlot.get(slot)));
        const left = taken.filter((question) => !leaving.includes(question)).map(({ slot }) => slot);
        left.forEach((slot) => this.changes.forgetTouch(slot));
        Object.keys(answers)
            .filter((name) => left.includes(getQuestionSlotFromName(name)))
            .forEach((name) => delete answers[name]);
        // What is checked on the way in an attempt that is made offline stays in the device's store until that is done.
        const isOnItsWay = offline || this.app.isOnline();
        const noted = isOnItsWay && offline === this.shown.play()!.offline ? leaving : [];
        const sent = this.changes.noteLeaving(noted, (slot) => toSiteValues(bySlot.get(slot)?.answers ?? {}));
        if (!isOnlySaved && !offline) {
            slots.forEach((slot) => this.behind.add(slot));
        }
        try {
            const result = await send(answers);
            this.changes.noteArrived(sent, isOnlySaved);
            void this.kept.update();
            if (unkept && !way.isUrgent) {
                throw unkept;
            }
            // When the time is up, nothing holds the attempt back.
            void (unkept && this.dom.showErrorModal(unkept));

            return result;
        } catch (error) {
            if (!isOutOfSequence(error)) {
                // It may have arrived all the same.
                void this.catchUp();
            }
            throw error;
        }
    }

    /** Whether a question was touched without effect: what its script adds is what the site has. */
    private isAsBefore(slot: number, prepared?: AddonModQuizClassifiedAnswers): boolean {
        if (!this.changes.isOnlyTouched(slot)) {
            return false;
        }
        const [before] = this.changes.getVersions(slot);
        const known = { ...readAnswers(this.findQuestion(slot)?.html), ...before.answers };

        return compareAllAnswers(toSiteValues(known), toSiteValues(prepared?.answers ?? {}));
    }

    /** Gives what is wrong with files that the device cannot keep. */
    private async prepare(
        answers: CoreQuestionAnswers,
        slots: readonly number[],
        way: Way,
    ): Promise<CoreQuestionFilesError | undefined> {
        const { isDraft = false, offline = this.shown.play()!.offline, waitsForFiles = !isDraft } = way;
        const questions = this.shown.questions().filter(({ slot }) => slots.includes(slot));
        // Types leave files alone where the field that leads to them is missing. The site takes those that are there by now.
        const isLater = ([name]: [string, unknown]) => !waitsForFiles && !offline && name.endsWith('_attachments');
        const later = Object.entries(answers).filter(isLater);
        const missing = questions.flatMap((question) => this.findMissing(question, answers));
        later.forEach(([name]) => delete answers[name]);
        const unkept = await Promise.all(
            questions.map(async (question) => {
                const files = this.changes.countFiles(question.slot);
                const failure = await this.prepareQuestion(question, answers, offline);
                if (!later.length && !failure) {
                    this.changes.noteUploaded(question.slot, files);
                }

                return failure;
            }),
        );
        // What a script has added by now is newer.
        Object.assign(answers, { ...Object.fromEntries(missing), ...answers, ...Object.fromEntries(later) });

        return unkept.find(Boolean);
    }

    private async prepareQuestion(
        question: AddonModQuizQuestionWSData,
        answers: CoreQuestionAnswers,
        offline: boolean,
    ): Promise<CoreQuestionFilesError | undefined> {
        try {
            await this.types.prepareAnswers(question, answers, offline, this.getOwner());
        } catch (error) {
            if (!(error instanceof CoreQuestionFilesError)) {
                throw error;
            }

            return error;
        }

        return undefined;
    }

    /** What the device has to keep of the page. All of an attempt that is made offline is there anyway. */
    private findUnkept(): AddonModQuizUnkept[] | undefined {
        const play = this.shown.play();
        const isKept = !!play && !play.offline && !this.sites.getCurrentSite()?.isOfflineDisabled();
        if (!isKept || !this.autoSave.isTouched() || !this.shown.form()) {
            return undefined;
        }
        const changes = this.look();
        // Of what no field shows, nobody can tell whether it has changed.
        const isHidden = (slot: number) => this.types.hidesAnswers(this.findQuestion(slot)!);

        return changes.take(changes.getUnsaved()).map(({ slot, text }) => ({
            slot,
            state: [changes.countFiles(slot), isHidden(slot) && Date.now(), text].join(),
        }));
    }

    /** Gives what stores the answers to some questions as they are now, once that can be done. */
    private async prepareToKeep(slots: readonly number[], handIn?: AddonModQuizChecks): Promise<() => Promise<void>> {
        const play = this.shown.play()!;
        const all = this.read();
        const versions = this.getVersions(all);
        const isWanted = ([name]: [string, unknown]): boolean => {
            const slot = getQuestionSlotFromName(name);

            // Files that are on the site stay as they are there, whatever becomes of them elsewhere.
            return slots.includes(slot) && (!name.endsWith('_attachments') || this.changes.hasNewFiles(slot));
        };
        const answers = Object.fromEntries(Object.entries(all).filter(isWanted));
        const questions = this.shown.questions().filter(({ slot }) => slots.includes(slot));
        const missing = questions.flatMap((question) => this.findMissing(question, answers)).filter(isWanted);
        const unkept = await Promise.all(questions.map((question) => this.prepareQuestion(question, answers, true)));

        return async () => {
            await this.offline.keepAnswers(play, { ...Object.fromEntries(missing), ...answers }, versions, handIn);
            const failure = unkept.find(Boolean);
            if (failure) {
                // For the files there is another try.
                throw failure;
            }
        };
    }

    /** All that the site may have of the questions of which it lacks something. */
    private getVersions(all: CoreQuestionAnswers): CoreQuestionAnswers[] {
        const bySlot = this.offline.classifyAnswersInQuestions(all);
        const versions: CoreQuestionAnswers[] = [];
        for (const slot of this.changes.getUnsaved()) {
            const prefix = bySlot.get(slot)?.prefix ?? '';
            this.changes.getVersions(slot).forEach(({ answers }, index) => {
                const named = Object.entries(toSiteValues(answers)).map(([name, value]) => [prefix + name, value]);
                versions[index] = { ...versions[index], ...Object.fromEntries(named) };
            });
        }

        return versions;
    }

    /**
     * The fields of a question that are not on screen yet, as the site has them: it would take one that is missing for one that was
     * emptied. Nobody waits for them, since what they need may never come.
     */
    private findMissing(
        { html, slot }: AddonModQuizQuestionWSData,
        answers: CoreQuestionAnswers,
    ): [string, CoreQuestionAnswers[string]][] {
        return this.shown.list()?.isReady(slot)
            ? []
            : Object.entries(this.helper.getAnswersFromForm(convertToElement(html))).filter(([name]) => !(name in answers));
    }

    /** Uploads the files of a question until they are there, as long as it is on screen. */
    private async uploadFiles(question: AddonModQuizQuestionWSData): Promise<void> {
        const { slot } = question;
        let pause = UPLOAD_PAUSE / 2;
        while (this.shown.questions().includes(question) && !this.changes.isUploaded(slot)) {
            try {
                await this.uploadOnce(question);
            } catch (error) {
                if (this.utils.isWebServiceError(error)) {
                    // The user hears of it when the page is handed in.
                    return;
                }
                pause = Math.min(2 * pause, LONGEST_PAUSE);
                await waitForNextTry(this.network, pause);
            }
        }
        // A photo may be nowhere else, and the app gone in a moment.
        if (this.changes.isUploaded() && !this.shown.isLeaving?.()) {
            this.saveNow();
        }
    }

    private async uploadOnce(question: AddonModQuizQuestionWSData): Promise<void> {
        const { slot } = question;
        const files = this.changes.countFiles(slot);
        const answers = Object.fromEntries(
            Object.entries(this.read()).filter(([name]) => getQuestionSlotFromName(name) === slot),
        );
        this.changes.takeOver(slot, answers);
        await this.types.prepareAnswers(question, answers, false, this.getOwner());
        this.changes.noteUploaded(slot, files);
    }

    private saveNow(): void {
        if (this.canSave() && this.getSaveDelay() !== undefined) {
            void this.autoSave.saveNow();
        }
    }

    private findQuestion(slot: number): AddonModQuizQuestionWSData | undefined {
        return this.shown.questions().find((question) => question.slot === slot);
    }

    private look(): AddonModQuizPageChanges {
        this.read();

        return this.changes;
    }

    private read(): CoreQuestionAnswers {
        const answers = this.helper.getAnswersFromForm(this.shown.form());
        for (const question of this.shown.questions()) {
            const check = this.checks.get(question);
            if (check && check.name in answers) {
                answers[check.name] = check.value;
            }
        }
        this.changes.look(
            answers,
            (slot) => !!this.shown.list()?.isReady(slot),
            (slot) => this.isFilledIn(slot),
        );

        return answers;
    }

    /** Whether a question is unanswered although its fields may hold an answer, such as an order that happens to be right. */
    private isFilledIn(slot: number): boolean {
        const question = this.findQuestion(slot);

        return question?.state === 'todo' && this.types.mayBeFilledIn(question);
    }

    private async followUntilThere(): Promise<void> {
        while (this.behind.size && !this.shown.play()!.offline && this.mayAsk()) {
            try {
                // With the new checks the site would take an older answer for the newest.
                await this.followSite({ isAutomatic: true });
            } catch (error) {
                if (this.utils.isWebServiceError(error)) {
                    // The next answers hear why.
                    return;
                }
                await new Promise((resolve) => setTimeout(resolve, UPLOAD_PAUSE));
            }
        }
    }

    /** What was answered elsewhere meanwhile moved the questions on: the answers on screen follow, or give way. */
    private async followSite({ isAutomatic }: Way = {}): Promise<void> {
        const { attempt, preflightData, quiz, siteId } = this.shown.play()!;
        const before = this.shown.questions();
        const { questions } = await this.quizzes.getAttemptData(attempt.id, attempt.currentpage, preflightData, {
            cmId: quiz.coursemodule,
            readingStrategy: CoreSitesReadingStrategy.OnlyNetwork,
            siteId,
        });
        if (this.shown.questions() !== before) {
            // Those on screen by now are newer.
            return;
        }
        this.onSite.set(before, questions);
        const checks = Object.fromEntries(
            questions.flatMap(({ slot, html }) => {
                const check = this.helper.getQuestionSequenceCheckFromHtml(html);

                return check ? [[slot, check]] : [];
            }),
        );
        const answers = this.read();
        questions.filter(({ state }) => state !== 'todo').forEach(({ slot }) => this.changes.forgetFilledIn(slot));
        const overtaken = questions.filter(
            (question) =>
                isAutomatic &&
                checks[question.slot] &&
                checks[question.slot].value !== String(answers[checks[question.slot].name]) &&
                this.changes.getChanged().includes(question.slot) &&
                !this.changes.hasOnlyNewFiles(question.slot) &&
                this.isNewer(question, answers),
        );
        if (overtaken.length) {
            const slots = overtaken.map(({ slot }) => slot);
            this.changes.noteArrived(this.changes.noteLeaving(this.changes.take(slots), () => ({})));
            this.dom.showErrorModal('addon.mod_quiz.warninganswersovertaken', true);
        }
        questions.forEach((question) => this.noteOtherHalf(question));
        before.filter(({ slot }) => checks[slot]).forEach((question) => this.checks.set(question, checks[question.slot]));
        this.behind.clear();
    }

    /** An essay has two halves, and another device may have changed the one that is untouched here. */
    private noteOtherHalf({ html, slot }: AddonModQuizQuestionWSData): void {
        const fields = Object.entries(this.helper.getAnswersFromForm(convertToElement(html)));
        const isFiles = ([name]: [string, unknown]) => name.endsWith('_attachments');
        const files = fields.filter(isFiles);
        if (files.length) {
            const text = fields.filter((field) => !isFiles(field) && !field[0].endsWith(':sequencecheck'));
            this.changes.noteOtherHalf(slot, Object.fromEntries(text), Object.fromEntries(files));
        }
    }

    /** Whether the site has an answer that another device gave after the one on screen. */
    private isNewer(question: AddonModQuizQuestionWSData, answers: CoreQuestionAnswers): boolean {
        const { lastactiontime = 0, slot } = question;
        const own = this.offline.classifyAnswersInQuestions(answers).get(slot)?.answers ?? {};
        // Where only files were added elsewhere, the text is still the one that was changed here.
        const versions = [own, ...this.changes.getVersions(slot).map((version) => version.answers)];

        return (
            lastactiontime * 1000 > this.changes.getTimeOf(slot) &&
            !versions.some((version) => this.found.holds(question, toSiteValues(version), this.getOwner()))
        );
    }

    private getOwner() {
        const { quiz, siteId } = this.shown.play()!;

        return { component: AddonModQuizProvider.COMPONENT, componentId: quiz.coursemodule, siteId };
    }

    /** Sites that want nothing on the way spare themselves, not the device. */
    private canSave(): boolean {
        const { offline, quiz } = this.shown.play()!;

        return offline || !!quiz.autosaveperiod;
    }

    private getSaveDelay(): number | undefined {
        const { offline, quiz } = this.shown.play()!;
        if (offline) {
            // Only the site has to be spared, and could be too late.
            return 0;
        }
        const period = Number(quiz.autosaveperiod);
        const left = this.getTimeLeft();
        const delay = Math.min(period, Math.max(LAST_DELAY, left - LAST_MINUTE));

        return this.isTooLate(delay) ? undefined : delay;
    }

    /** A site may end the attempt when it finds answers too late, and without them. The hand-in takes them in time. */
    private isTooLate(delay = 0): boolean {
        return !this.shown.play()!.offline && this.getTimeLeft() - delay < 2 * this.saveTime;
    }

    /** Whether there is time left for a question. A site that is asked anything after the end closes the attempt. */
    private mayAsk(): boolean {
        return this.getTimeLeft() > this.saveTime;
    }

    /** Whether the end is so near that what gets lost has to be sent again soon. */
    private isUrgent(): boolean {
        return this.getTimeLeft() * 1000 < 2 * GRACE;
    }

    /** Seconds until the end of the attempt. */
    private getTimeLeft(): number {
        const { attempt, quiz, siteId } = this.shown.play()!;
        const end = this.quizzes.getAttemptDueDate(quiz, attempt);

        return end ? (end - this.clock.now(siteId)) / 1000 : Infinity;
    }
}

/** The question in which something happened; NaN for none. */
function findSlot({ target }: Event): number {
    const section = (target as Element | null)?.closest('section[id^="addon-mod_quiz-question-"]');

    return Number(/\d+$/.exec(section?.id ?? '')?.[0] ?? NaN);
}

/** Boxes are ticked or not in a form, and 1 or 0 for the site. */
const toSiteValues = (answers: CoreQuestionAnswers): CoreQuestionAnswers =>
    Object.fromEntries(
        Object.entries(answers).map(([name, value]) => [name, typeof value === 'boolean' ? String(Number(value)) : value]),
    );
