import { Injector, Service, Type } from '@angular/core';

import { CoreDelegate, CoreDelegateHandler } from '@providers/delegate';

import { CoreQuestionBaseHandler } from '../classes/base-question-handler';
import type { CoreQuestionAnswers, CoreQuestionJudgement, CoreQuestionOwner, CoreQuestionRecord } from './records';

/** A file that a question needs beside those in its HTML. */
export type CoreQuestionFile = string | { fileurl: string; timemodified?: number };

/** What knows one type of questions. Answers of a question come under the names that they have within it. */
export interface CoreQuestionHandler extends CoreDelegateHandler {
    /** "qtype_" and the type's name on the site. */
    type: string;

    /** Gives nothing if it cannot be shown. */
    getComponent(
        injector: Injector,
        question: CoreQuestionRecord,
    ): Type<unknown> | undefined | Promise<Type<unknown> | undefined>;

    isCompleteResponse(
        question: CoreQuestionRecord,
        answers: CoreQuestionAnswers,
        owner: CoreQuestionOwner,
    ): CoreQuestionJudgement;
    /** Whether it could be marked, although something may be missing. */
    isGradableResponse(
        question: CoreQuestionRecord,
        answers: CoreQuestionAnswers,
        owner: CoreQuestionOwner,
    ): CoreQuestionJudgement;
    isSameResponse(
        question: CoreQuestionRecord,
        previous: CoreQuestionAnswers,
        current: CoreQuestionAnswers,
        owner: CoreQuestionOwner,
    ): boolean;

    /** The behaviour in place of the one that the attempt prefers. */
    getBehaviour?(question: CoreQuestionRecord, behaviour: string): string;

    /**
     * Makes the answers of a whole page, under their full names, ready for the site: in place.
     *
     * @param offline Whether they are kept on the device.
     */
    prepareAnswers?(
        question: CoreQuestionRecord,
        answers: CoreQuestionAnswers,
        offline: boolean,
        owner: CoreQuestionOwner,
    ): void | Promise<void>;

    /** How many files that were added on screen have still to be uploaded. */
    countMissingFiles?(question: CoreQuestionRecord, owner: CoreQuestionOwner): number;

    /** Whether an answer may stand in no field on screen, until `prepareAnswers` adds it. */
    hidesAnswers?(): boolean;

    /** Whether a question may come with an answer in its fields that counts only once it is handed in. */
    mayBeFilledIn?(): boolean;

    /** Whether what was answered offline still fits what the site has now. */
    validateSequenceCheck?(question: CoreQuestionRecord, offlineSequenceCheck: string): boolean;

    /** Key of the text that says why the app cannot submit it. */
    getPreventSubmitMessage?(question: CoreQuestionRecord): string | undefined;

    /** Drops what was only kept while it was answered. */
    clearTmpData?(question: CoreQuestionRecord, owner: CoreQuestionOwner): void | Promise<void>;

    getAdditionalDownloadableFiles?(question: CoreQuestionRecord, usageId: number): CoreQuestionFile[];

    /** Makes stored answers ready to be sent, in place: uploads their files, for one. */
    prepareSyncData?(question: CoreQuestionRecord, answers: CoreQuestionAnswers, owner: CoreQuestionOwner): void | Promise<void>;

    /** Drops what was kept of it beside its answers. */
    deleteOfflineData?(question: CoreQuestionRecord, owner: CoreQuestionOwner): void | Promise<void>;
}

@Service()
export class CoreQuestionDefaultHandler extends CoreQuestionBaseHandler {
    readonly name = 'CoreQuestionDefault';
    readonly type = 'default';
}

/** Knows the types of questions that the app can show. */
@Service()
export class CoreQuestionDelegate extends CoreDelegate<CoreQuestionHandler> {
    protected override readonly handlerNameProperty = 'type';
    protected override readonly defaultHandler: CoreQuestionHandler = new CoreQuestionDefaultHandler();

    constructor() {
        super('CoreQuestionDelegate');
    }

    isQuestionSupported(type: string): boolean {
        return this.hasHandler(keyOf({ type }), true);
    }

    async getComponentForQuestion(injector: Injector, question: CoreQuestionRecord): Promise<Type<unknown> | undefined> {
        return this.executeFunctionOnEnabled(keyOf(question), 'getComponent', [injector, question]);
    }

