import type { WritableSignal } from '@angular/core';

/** Loads what a screen shows of the chosen group. What comes late for another choice is dropped. */
export class CoreCourseShownGroup {
    private lastLoad = 0;
    private shownId?: number;

    constructor(private readonly chosenId: WritableSignal<number>) {}

    async load<Answer>(read: (groupId: number) => Promise<Answer>, show: (answer: Answer) => void): Promise<void> {
        const load = ++this.lastLoad;
        const groupId = this.chosenId();
        try {
            const answer = await read(groupId);
            if (load === this.lastLoad) {
                this.shownId = groupId;
                show(answer);
            }
        } catch (error) {
            if (load === this.lastLoad) {
                // What is on screen is still that of the group before.
                this.chosenId.set(this.shownId ?? groupId);
            }
            throw error;
        }
    }
}
