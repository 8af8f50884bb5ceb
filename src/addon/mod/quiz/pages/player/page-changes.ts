import { getQuestionSlotFromName, removeQuestionPrefix } from '@core/question/classes/names';
import type { CoreQuestionAnswers } from '@core/question/providers/records';

const MOST_LOST = 5;

/** A question as it was at some moment. */
export interface AddonModQuizVersion {
    slot: number;
    /** What its fields held, as a text to compare. */
    text: string;
    /** How often files had been added or removed by then, as far as those had been uploaded. */
    files: number;
    /** What the site was sent of it, by the names that fields have within the question. */
    answers: CoreQuestionAnswers;
}

/** All that is known of a question on screen. */
interface Entry {
    /** What its fields hold, and since when. */
    text: string;
    time: number;
    /** How often files were added or removed here, and how many of these changes are uploaded. */
    files: number;
    uploaded: number;
    /** Whether a script may hold an answer that no field shows. */
    isHidden: boolean;
    /** Whether what the fields held in the beginning is an answer that nobody has given yet. */
    isFilledIn?: boolean;

    /** What the site, or the device's store, surely has. */
    handedIn?: AddonModQuizVersion;
    /** What it has besides, since that was only saved. Sites may drop it when something else is handed in. */
    saved?: AddonModQuizVersion;
    /** What left last, as long as nobody knows whether it arrived. */
    sent?: AddonModQuizVersion;
    /** What left before it, as far as nobody knows of that either. The last ones are enough. */
    lost: AddonModQuizVersion[];
    /** Whether that, or something that left before it, may have taken the place of what was there. */
    isUnsure?: boolean;

    /** What another device did to the half that is not changed here: to its text, as long as the fields hold this, or to its files. */
    otherHalf?: { beside: string; text?: CoreQuestionAnswers; files?: CoreQuestionAnswers };
}

/**
 * Tells what the site, or the device's store, surely has of each question of a page. All else goes along when something is sent, but not
 * what nobody touched here: that may have been answered on another device since.
 */
export class AddonModQuizPageChanges {
    private readonly entries = new Map<number, Entry>();

    /** @param getTime Tells the time by which changes are compared with those of other devices. */
    constructor(private readonly getTime: () => number) {}

    /**
     * Looks at what is on screen now.
     *
     * @param isReady Whether all of a question is there. What it holds then, untouched, is what the site has.
     * @param isFilledIn Whether a question came with an answer that counts only once it is handed in.
     */
    look(answers: CoreQuestionAnswers, isReady: (slot: number) => boolean, isFilledIn: (slot: number) => boolean): void {
        for (const [slot, names] of Map.groupBy(Object.keys(answers), getQuestionSlotFromName)) {
            if (isNaN(slot)) {
                continue;
            }
            const own = names.filter((name) => !name.endsWith(':sequencecheck')).map((name) => [name, answers[name]] as const);
            const text = JSON.stringify(own);
            const known = this.entries.get(slot);
            if (known?.text === text || (!known && !isReady(slot))) {
                continue;
            }
            const entry = known ?? this.open(slot);
            Object.assign(entry, { text, time: this.getTime() });
            if (!known) {
                const shown = Object.fromEntries(own.map(([name, value]) => [removeQuestionPrefix(name), value]));
                const version = { slot, text, files: 0, answers: shown };
                // That a text was seen is an answer too, which nobody gives by hand.
                Object.assign(entry, '-seen' in shown ? { saved: version } : { handedIn: version });
                entry.isFilledIn = isFilledIn(slot);
            }
        }
    }

    /** Notes that the user changed a question, maybe before anybody looked at it. */
    touch(slot: number): void {
        if (!isNaN(slot) && !this.entries.has(slot)) {
            this.open(slot);
        }
    }

    /** Notes that what a question is about to show is newer than what the site has of it. */
    takeUp(slot: number, answers: CoreQuestionAnswers): void {
        const entry = this.open(slot);
        entry.handedIn = { slot, text: '', files: 0, answers };
    }

    /** Notes that the user did something to a question whose fields may not show it. */
    touchHidden(slot: number): void {
        const entry = this.entries.get(slot) ?? this.open(slot);
        entry.isHidden = true;
    }

    /** Notes that files were added to a question, or removed. */
    noteFiles(slot: number): void {
        const entry = this.entries.get(slot) ?? this.open(slot);
        entry.files++;
    }

    /** Gives what to hand to `noteUploaded` when the files that a question has now are with the site. */
    countFiles(slot: number): number {
        return this.entries.get(slot)?.files ?? 0;
    }

    noteUploaded(slot: number, uploaded: number): void {
        const entry = this.entries.get(slot);
        if (entry) {
            entry.uploaded = Math.max(uploaded, entry.uploaded);
        }
    }

    isUploaded(slot?: number): boolean {
        const entries = slot === undefined ? [...this.entries.values()] : [this.entries.get(slot)];

        return entries.every((entry) => !entry || entry.uploaded === entry.files);
    }

    /** The questions of which something would be lost now. */
    getUnsaved(): number[] {
        return this.find((entry) => !isTextThere(entry) || hasNewFiles(entry));
    }

