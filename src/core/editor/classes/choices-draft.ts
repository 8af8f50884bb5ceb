import { afterRenderEffect, DestroyRef, inject, untracked } from '@angular/core';
import { FormControl } from '@angular/forms';

import type { CoreFormRef } from '@providers/utils/dom-types';

import { CoreEditorDraftIdentity, CoreEditorDraftKeeper, CoreEditorDraftOwner } from './draft-keeper';

/** What a form says of its choices. */
export interface CoreEditorChoicesDraftOptions<Choices extends object> {
    read(): Choices;
    /** Shows what was chosen before. */
    show(choices: Choices): void;
}

/** What was chosen, and what stood there before. */
export type CoreEditorChanges = Record<string, { value: unknown; start?: unknown }>;

/** What is to be kept of a form whose content others may change too: the rest may have been changed when it comes back. */
export function findChoices(now: Record<string, unknown>, start: Record<string, unknown>): CoreEditorChanges {
    const changed = Object.entries(now).filter(([name, value]) => !isSameChoice(value, start[name]));

    return Object.fromEntries(changed.map(([name, value]) => [name, { value, start: start[name] }]));
}

/**
 * What of it still holds. Nobody would notice that a choice took the place of a newer one.
 *
 * @param start What the form begins with this time.
 * @param sets Names of choices that mean something only together.
 */
export function findValidChoices(
    changes: CoreEditorChanges,
    start: Record<string, unknown>,
    sets: readonly (readonly string[])[] = [],
): Record<string, unknown> {
    const isOvertaken = (name: string) => name in changes && !isSameChoice(changes[name].start, start[name]);
    const isValid = (name: string) => !(sets.find((set) => set.includes(name)) ?? [name]).some(isOvertaken);

    return Object.fromEntries(
        Object.entries(changes)
            .filter(([name]) => isValid(name))
            .map(([name, { value }]) => [name, value]),
    );
}

/**
 * Keeps what is chosen and filled in beside the texts of a form, as an editor keeps its text: for whom it is comes back together with
 * what was written. To be made in a field of the form's component.
 */
export class CoreEditorChoicesDraft<Choices extends object> {
    private readonly keeper = new CoreEditorDraftKeeper();
    /** Nothing while all is as it was in the beginning, so that it can begin otherwise next time. */
    private readonly control = new FormControl<string | null>(null);
    private readonly destroyRef = inject(DestroyRef);
    private owner?: CoreEditorDraftOwner;
    private start: Record<string, unknown> = {};

    constructor(private readonly options: CoreEditorChoicesDraftOptions<Choices>) {
        this.destroyRef.onDestroy(() => this.keeper.ngOnDestroy());
    }

    /**
     * Follows a form whenever it is drawn. To be called while its component is made.
     *
     * @param getStart What an untouched form gives, if that is anything.
     */
    followDrawn(
        getForm: () => CoreFormRef | false,
        getIdentity: () => CoreEditorDraftIdentity,
        getStart = (): object => ({}),
    ): void {
        afterRenderEffect(() => {
            const form = getForm();
            if (form) {
                untracked(() => void this.follow(form.nativeElement, getIdentity(), getStart()));
            }
        });
    }

    /**
     * Follows a form, once that is filled. Completes when what was chosen before is back: nothing may be sent earlier.
     *
     * @param start What is chosen in an untouched form, if this one is not.
     */
    async follow(element: HTMLElement, identity: CoreEditorDraftIdentity, start: object = this.options.read()): Promise<void> {
        if (this.destroyRef.destroyed) {
            return;
        }
        element.addEventListener('input', this.changed);
        element.addEventListener('change', this.changed);
        if (this.owner) {
            // The same form was drawn anew.
            this.owner.element = element;

            return;
        }
        this.start = this.copy(start);
        const begun = this.copy(this.options.read());
        this.owner = {
            element,
            control: this.control,
            showDraft: (text) => {
                const now = this.copy(this.options.read());
                // Whoever was quick means what they chose since.
                const newer = Object.entries(now).filter(([name, value]) => !isEqual(value, begun[name]));
                this.options.show({ ...JSON.parse(text), ...Object.fromEntries(newer) });
            },
        };
        await this.keeper.start(identity, this.owner);
        this.changed();
    }

    /** Completes when what is stored is as the form has it, or left it. */
    settled(): Promise<void> {
        return this.keeper.settled();
    }

    /** To be called when something changes of which the form's element does not tell. */
    readonly changed = (): void => {
        const now = this.options.read();
        if (this.control.value || !isEqual(now, this.start)) {
            const text = JSON.stringify(now);
            if (text !== this.control.value) {
                this.control.setValue(text);
                this.keeper.textChanged();
                // A text must not come back without them.
                void this.keeper.save();
            }
        }
    };

    private copy(choices: object): Record<string, unknown> {
        return JSON.parse(JSON.stringify(choices));
    }
}

/** A site may write down a number as a text, and nothing in several ways. */
function isSameChoice(one: unknown, other: unknown): boolean {
    const write = (value: unknown) => (typeof value === 'object' && value ? JSON.stringify(value) : String(value ?? ''));

    return write(one) === write(other);
}

function isEqual(one: unknown, other: unknown): boolean {
    return JSON.stringify(one) === JSON.stringify(other);
}
