import {
    ChangeDetectionStrategy,
    Component,
    computed,
    ElementRef,
    inject,
    input,
    OnInit,
    output,
    signal,
    viewChild,
} from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { COMPOSITION_BUFFER_MODE, FormControl, ReactiveFormsModule, Validators } from '@angular/forms';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreHeaderComponent } from '@components/header/header';
import { CoreAutoFocusDirective } from '@directives/auto-focus';
import { CoreAutoRowsDirective } from '@directives/auto-rows';
import { CoreUnsavedForm } from '@navigation/unsaved-form';
import { CoreAppProvider } from '@providers/app';
import type { CoreOutboxDraft } from '@providers/sync/outbox';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

import type { CoreEditorDraftIdentity } from '../../classes/draft-keeper';
import { CoreEditorDrafts } from '../../providers/drafts';
import { CoreEditorFieldDraftDirective } from '../field-draft/field-draft';

/** The whole of a modal page in which a comment or a note is written. Further fields stand inside. */
@Component({
    selector: 'core-remark-form',
    template: `
        <core-header closable [heading]="heading() | translate" (closed)="closed.emit()" />
        <ion-content>
            <form #form (submit)="submit($event)">
                <ng-content />
                <div class="core-field">
                    <textarea
                        core-auto-focus
                        core-auto-rows
                        dir="auto"
                        rows="5"
                        [attr.aria-label]="placeholder() | translate"
                        [placeholder]="placeholder() | translate"
                        [formControl]="control"
                        [core-field-draft]="draft()"
                    ></textarea>
                </div>
                <ion-button type="submit" expand="block" [disabled]="processing() || !isComplete()">
                    {{ saveText() | translate }}
                </ion-button>
            </form>
        </ion-content>
    `,
    styles: `
        :host {
            display: contents;
        }

        form {
            display: grid;
            gap: var(--core-space-4);
            max-width: var(--core-text-width);
            margin-inline: auto;
            padding: var(--core-space-4);
        }

        textarea {
            min-height: 9em;
        }

        ion-button[type='submit'] {
            margin: 0;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    // Who writes in Japanese or Korean can send the last word without confirming it first.
    providers: [{ provide: COMPOSITION_BUFFER_MODE, useValue: false }],
    imports: [
        CoreAutoFocusDirective,
        CoreAutoRowsDirective,
        CoreEditorFieldDraftDirective,
        CoreHeaderComponent,
        IonButton,
        IonContent,
        ReactiveFormsModule,
        TranslatePipe,
    ],
})
export class CoreRemarkFormComponent implements OnInit {
    // Keys of texts.
    readonly heading = input.required<string>();
    readonly placeholder = input.required<string>();
    readonly saveText = input.required<string>();
    /** Tells the draft of the text from others. */
    readonly draft = input.required<CoreEditorDraftIdentity>();
    /** What the text begins with. */
    readonly start = input('');
    readonly minLength = input(1);
    /** Sends the text with its draft, or keeps it for later. Gives whether the site has it. */
    readonly send = input.required<(text: string, draft: CoreOutboxDraft) => Promise<boolean>>();
    /** Whether the site has what was written; it is kept for later if not. */
    readonly sent = output<boolean>();
    /** The user wants to leave. */
    readonly closed = output();

    protected readonly control = new FormControl('', { nonNullable: true, validators: Validators.required });
    private readonly text = toSignal(this.control.valueChanges, { initialValue: '' });
    protected readonly processing = signal(false);
    protected readonly isComplete = computed(() => !!this.text().trim() && this.text().length >= this.minLength());

    private readonly app = inject(CoreAppProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly drafts = inject(CoreEditorDrafts);
    readonly form = viewChild<ElementRef<HTMLFormElement>>('form');
    private readonly unsaved = new CoreUnsavedForm({
        element: this.form,
        hasChanged: () => this.hasChanged(),
        isUnkept: () => false,
    });

    ngOnInit(): void {
        this.control.setValue(this.start());
    }

    hasText(): boolean {
        return !!this.text().trim();
    }

    protected async submit(event: Event): Promise<void> {
        event.preventDefault();
        event.stopPropagation();
        if (this.processing() || !this.isComplete()) {
            return;
        }
        this.app.closeKeyboard();
        this.processing.set(true);
        const loading = this.domUtils.showModalLoading('core.sending', true);
        try {
            await this.drafts.allBack(this.form());
            const isSent = await this.drafts.sendForm(this.form(), (draft) => this.send()(this.text(), draft));
            this.unsaved.saved(isSent);
            this.sent.emit(isSent);
        } catch (error) {
            this.unsaved.refused();
            void this.domUtils.showErrorModalDefault(error, 'core.error', true);
            this.processing.set(false);
        } finally {
            loading.dismiss();
        }
    }

    private hasChanged(): boolean {
        return this.hasText() && this.text() !== this.start();
    }
}