    /** The questions of which something is still to be handed in. */
    getChanged(): number[] {
        return this.find((entry) => !isTextThere(entry) || hasNewFiles(entry) || !!entry.saved || !!entry.isFilledIn);
    }

    hasNewFiles(slot: number): boolean {
        const entry = this.entries.get(slot);

        return !!entry && hasNewFiles(entry);
    }

    /** Whether files are all that is new, so that what the fields hold may be older than what the site has. */
    hasOnlyNewFiles(slot: number): boolean {
        const entry = this.entries.get(slot);

        return !!entry && hasNewFiles(entry) && !entry.saved && isTextThere(entry);
    }

    /** Whether there is no sign of a change but a touch, after which a script may hold another answer. */
    isOnlyTouched(slot: number): boolean {
        const entry = this.entries.get(slot);

        return !!entry?.isHidden && !entry.saved && !hasNewFiles(entry) && isTextThere({ ...entry, isHidden: false });
    }

    /** Notes that the touch changed nothing. */
    forgetTouch(slot: number): void {
        this.entries.get(slot)!.isHidden = false;
    }

    /** Notes that a question was answered elsewhere. What it came with is no answer any more. */
    forgetFilledIn(slot: number): void {
        const entry = this.entries.get(slot);
        if (entry) {
            entry.isFilledIn = false;
        }
    }

    /** Since when a question holds what it does. */
    getTimeOf(slot: number): number {
        return this.entries.get(slot)?.time ?? 0;
    }

    /** All that the site may have of a question from this page. */
    getVersions(slot: number): AddonModQuizVersion[] {
        const { handedIn, lost = [], saved, sent } = this.entries.get(slot) ?? {};

        return [handedIn, saved, ...lost, sent].filter((version) => version !== undefined);
    }

    /** The questions as they are now, for `noteLeaving`. */
    take(slots: readonly number[]): Pick<AddonModQuizVersion, 'slot' | 'text'>[] {
        return slots.map((slot) => ({ slot, text: this.entries.get(slot)?.text ?? '' }));
    }

    /** Notes that questions leave now, as they were when they were taken. What the site has of them is not sure any more. */
    noteLeaving(
        taken: readonly Pick<AddonModQuizVersion, 'slot' | 'text'>[],
        getAnswers: (slot: number) => CoreQuestionAnswers,
    ): AddonModQuizVersion[] {
        return taken.map(({ slot, text }) => {
            const entry = this.entries.get(slot) ?? this.open(slot);
            entry.isUnsure ||= entry.isHidden || (entry.saved ?? entry.handedIn)?.text !== text;
            if (entry.sent && entry.sent.text !== text) {
                entry.lost = [...entry.lost, entry.sent].slice(-MOST_LOST);
            }
            entry.sent = { slot, text, files: entry.uploaded, answers: getAnswers(slot) };
            entry.isHidden = false;

            return entry.sent;
        });
    }

    /** @param isOnlySaved Whether they are still to be handed in. */
    noteArrived(sent: readonly AddonModQuizVersion[], isOnlySaved = false): void {
        for (const version of sent) {
            const entry = this.entries.get(version.slot);
            // Of two that overtook each other nobody knows which one came last.
            if (entry?.sent === version) {
                Object.assign(entry, {
                    sent: undefined,
                    lost: [],
                    isUnsure: false,
                    saved: undefined,
                    isFilledIn: entry.isFilledIn && isOnlySaved,
                    [isOnlySaved ? 'saved' : 'handedIn']: version,
                });
            }
        }
    }

    /** Notes the text of a question with files, or those files, as the site has them now. */
    noteOtherHalf(slot: number, text: CoreQuestionAnswers, files: CoreQuestionAnswers): void {
        const entry = this.entries.get(slot);
        if (entry) {
            entry.otherHalf = {
                beside: entry.text,
                text: this.hasOnlyNewFiles(slot) ? text : undefined,
                // Once files were added here, they are in an area of this page.
                files: entry.files ? entry.otherHalf?.files : files,
            };
        }
    }

    /** Enters what another device did to the half of a question that is not changed here. */
    takeOver(slot: number, answers: CoreQuestionAnswers): void {
        const { otherHalf, text } = this.entries.get(slot) ?? {};
        Object.assign(answers, otherHalf?.files, otherHalf?.beside === text && otherHalf?.text);
    }

    /** Another page is on screen. */
    forget(): void {
        this.entries.clear();
    }

    private open(slot: number): Entry {
        const entry = { text: '', time: this.getTime(), files: 0, uploaded: 0, isHidden: false, lost: [] };
        this.entries.set(slot, entry);

        return entry;
    }

    private find(isWanted: (entry: Entry) => boolean): number[] {
        return [...this.entries].filter(([, entry]) => isWanted(entry)).map(([slot]) => slot);
    }
}

const isTextThere = ({ handedIn, isHidden, isUnsure, saved, text }: Entry): boolean =>
    !isHidden && !isUnsure && (saved ?? handedIn)?.text === text;

const hasNewFiles = ({ files, handedIn }: Entry): boolean => files !== (handedIn?.files ?? 0);
