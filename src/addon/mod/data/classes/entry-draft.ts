import { computed, inject, signal } from '@angular/core';
import type { AbstractControl, FormGroup } from '@angular/forms';

import { CoreEditorChoicesDraft } from '@core/editor/classes/choices-draft';
import { CoreEditorDrafts } from '@core/editor/providers/drafts';

/** What was changed in a field, and what it held before. */
type Changes = Record<string, { value: unknown; start?: unknown }>;

/** Keeps what is chosen in the fields of an entry. Texts and files have drafts of their own. To be made in a field of the page. */
export class AddonModDataEntryDraft {
    private readonly drafts = inject(CoreEditorDrafts);
    readonly choices = new CoreEditorChoicesDraft<Changes>({
        read: () => this.read(),
        show: (changes) => this.show(changes),
    });
    private start: Record<string, unknown> = {};
    private isNew = false;
    private readonly overtaken = signal<Changes>({});
    /** Whether something was chosen in fields that the site has changed since. */
    readonly hasAside = computed(() => Object.keys(this.overtaken()).length > 0);

    constructor(
        private readonly form: FormGroup,
        /** The groups that a new entry may belong to. */
        private readonly getGroups: () => number[],
        private readonly isBegun: () => boolean,
    ) {}

    /** To be called when the form is filled. */
    begin(isNew: boolean): void {
        this.start = this.form.getRawValue();
        this.isNew = isNew;
    }

    /** What an untouched form gives. */
    getStart(): Changes {
        return { group: { value: this.start['group'] } };
    }

    takeAside(): void {
        this.enter(this.overtaken());
        this.forgetAside();
    }

    forgetAside(): void {
        this.overtaken.set({});
        this.choices.changed();
    }

    private read(): Changes {
        const changes = Object.entries(this.form.controls).filter(
            ([name, control]) => !isEqual(control.value, this.start[name]) && !this.drafts.keeps(control),
        );
        const group = this.form.controls['group'].value as unknown;

        return {
            ...this.overtaken(),
            ...Object.fromEntries(changes.map(([name, { value }]) => [name, { value, start: this.start[name] }])),
            // Next time the form may begin with another one. It is kept as soon as anything is begun.
            group: { value: group },
            ...(this.isBegun() && { isBegun: { value: true } }),
        };
    }

    private show(changes: Changes): void {
        const overtaken: Changes = {};
        const meant: Changes = {};
        for (const [name, change] of Object.entries(changes)) {
            const isGroup = name === 'group';
            if (
                isGroup ? this.getGroups().includes(Number(change.value)) : this.isNew || isEqual(change.start, this.start[name])
            ) {
                meant[name] = change;
            } else if (!isGroup && name in this.start && !isEqual(change.value, this.start[name])) {
                overtaken[name] = change;
            }
        }
        this.overtaken.set(overtaken);
        this.enter(meant);
    }

    private enter(changes: Changes): void {
        for (const [name, { value }] of Object.entries(changes)) {
            const control = this.form.controls[name] as AbstractControl | undefined;
            if (control && !isEqual(control.value, value)) {
                control.setValue(value);
                control.markAsDirty();
            }
        }
    }
}

const isEqual = (one: unknown, other: unknown): boolean => JSON.stringify(one ?? null) === JSON.stringify(other ?? null);
