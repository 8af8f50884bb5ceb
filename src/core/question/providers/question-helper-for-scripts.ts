/*
 * Offers the question helper's work on files, temporary data and feedback icons to callers that
 * pass the owner or context as separate arguments, which are packed into one object here. The
 * methods that restyle right and wrong answers bypass the helper and call the functions of
 * `classes/correctness` directly, since an element is all they need.
 */
import { inject, Service } from '@angular/core';

import * as correctness from '../classes/correctness';
import { CoreQuestionHelperProvider } from './question-helper';
import type { CoreQuestionRecord } from './records';

/** What scripts of sites find in `CoreQuestionHelperProvider` in another form than the app. */
@Service()
export class CoreQuestionHelperProviderForScripts {
    private readonly helper = inject(CoreQuestionHelperProvider);

    /**
     * Looks in the folder worked out from the question and owner, so the ids must be those that
     * the files were stored under.
     */
    getStoredQuestionFiles(question: CoreQuestionRecord, component: string, componentId: number, siteId?: string) {
        return this.helper.getStoredQuestionFiles(question, { component, componentId, siteId });
    }

    deleteStoredQuestionFiles(
        question: CoreQuestionRecord,
        component: string,
        componentId: number,
        siteId?: string,
    ): Promise<void> {
        return this.helper.deleteStoredQuestionFiles(question, { component, componentId, siteId });
    }

    clearTmpData(questions: CoreQuestionRecord[], component: string, componentId: number): Promise<void> {
        return this.helper.clearTmpData(questions, { component, componentId });
    }

    treatCorrectnessIconsClicks(
        element: HTMLElement,
        component?: string,
        componentId?: number,
        contextLevel?: string,
        contextInstanceId?: number,
        courseId?: number,
    ): void {
        // Arguments left out become undefined fields, which the context type allows.
        const context = { component, componentId, contextLevel, contextInstanceId, courseId };
        this.helper.treatCorrectnessIconsClicks(element, context);
    }

    // Right and wrong.

    treatCorrectnessIcons(element: HTMLElement): void {
        correctness.treatCorrectnessIcons(element);
    }

    replaceCorrectnessClasses(element: HTMLElement): void {
        correctness.replaceCorrectnessClasses(element);
    }

    replaceFeedbackClasses(element: HTMLElement): void {
        correctness.replaceFeedbackClasses(element);
    }
}
