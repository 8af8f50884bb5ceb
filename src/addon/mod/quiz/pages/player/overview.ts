import { inject, Signal } from '@angular/core';

import type { CoreSitesReadingStrategy } from '@providers/sites';

import { AddonModQuizProvider } from '../../providers/quiz';
import type { AddonModQuizPlay, AddonModQuizQuestionWSData } from '../../providers/records';
import { AddonModQuizAttemptOpener } from './attempt-opener';
import type { AddonModQuizAutoSave } from './auto-save';

/** How all questions of an attempt stand. To be made in a field. */
export class AddonModQuizOverview {
    private readonly opener = inject(AddonModQuizAttemptOpener);
    private readonly quizzes = inject(AddonModQuizProvider);

    private known?: AddonModQuizQuestionWSData[];
    private isOld = false;

    constructor(
        private readonly play: Signal<AddonModQuizPlay | undefined>,
        private readonly autoSave: AddonModQuizAutoSave,
    ) {}

    /** Notes that answers have been sent. */
    makeOld(): void {
        this.isOld = true;
    }

    /** @param readingStrategy In place of the usual one of the attempt. */
    async read(readingStrategy?: CoreSitesReadingStrategy): Promise<AddonModQuizQuestionWSData[]> {
        const play = this.play()!;
        const usual = this.opener.getOptions(play);
        const options = { ...usual, readingStrategy: readingStrategy ?? usual.readingStrategy, loadLocal: play.offline };
        // What is sent from now on makes the answer old before it is here.
        this.isOld = false;
        try {
            this.known = await this.quizzes.getAttemptSummary(play.attempt.id, play.preflightData, options);
        } catch (error) {
            this.isOld = true;
            throw error;
        }

        return this.known;
    }

    /** With what has just been answered. What was known before serves when the site cannot be reached. */
    async readNow(): Promise<AddonModQuizQuestionWSData[]> {
        if (this.autoSave.hasChanges()) {
            await this.autoSave.saveNow();
            this.makeOld();
        }
        if (this.known && !this.isOld) {
            return this.known;
        }

        return this.read().catch((error) => {
            if (this.known) {
                return this.known;
            }
            throw error;
        });
    }
}
