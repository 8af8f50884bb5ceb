import {
    afterRenderEffect,
    AfterViewInit,
    ChangeDetectionStrategy,
    Component,
    computed,
    ElementRef,
    inject,
    input,
    OnDestroy,
    output,
    signal,
    untracked,
    viewChild,
} from '@angular/core';
import { FormControl } from '@angular/forms';
import { TranslatePipe } from '@ngx-translate/core';
import { Subscription } from 'rxjs';

import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { hasColours } from '@directives/author-colours';
import { isBlank } from '@singletons/html/selected';
import { writeNodes } from '@singletons/html/signs';
import { getTextDirection } from '@singletons/text-direction';

import { CoreEditorDraftKeeper } from '../../classes/draft-keeper';
import { CoreEditorAuthorStyles } from '../../classes/author-styles';
import { CoreEditorCaret } from '../../classes/caret';
import { CoreEditorClipboard } from '../../classes/clipboard';
import { asAuthored, readEditable, toEditable } from '../../classes/editable-text';
import { CoreEditorHeightFitter } from '../../classes/height-fitter';
import { CoreEditorPictures } from '../../classes/pictures';
import { beginLinesAsOthers } from '../../classes/return-key';
import { CoreEditorAsideComponent } from '../aside/aside';
import { CoreEditorToolbarComponent } from './toolbar';

export const FIELDS = 'input, textarea, select, [contenteditable=true]';

/** Edits the HTML text of a form control, as people see it or as its source. */
@Component({
    selector: 'core-rich-text-editor',
    templateUrl: './rich-text-editor.html',
    styleUrl: './rich-text-editor.scss',
    host: { '[attr.id]': 'fieldId() ?? null', '(focusin)': 'hasFocus.set(true)', '(focusout)': 'hasFocus.set(false)' },
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreEditorAsideComponent, CoreEditorToolbarComponent, TranslatePipe],
    providers: [CoreEditorDraftKeeper, CoreEditorHeightFitter, CoreEditorPictures],
})
export class CoreEditorRichTextEditorComponent implements AfterViewInit, OnDestroy {
    /** Holds the text. It is empty (null) when the user has emptied the text, and untouched while they only read it. */
    readonly control = input.required<FormControl<string | null>>();
    readonly placeholder = input('');
    /** The name under which the data of the form around holds the text. */
    readonly name = input('core-rich-text-editor');
    /** Whose files the pictures of the text are. */
    readonly component = input<string>();
    readonly componentId = input<number>();
    /** Whether drafts are kept. They need all that tells this field apart from others. Default true. */
    readonly autoSave = input<unknown>();
    readonly contextLevel = input<string>();
    readonly contextInstanceId = input<number>();
    readonly elementId = input<string>();
    readonly draftExtraParams = input<Record<string, unknown>>();
    /** The control's value after each change by the user. */
    readonly contentChanged = output<string | null>();

    protected readonly rteEnabled = signal(true);
    protected readonly fieldId = computed(() => (this.elementId() ? `id_${this.elementId()}` : undefined));
    protected readonly isEmpty = signal(true);
    protected readonly direction = signal<ReturnType<typeof getTextDirection>>('auto');
    /** In the dark such a text is written on white: whatever would change it could end up in it. */
    protected readonly hasColours = signal(false);
    protected readonly isDisabled = signal(false);
    protected readonly hasFocus = signal(false);
    protected readonly canWrite = computed(() => !this.isDisabled() && !this.drafts.isRestoring());
    protected readonly label = signal<string | undefined>(undefined);
    protected readonly canScanQR = inject(CoreUtilsProvider).canScanQR();
    protected readonly drafts = inject(CoreEditorDraftKeeper);

    private readonly editor = viewChild.required<ElementRef<HTMLElement>>('editor');
    private readonly textarea = viewChild.required<ElementRef<HTMLTextAreaElement>>('textarea');
    /** What the data of the form around holds. To write into the other field, hidden or not, would cut the browser's undo into letters. */
    private readonly formValue = viewChild.required<ElementRef<HTMLInputElement>>('formValue');
    private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly heightFitter = inject(CoreEditorHeightFitter);
    private readonly pictures = inject(CoreEditorPictures);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly site = inject(CoreSitesProvider).getCurrentSite();
    private readonly styles = computed(() => new CoreEditorAuthorStyles(this.editor().nativeElement));
    /** Whether somebody wants to write who cannot yet. */
    private readonly isFocusWanted = signal(false);
    private valueChanges?: Subscription;
    /** What the editor and the control hold in common. */
    private lastValue?: string | null;

    constructor() {
        afterRenderEffect(() => {
            if (this.isFocusWanted() && this.canWrite()) {
                this.isFocusWanted.set(false);
                // The user may have gone on to another field.
                if (!document.activeElement?.matches(FIELDS)) {
                    untracked(() => this.focus());
                }
            }
        });
    }