    /** Fetches what shows questions of some types, so that it is there when they come. */
    async preloadComponents(injector: Injector, types: readonly string[]): Promise<void> {
        await Promise.allSettled(types.map((type) => this.getComponentForQuestion(injector, { type, slot: 0, html: '' })));
    }

    getBehaviourForQuestion(question: CoreQuestionRecord, behaviour: string): string {
        return this.executeFunctionOnEnabled(keyOf(question), 'getBehaviour', [question, behaviour]) || behaviour;
    }

    getPreventSubmitMessage(question: CoreQuestionRecord): string | undefined {
        return this.executeFunctionOnEnabled(keyOf(question), 'getPreventSubmitMessage', [question]);
    }

    isCompleteResponse(
        question: CoreQuestionRecord,
        answers: CoreQuestionAnswers,
        owner: CoreQuestionOwner,
    ): CoreQuestionJudgement {
        return this.executeFunctionOnEnabled(keyOf(question), 'isCompleteResponse', [question, answers, owner])!;
    }

    isGradableResponse(
        question: CoreQuestionRecord,
        answers: CoreQuestionAnswers,
        owner: CoreQuestionOwner,
    ): CoreQuestionJudgement {
        return this.executeFunctionOnEnabled(keyOf(question), 'isGradableResponse', [question, answers, owner])!;
    }

    /** The account on screen may be another one, or none. */
    isSameResponse(
        question: CoreQuestionRecord,
        previous: CoreQuestionAnswers,
        current: CoreQuestionAnswers,
        owner: CoreQuestionOwner,
    ): boolean {
        return !!this.executeFunction(keyOf(question), 'isSameResponse', [question, previous, current, owner]);
    }

    async prepareAnswers(
        question: CoreQuestionRecord,
        answers: CoreQuestionAnswers,
        offline: boolean,
        owner: CoreQuestionOwner,
    ): Promise<void> {
        await this.executeFunctionOnEnabled(keyOf(question), 'prepareAnswers', [question, answers, offline, owner]);
    }

    countMissingFiles(question: CoreQuestionRecord, owner: CoreQuestionOwner): number {
        return this.executeFunctionOnEnabled(keyOf(question), 'countMissingFiles', [question, owner]) ?? 0;
    }

    hidesAnswers(question: CoreQuestionRecord): boolean {
        return !!this.executeFunctionOnEnabled(keyOf(question), 'hidesAnswers', []);
    }

    mayBeFilledIn(question: CoreQuestionRecord): boolean {
        return !!this.executeFunctionOnEnabled(keyOf(question), 'mayBeFilledIn', []);
    }

    /** Whether the app knows the type, whichever account is on screen. */
    isTypeKnown(type: string): boolean {
        return this.hasHandler(keyOf({ type }));
    }

    /** The account on screen may be another one, or none. */
    async prepareSyncData(question: CoreQuestionRecord, answers: CoreQuestionAnswers, owner: CoreQuestionOwner): Promise<void> {
        await this.executeFunction(keyOf(question), 'prepareSyncData', [question, answers, owner]);
    }

    validateSequenceCheck(question: CoreQuestionRecord, offlineSequenceCheck: string): boolean {
        return (
            this.executeFunction(keyOf(question), 'validateSequenceCheck', [question, offlineSequenceCheck]) ??
            String(question.sequencecheck) === String(offlineSequenceCheck)
        );
    }

    getAdditionalDownloadableFiles(question: CoreQuestionRecord, usageId: number): CoreQuestionFile[] {
        return this.executeFunctionOnEnabled(keyOf(question), 'getAdditionalDownloadableFiles', [question, usageId]) ?? [];
    }

    async clearTmpData(question: CoreQuestionRecord, owner: CoreQuestionOwner): Promise<void> {
        await this.executeFunctionOnEnabled(keyOf(question), 'clearTmpData', [question, owner]);
    }

    async deleteOfflineData(question: CoreQuestionRecord, owner: CoreQuestionOwner): Promise<void> {
        await this.executeFunction(keyOf(question), 'deleteOfflineData', [question, owner]);
    }
}

const keyOf = ({ type }: Pick<CoreQuestionRecord, 'type'>) => `qtype_${type}`;
