/*
 * Lets callers pass separate arguments where the helper takes one preflight object, and hands back
 * what the helper gives. It keeps no state. Quizzes, attempts and `preflightData` go on by
 * reference, so what the helper changes in them shows in the caller's own objects.
 */
import { inject, Service } from '@angular/core';

import { AddonModQuizHelperProvider } from './quiz-helper';
import type {
    AddonModQuizAccessInformation,
    AddonModQuizAttemptData,
    AddonModQuizAttemptWSData,
    AddonModQuizPreflightData,
    AddonModQuizQuizData,
    AddonModQuizQuizWSData,
} from './records';

/** What scripts of sites find in `AddonModQuizHelperProvider` in another form than the app does. */
@Service()
export class AddonModQuizHelperProviderForScripts {
    private readonly helper = inject(AddonModQuizHelperProvider);

    getAndCheckPreflightData(
        quiz: AddonModQuizQuizWSData,
        accessInfo: AddonModQuizAccessInformation,
        preflightData: AddonModQuizPreflightData,
        attempt?: AddonModQuizAttemptWSData,
        offline?: boolean,
        prefetch?: boolean,
        title?: string,
        siteId?: string,
    ): Promise<AddonModQuizAttemptWSData> {
        // The helper may set `attempt` and `page` on this wrapper, which the caller never sees;
        // the attempt comes back through the promise alone. Typed data still lands in the caller's
        // `preflightData`.
        const preflight = { quiz, accessInfo, preflightData, attempt, offline, prefetch, title, siteId };

        return this.helper.getAndCheckPreflightData(preflight);
    }

    getPreflightData(
        quiz: AddonModQuizQuizWSData,
        accessInfo: AddonModQuizAccessInformation,
        attempt?: AddonModQuizAttemptWSData,
        prefetch?: boolean,
        title?: string,
        siteId?: string,
    ): Promise<AddonModQuizPreflightData> {
        // The empty `preflightData` only completes the type: the helper does not read it here, and
        // gives what was typed as a new result.
        return this.helper.getPreflightData({ quiz, accessInfo, preflightData: {}, attempt, prefetch, title, siteId });
    }

    validatePreflightData(
        quiz: AddonModQuizQuizWSData,
        accessInfo: AddonModQuizAccessInformation,
        preflightData: AddonModQuizPreflightData,
        attempt?: AddonModQuizAttemptWSData,
        offline?: boolean,
        prefetch?: boolean,
        siteId?: string,
    ): Promise<AddonModQuizAttemptWSData> {
        // Tries once: a refusal rejects, and the user is not asked again.
        return this.helper.validatePreflightData({ quiz, accessInfo, preflightData, attempt, offline, prefetch, siteId });
    }

    /** @param highlight Whether the attempt stands out if it has the best grade. */
    setAttemptCalculatedData(
        quiz: AddonModQuizQuizData,
        attempt: AddonModQuizAttemptWSData,
        highlight?: boolean,
        bestGrade?: string,
    ): AddonModQuizAttemptData {
        // Without `highlight` no grade text can equal `undefined`, so an attempt with "8.00" stays
        // plain even if `bestGrade` is "8.00".
        return this.helper.setAttemptCalculatedData(quiz, attempt, highlight ? bestGrade : undefined);
    }
}
