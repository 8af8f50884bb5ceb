/*
 * Turns calls that pass a component, its id and sometimes a site id one by one into calls of the
 * question delegate, which takes them as one owner object. Each method forwards to the one of the
 * same name and gives back its result, so choosing a handler and falling back when there is none
 * stay with the delegate. No state is kept here.
 */
import { inject, Service } from '@angular/core';

import { CoreQuestionDelegate } from './question-delegate';
import type { CoreQuestionAnswers, CoreQuestionJudgement, CoreQuestionRecord } from './records';

/** What scripts of sites find in `CoreQuestionDelegate` in another form than the app. */
@Service()
export class CoreQuestionDelegateForScripts {
    private readonly types = inject(CoreQuestionDelegate);

    isCompleteResponse(
        question: CoreQuestionRecord,
        answers: CoreQuestionAnswers,
        component: string,
        componentId: number,
    ): CoreQuestionJudgement {
        // The owner has no siteId here, since the signature offers none.
        return this.types.isCompleteResponse(question, answers, { component, componentId });
    }

    isGradableResponse(
        question: CoreQuestionRecord,
        answers: CoreQuestionAnswers,
        component: string,
        componentId: number,
    ): CoreQuestionJudgement {
        return this.types.isGradableResponse(question, answers, { component, componentId });
    }

    isSameResponse(
        question: CoreQuestionRecord,
        previous: CoreQuestionAnswers,
        current: CoreQuestionAnswers,
        component: string,
        componentId: number,
    ): boolean {
        return this.types.isSameResponse(question, previous, current, { component, componentId });
    }

    prepareAnswers(
        question: CoreQuestionRecord,
        answers: CoreQuestionAnswers,
        offline: boolean,
        component: string,
        componentId: number,
        siteId?: string,
    ): Promise<void> {
        // Handlers change `answers` itself, so the caller reads the outcome from the object it
        // passed in once the promise resolves.
        return this.types.prepareAnswers(question, answers, offline, { component, componentId, siteId });
    }

    prepareSyncData(
        question: CoreQuestionRecord,
        answers: CoreQuestionAnswers,
        component: string,
        componentId: number,
        siteId?: string,
    ): Promise<void> {
        // This too works on `answers` in place, so it has to be awaited before they are sent.
        return this.types.prepareSyncData(question, answers, { component, componentId, siteId });
    }

    clearTmpData(question: CoreQuestionRecord, component: string, componentId: number): Promise<void> {
        return this.types.clearTmpData(question, { component, componentId });
    }

    deleteOfflineData(question: CoreQuestionRecord, component: string, componentId: number, siteId?: string): Promise<void> {
        return this.types.deleteOfflineData(question, { component, componentId, siteId });
    }
}
