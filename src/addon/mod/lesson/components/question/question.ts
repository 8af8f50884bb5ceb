import {
    ChangeDetectionStrategy,
    Component,
    computed,
    effect,
    ElementRef,
    inject,
    input,
    output,
    viewChild,
} from '@angular/core';
import { FormControl } from '@angular/forms';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreEditorChoicesDraft } from '@core/editor/classes/choices-draft';
import { CoreEditorComponentsModule } from '@core/editor/components/components.module';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreUnsavedForm } from '@navigation/unsaved-form';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';

import type { AddonModLessonField, AddonModLessonQuestion } from '../../classes/page-html';
import type { AddonModLessonFormData } from '../../providers/records';

/** What the fields hold, by their names. */
type Typed = Record<string, string | boolean>;

/** Blanks belong to it only where they part thousands. */
const NUMBER_AT_START =
    /^\s*[+\-\u2212]?(?:\p{Nd}{1,3}(?:\s\p{Nd}{3})+(?!\p{Nd})(?:[.,\u066b]\p{Nd}+)?|[\p{Nd}.,\u066b\u066c]*\p{Nd})(?:e[+-]?\d+)?/iu;

/** The fields of a question. Hands over what they hold, by the names that the site knows. */
@Component({
    selector: 'addon-mod-lesson-question',
    templateUrl: './question.html',
    styleUrl: './question.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreEditorComponentsModule, CoreFormatTextDirective, IonButton, TranslatePipe],
})
export class AddonModLessonQuestionComponent {
    readonly question = input.required<AddonModLessonQuestion>();
    /** Tells the drafts of texts apart. */
    readonly pageId = input.required<number>();
    readonly component = input.required<string>();
    readonly cmId = input.required<number>();
    readonly courseId = input.required<number>();

    readonly answered = output<AddonModLessonFormData>();

    protected readonly essay = new FormControl<string | null>(null);
    protected readonly isChoice = computed(() => this.question().fields.some(({ kind }) => kind === 'choice'));

    private readonly form = viewChild.required<ElementRef<HTMLFormElement>>('form');
    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly texts = inject(CoreTextUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);

    readonly unsaved = new CoreUnsavedForm({
        element: this.form,
        hasChanged: () => this.hasChanged(),
        isUnkept: () => false,
    });
    /** For all but essays, which have drafts of their own. */
    private readonly draft = new CoreEditorChoicesDraft<Typed>({
        read: () => this.readTyped(),
        show: (typed) => this.fillIn(typed),
    });

    constructor() {
        effect(() => this.essay.setValue(this.question().fields.find(({ kind }) => kind === 'essay')?.value ?? null));
        this.draft.followDrawn(
            () => this.question().fields.some(({ kind }) => kind !== 'essay') && this.form(),
            () => ({ contextLevel: 'module', contextInstanceId: this.cmId(), elementId: `fields${this.pageId()}` }),
        );
    }

    private hasChanged(): boolean {
        const given = this.read();

        return this.question().fields.some((field) => {
            if (field.kind === 'essay') {
                // It holds what the site gave until the user changes it; what is sent may look different even then.
                return (this.essay.value ?? '') !== field.value;
            }
            const before = field.kind === 'choice' ? (field.isChecked ? field.value : undefined) : field.value;
            const now = given[field.name];

            // Of a group of choices, only the chosen one is in the form.
            return field.kind === 'choice' && field.type === 'radio'
                ? (now === field.value) !== field.isChecked
                : (now ?? '') !== (before ?? '');
        });
    }

    protected submit(event: Event): void {
        event.preventDefault();
        event.stopPropagation();
        const typed = this.readTyped();
        const isUnclear = (field: AddonModLessonField) =>
            isNumber(field) && typed[field.name] !== field.value && this.findNumber(typed[field.name]) === false;
        if (this.question().fields.some(isUnclear)) {
            this.dom.showErrorModal('core.numberneeded', true);

            return;
        }
        this.answered.emit({ ...this.question().hidden, ...this.read() });
    }

    private read(): AddonModLessonFormData {
        const typed = this.readTyped();
        const given: AddonModLessonFormData = {};
        for (const field of this.question().fields) {
            const { kind, name } = field;
            const value = typed[name];
            if (kind === 'essay') {
                given[name] = this.essay.value ? this.texts.formatHtmlLines(this.essay.value) : '';
            } else if (value) {
                // Sites read a point.
                given[name] = value === true ? '1' : String((isNumber(field) && this.findNumber(value)) || value);
            } else if (value === '') {
                given[name] = '';
            }
        }

        return given;
    }

    private readTyped(): Typed {
        const others = new Set(this.question().fields.flatMap(({ kind, name }) => (kind === 'essay' ? [] : name)));
        const typed = Object.entries(this.dom.getDataFromForm(this.form().nativeElement));

        return Object.fromEntries(typed.filter(([name]) => others.has(name)));
    }

    private fillIn(typed: Typed): void {
        for (const control of this.form().nativeElement.querySelectorAll<HTMLInputElement>('input[name], select[name]')) {
            const { name, type, value } = control;
            if (type === 'radio' || type === 'checkbox') {
                control.checked = typed[name] === (type === 'radio' ? value : true);
            } else if (name in typed) {
                control.value = String(typed[name]);
            }
        }
    }

    /** The number at the start of an answer; false where it could be two. What stands behind it counts for nothing. */
    private findNumber(typed: string | boolean): number | false | undefined {
        const [number] = NUMBER_AT_START.exec(String(typed)) ?? [];

        return number ? (this.utils.unformatFloat(number, true) as number | false) : undefined;
    }
}

const isNumber = (field: AddonModLessonField) => field.kind === 'text' && field.isNumber;
