/*
 * Gathers a component, its id and a site id, passed one by one, into the single owner object that
 * the behaviour delegate expects, and hands back that delegate's promise unchanged.
 */
import { inject, Service } from '@angular/core';

import { CoreQuestionBehaviourDelegate } from './behaviour-delegate';
import type { CoreQuestionRecord, CoreQuestionState } from './records';

/** What scripts of sites find in `CoreQuestionBehaviourDelegate` in another form than the app. */
@Service()
export class CoreQuestionBehaviourDelegateForScripts {
    private readonly behaviours = inject(CoreQuestionBehaviourDelegate);

    determineNewState(
        behaviour: string,
        component: string,
        attemptId: number,
        question: CoreQuestionRecord,
        componentId: number,
        siteId?: string,
    ): Promise<CoreQuestionState> {
        // Without a siteId the owner still has the key, set to undefined.
        return this.behaviours.determineNewState(behaviour, attemptId, question, { component, componentId, siteId });
    }
}
