import { DestroyRef, inject } from '@angular/core';
import { FormControl } from '@angular/forms';

import { CoreEditorDraftIdentity, CoreEditorDraftKeeper, CoreEditorDraftOwner } from './draft-keeper';

/** What a form says of its choices. */
export interface CoreEditorChoicesDraftOptions<Choices extends object> {
    read(): Choices;
    /** Shows what was chosen before. */
    show(choices: Choices): void;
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

function isEqual(one: unknown, other: unknown): boolean {
    return JSON.stringify(one) === JSON.stringify(other);
}
