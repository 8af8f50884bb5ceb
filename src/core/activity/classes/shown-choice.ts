import { signal, WritableSignal } from '@angular/core';

import type { CoreContentScreen } from '@navigation/screen';

/** Loads what a screen shows of what people choose there, such as a group. What comes late for another choice is dropped. */
export class CoreCourseShownChoice<Choice> {
    /** The choice that the screen shows, which may be still behind the latest. */
    readonly shown = signal<Choice | undefined>(undefined);
    private lastLoad = 0;

    constructor(
        private readonly screen: Pick<CoreContentScreen, 'reader'>,
        private readonly chosen: WritableSignal<Choice>,
    ) {}

    async load<Answer>(read: (choice: Choice) => Promise<Answer>, show: (answer: Answer) => void): Promise<void> {
        const load = ++this.lastLoad;
        const choice = this.chosen();
        try {
            const answer = await this.screen.reader.read(() => read(choice));
            if (load === this.lastLoad) {
                this.shown.set(choice);
                show(answer);
            }
        } catch (error) {
            if (load === this.lastLoad) {
                // What is on screen is still that of the choice before.
                this.chosen.set(this.shown() ?? choice);
            }
            throw error;
        }
    }
}
