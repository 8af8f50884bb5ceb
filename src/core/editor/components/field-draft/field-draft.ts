import {
    AfterViewInit,
    computed,
    Directive,
    effect,
    ElementRef,
    inject,
    input,
    inputBinding,
    untracked,
    ViewContainerRef,
} from '@angular/core';
import { NgControl } from '@angular/forms';

import { CoreEditorDraftIdentity, CoreEditorDraftKeeper } from '../../classes/draft-keeper';
import { CoreEditorAsideComponent } from '../aside/aside';

/** Keeps what is being written in a plain field, as an editor does: the subject comes back with the message. */
@Directive({
    selector: 'input[core-field-draft], textarea[core-field-draft]',
    providers: [CoreEditorDraftKeeper],
    host: { '(input)': 'drafts.textChanged()' },
})
export class CoreEditorFieldDraftDirective implements AfterViewInit {
    /** `start` is what the site has, if the field begins with something else. Without an identity there is no draft. */
    readonly identity = input.required<(CoreEditorDraftIdentity & { start?: string }) | undefined>({ alias: 'core-field-draft' });

    protected readonly drafts = inject(CoreEditorDraftKeeper);
    private readonly control = inject(NgControl);
    private readonly element = inject<ElementRef<HTMLInputElement | HTMLTextAreaElement>>(ElementRef).nativeElement;

    constructor() {
        const start = computed(() => this.identity()?.start);
        effect(() => {
            const text = start();
            if (text !== undefined) {
                untracked(() => this.drafts.replacesDraft(text));
            }
        });
        const below = inject(ViewContainerRef);
        effect(() => {
            if (!this.drafts.aside()) {
                below.clear();
            } else if (!below.length) {
                below.createComponent(CoreEditorAsideComponent, { bindings: [inputBinding('drafts', () => this.drafts)] });
            }
        });
    }

    ngAfterViewInit(): void {
        const identity = this.identity();
        if (!identity) {
            return;
        }
        const control = this.control.control!;
        void this.drafts.start(identity, {
            element: this.element,
            control,
            start: identity.start,
            separator: this.element instanceof HTMLTextAreaElement ? '\n\n' : ' ',
            hasChanged: () => control.dirty,
            showDraft: (text) => {
                control.setValue(text);
                control.markAsDirty();
            },
        });
    }
}