    ngAfterViewInit(): void {
        const control = this.control();
        this.setContent(control.value);
        this.valueChanges = control.valueChanges.subscribe((value) => {
            // Whoever checks a control again says "changed" as well.
            if (value === this.lastValue) {
                return;
            }
            if (this.drafts.replacesDraft(value, this.lastValue)) {
                this.setContent(value);
            } else {
                control.setValue(this.lastValue ?? null, { emitEvent: false });
            }
        });
        this.valueChanges.add(control.statusChanges.subscribe(() => this.isDisabled.set(control.disabled)));
        this.isDisabled.set(control.disabled);
        this.useLabel();
        this.startDrafts();
        const area = this.editor().nativeElement;
        // Firefox takes this order only while a text is being written.
        area.addEventListener('focus', () => document.execCommand('defaultParagraphSeparator', false, 'p'));
        beginLinesAsOthers(area);
        // A tap on a text that cannot be written yet would be lost.
        area.addEventListener('click', () => this.drafts.isRestoring() && this.focus());
        this.heightFitter.start(this.element, area);
        new CoreEditorClipboard(area, {
            prepare: (html) => this.prepare(html),
            refuseFiles: () => this.dom.showToast('core.editor.nopictures', true),
        });
        void this.dom.isRichTextEditorEnabled().then((isEnabled) => this.rteEnabled.set(isEnabled));
    }

    ngOnDestroy(): void {
        this.valueChanges?.unsubscribe();
    }

    /** Shows another text. The control keeps its value. */
    setContent(value: string | null | undefined): void {
        this.lastValue = value;
        this.editor().nativeElement.replaceChildren(this.pictures.prepare(toEditable(value)));
        this.styles().learn();
        this.hasColours.set(hasColours(this.editor().nativeElement));
        this.showPictures();
        this.textarea().nativeElement.value = this.formValue().nativeElement.value = asAuthored(value ?? '');
        this.isEmpty.set(isBlank(this.editor().nativeElement));
        this.direction.set(getTextDirection(this.editor().nativeElement));
    }

    /** Empties the control too. */
    clearText(): void {
        this.setContent(null);
        this.changeControl(null);
    }

    protected richTextChanged(): void {
        this.styles().keep();
        this.hasColours.set(hasColours(this.editor().nativeElement));
        this.direction.update((direction) => getTextDirection(this.editor().nativeElement, direction === 'rtl'));
        const html = readEditable(this.editor().nativeElement);
        // Undoing brings pictures back as they once were.
        this.showPictures();
        this.userChanged(html);
    }

    protected sourceChanged(): void {
        this.userChanged(this.textarea().nativeElement.value);
    }

    /** Puts the text of a code where the user writes. */
    protected async scanQR(): Promise<void> {
        const caret = new CoreEditorCaret(this.editor().nativeElement);
        caret.follow();
        const text = await this.utils.scanQR();
        if (this.rteEnabled()) {
            caret.restore();
        } else {
            this.focus();
        }
        if (text) {
            document.execCommand('insertText', false, text);
        }
    }

    /** Changes between the text and its source. */
    protected toggleEditor(): void {
        this.setContent(this.control().value);
        this.rteEnabled.update((isEnabled) => !isEnabled);
        // At once, so that the keyboard stays open.
        const [shown, hidden] = this.rteEnabled() ? [this.editor(), this.textarea()] : [this.textarea(), this.editor()];
        hidden.nativeElement.hidden = true;
        shown.nativeElement.hidden = false;
        shown.nativeElement.focus();
    }

    /** Lets the user write, as soon as the draft has been looked up. */
    focus(): void {
        if (this.drafts.isRestoring()) {
            this.isFocusWanted.set(true);
        } else {
            (this.rteEnabled() ? this.editor() : this.textarea()).nativeElement.focus({ preventScroll: true });
        }
    }

    /** Makes what is pasted ready for the text. */
    private prepare(html: string): string {
        const box = document.implementation.createHTMLDocument('').createElement('div');
        box.append(this.pictures.prepare(toEditable(html)));
        this.styles().mark(box);

        return writeNodes(box);
    }

    private userChanged(text: string): void {
        this.changeControl(text.trim() ? text : null);
        this.drafts.textChanged();
    }

    private changeControl(value: string | null): void {
        const control = this.control();
        this.lastValue = value;
        this.isEmpty.set(!value);
        this.formValue().nativeElement.value = value ?? '';
        control.setValue(value, { emitEvent: false });
        control.markAsDirty();
        this.contentChanged.emit(value);
    }

    /** The label of the field names the text too, as it would name an input. */
    private useLabel(): void {
        const label = this.element
            .closest('.core-field, ion-item')
            ?.querySelector<HTMLElement>('label, ion-label, .core-field-label');
        if (label) {
            this.label.set(label.textContent?.replace(/\s+/g, ' ').trim());
            label.addEventListener('click', () => this.focus());
        }
    }

    private startDrafts(): void {
        const [contextLevel, contextInstanceId, elementId] = [this.contextLevel(), this.contextInstanceId(), this.fieldId()];
        const isWanted = this.autoSave() === undefined || this.utils.isTrueOrOne(this.autoSave());
        if (!this.site || !isWanted || !contextLevel || contextInstanceId === undefined || !elementId) {
            return;
        }

        void this.drafts.start(
            { contextLevel, contextInstanceId, elementId, extraParams: this.draftExtraParams() },
            {
                element: this.element,
                control: this.control(),
                showDraft: (text) => {
                    this.setContent(text);
                    this.changeControl(text);
                },
            },
        );
    }

    private showPictures(): void {
        this.pictures.show(this.editor().nativeElement, this.component(), this.componentId());
    }
}
