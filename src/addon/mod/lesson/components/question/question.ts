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

import { CoreEditorComponentsModule } from '@core/editor/components/components.module';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreUnsavedForm } from '@navigation/unsaved-form';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';

import type { AddonModLessonQuestion } from '../../classes/page-html';
import type { AddonModLessonFormData } from '../../providers/records';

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
        hasChanged: () => this.hasChanges(this.question().fields),
        // Essays have drafts.
        isUnkept: () => this.hasChanges(this.question().fields.filter(({ kind }) => kind !== 'essay')),
    });

    constructor() {
        effect(() => this.essay.setValue(this.question().fields.find(({ kind }) => kind === 'essay')?.value ?? null));
    }

    private hasChanges(fields: AddonModLessonQuestion['fields']): boolean {
        const given = this.read();

        return fields.some((field) => {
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
        this.answered.emit({ ...this.question().hidden, ...this.read() });
    }

    private read(): AddonModLessonFormData {
        const given: AddonModLessonFormData = {};
        for (const [name, value] of Object.entries(this.dom.getDataFromForm(this.form().nativeElement))) {
            if (value !== false) {
                given[name] = value === true ? '1' : value;
            }
        }
        for (const field of this.question().fields) {
            const { kind, name } = field;
            if (kind === 'essay') {
                given[name] = this.essay.value ? this.texts.formatHtmlLines(this.essay.value) : '';
            } else if (kind === 'text' && field.isNumber) {
                // Sites read a point. What is more than a number goes as it was typed.
                const number = this.utils.unformatFloat(given[name], true);
                given[name] = number === false ? given[name] : String(number);
            }
        }

        return given;
    }
}
