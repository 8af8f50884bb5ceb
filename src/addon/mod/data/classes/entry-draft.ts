import { inject } from '@angular/core';
import { FormGroup } from '@angular/forms';

import { CoreEditorChoicesDraft } from '@core/editor/classes/choices-draft';
import type { CoreEditorDraftIdentity } from '@core/editor/classes/draft-keeper';
import { CoreEditorDrafts } from '@core/editor/providers/drafts';

/** What was changed in a field, and what it held before. */
type Changes = Record<string, { value: unknown; start?: unknown }>;

/** Keeps what is entered in the fields of an entry, but for texts with an editor and files. To be made in a field of the page. */
export class AddonModDataEntryDraft {
    private readonly drafts = inject(CoreEditorDrafts);
    private readonly choices = new CoreEditorChoicesDraft<Changes>({
        read: () => this.read(),
        show: (changes) => this.show(changes),
    });
    private start: Record<string, unknown> = {};

    constructor(
        private readonly form: FormGroup,
        /** The groups that a new entry may belong to. */
        private readonly getGroups: () => number[],
    ) {}

    /** To be called when the form is filled. */
    begin(): void {
        this.start = this.form.getRawValue();
    }

    follow(element: HTMLElement, identity: CoreEditorDraftIdentity): Promise<void> {
        return this.choices.follow(element, identity, {});
    }

    private read(): Changes {
        const changes = Object.entries(this.form.controls).filter(
            ([name, control]) => !isEqual(control.value, this.start[name]) && !this.drafts.keeps(control),
        );
        const group = this.form.controls['group'].value as unknown;

        return {
            ...Object.fromEntries(changes.map(([name, { value }]) => [name, { value, start: this.start[name] }])),
            // Next time the form may begin with another one.
            ...(this.form.dirty && { group: { value: group } }),
        };
    }

    private show(changes: Changes): void {
        for (const [name, { value, start }] of Object.entries(changes)) {
            const control = this.form.controls[name];
            // What the site has got since is newer.
            const isMeant = name === 'group' ? this.getGroups().includes(Number(value)) : isEqual(start, this.start[name]);
            if (control && isMeant && !isEqual(control.value, value)) {
                control.setValue(value);
                control.markAsDirty();
            }
        }
    }
}

const isEqual = (one: unknown, other: unknown): boolean => JSON.stringify(one ?? null) === JSON.stringify(other ?? null);
