import { getQuestionSlotFromName, removeQuestionPrefix } from '@core/question/classes/names';
import type { CoreQuestionAnswers } from '@core/question/providers/records';

/** A question on screen. */
interface Shown {
    /** What its fields hold, as a text to compare. */
    text: string;
    /** Since when. */
    time: number;
}

/** A question as it was when it was sent. */
export interface AddonModQuizSentQuestion {
    slot: number;
    text: string;
    /** How often files had been added or removed by then, as far as those had been uploaded. */
    files: number;
}

/**
 * Tells which questions of a page hold something that the site, or the device's store, has not got. What nobody touched here may have
 * been answered on another device since, and is not sent.
 */
export class AddonModQuizPageChanges {
    private readonly shown = new Map<number, Shown>();
    /** What is there of each question. */
    private readonly known = new Map<number, string>();
    /** What was saved of each question since it was handed in. Sites may drop that when something else is handed in. */
    private readonly saved = new Map<number, string>();
    private readonly files = new Map<number, { changes: number; uploaded: number; known: number }>();

    /** @param getTime Tells the time by which changes are compared with those of other devices. */
    constructor(private readonly getTime: () => number) {}

    /**
     * Looks at what is on screen now.
     *
     * @param isReady Whether all of a question is there. What it holds then, untouched, is what the site has.
     */
    look(answers: CoreQuestionAnswers, isReady: (slot: number) => boolean): void {
        for (const [slot, names] of Map.groupBy(Object.keys(answers), getQuestionSlotFromName)) {
            if (isNaN(slot)) {
                continue;
            }
            const own = names.filter((name) => !name.endsWith(':sequencecheck')).map((name) => [name, answers[name]]);
            const text = JSON.stringify(own);
            if (this.shown.get(slot)?.text !== text) {
                this.shown.set(slot, { text, time: this.getTime() });
            }
            if (!this.known.has(slot) && isReady(slot)) {
                // That a text was seen is an answer too, which nobody gives by hand.
                this.known.set(slot, names.some((name) => removeQuestionPrefix(name) === '-seen') ? '' : text);
            }
        }
    }

    /** Notes that the user changed a question, maybe before anybody looked at it. */
    touch(slot: number): void {
        if (!this.known.has(slot)) {
            this.known.set(slot, '');
        }
    }

    /** Notes that files were added to a question, or removed. */
    noteFiles(slot: number): void {
        const files = this.files.get(slot) ?? { changes: 0, uploaded: 0, known: 0 };
        this.files.set(slot, { ...files, changes: files.changes + 1 });
    }

    /** Gives what to hand to `noteUploaded` when the files that a question has now are with the site. */
    countFiles(slot: number): number {
        return this.files.get(slot)?.changes ?? 0;
    }

    noteUploaded(slot: number, uploaded: number): void {
        const files = this.files.get(slot);
        if (files) {
            this.files.set(slot, { ...files, uploaded: Math.max(uploaded, files.uploaded) });
        }
    }

    /** Whether files were added or removed here, ever since the page is there. */
    hasOwnFiles(slot: number): boolean {
        return this.files.has(slot);
    }

    /** Whether files are all that is new, so that what the fields hold may be older than what the site has. */
    hasOnlyNewFiles(slot: number): boolean {
        return this.hasNewFiles(slot) && !this.saved.has(slot) && this.known.get(slot) === this.shown.get(slot)?.text;
    }

    isUploaded(slot?: number): boolean {
        const files = slot === undefined ? [...this.files.values()] : [this.files.get(slot)];

        return files.every((entry) => !entry || entry.uploaded === entry.changes);
    }

    /** The questions that hold something new which is not even saved. */
    getUnsaved(): number[] {
        return this.getChanged().filter((slot) => this.hasNewFiles(slot) || this.saved.get(slot) !== this.shown.get(slot)?.text);
    }

    /** The questions that hold something new. */
    getChanged(): number[] {
        return [...this.shown.keys()].filter((slot) => {
            return (
                this.hasNewFiles(slot) ||
                this.saved.has(slot) ||
                (this.known.has(slot) && this.known.get(slot) !== this.shown.get(slot)!.text)
            );
        });
    }

    /** What the site had of a question as far as this page knows, by the names of its fields. */
    getKnown(slot: number): CoreQuestionAnswers | undefined {
        const text = this.known.get(slot);

        return text ? Object.fromEntries(JSON.parse(text)) : undefined;
    }

    hasNewFiles(slot: number): boolean {
        const files = this.files.get(slot);

        return !!files && files.changes !== files.known;
    }

    /** Since when a question holds what it does. */
    getTimeOf(slot: number): number {
        return this.shown.get(slot)?.time ?? 0;
    }

    /** The questions as they are now, for `noteKnown`. */
    take(slots: readonly number[]): AddonModQuizSentQuestion[] {
        return slots.map((slot) => ({
            slot,
            text: this.shown.get(slot)?.text ?? '',
            files: this.files.get(slot)?.uploaded ?? 0,
        }));
    }

    /** Notes that questions were saved as they were when they were taken. They are still to be handed in. */
    noteSaved(sent: readonly AddonModQuizSentQuestion[]): void {
        sent.forEach(({ slot, text }) => this.saved.set(slot, text));
    }

    /** Notes that questions arrived as they were when they were taken. */
    noteKnown(sent: readonly AddonModQuizSentQuestion[]): void {
        for (const { slot, text, files: known } of sent) {
            this.known.set(slot, text);
            this.saved.delete(slot);
            const files = this.files.get(slot);
            if (files) {
                this.files.set(slot, { ...files, known });
            }
        }
    }

    /** Another page is on screen. */
    forget(): void {
        this.shown.clear();
        this.known.clear();
        this.saved.clear();
        this.files.clear();
    }
}
