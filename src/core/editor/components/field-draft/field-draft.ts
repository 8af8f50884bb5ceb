import { AfterViewInit, Directive, ElementRef, inject, input } from '@angular/core';
import { NgControl } from '@angular/forms';

import { CoreEditorDraftIdentity, CoreEditorDraftKeeper } from '../../classes/draft-keeper';

/** Keeps what is being written in a plain field, as an editor does: the subject comes back with the message. */
@Directive({
    selector: 'input[core-field-draft], textarea[core-field-draft]',
    providers: [CoreEditorDraftKeeper],
    host: { '(input)': 'drafts.textChanged()' },
})
export class CoreEditorFieldDraftDirective implements AfterViewInit {
    readonly identity = input.required<CoreEditorDraftIdentity>({ alias: 'core-field-draft' });

    protected readonly drafts = inject(CoreEditorDraftKeeper);
    private readonly control = inject(NgControl);
    private readonly element = inject<ElementRef<HTMLInputElement | HTMLTextAreaElement>>(ElementRef).nativeElement;

    ngAfterViewInit(): void {
        const control = this.control.control!;
        void this.drafts.start(this.identity(), {
            element: this.element,
            control,
            showDraft: (text) => {
                // Whoever types already means what they type.
                if (control.pristine) {
                    control.setValue(text);
                    control.markAsDirty();
                }
            },
        });
    }
}
