import { Service } from '@angular/core';

import { whenIdle } from '@singletons/idle';

/** More than a screen shows, and few enough not to be felt. */
const AT_ONCE = 6;

/** Lets the questions of a long page begin in their order: the first ones at once, the others while people read those. */
@Service()
export class CoreQuestionTurns {
    private readonly waiting: (() => void)[] = [];
    private begun = 0;

    /** Completes when the next question may begin. Gives nothing if that is now. */
    next(): Promise<void> | undefined {
        if (++this.begun === 1) {
            void this.callOthers();
        }

        return this.begun > AT_ONCE ? new Promise((begin) => this.waiting.push(begin)) : undefined;
    }

    private async callOthers(): Promise<void> {
        do {
            // On a slow phone the first ones take their time: what begins meanwhile would only hold them up.
            await whenIdle(1000);
            this.waiting.splice(0, AT_ONCE).forEach((begin) => begin());
        } while (this.waiting.length);
        this.begun = 0;
    }
}
