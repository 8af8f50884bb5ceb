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

import { CoreEditorChanges, CoreEditorChoicesDraft, findChoices, findValidChoices } from '@core/editor/classes/choices-draft';
import { CoreEditorComponentsModule } from '@core/editor/components/components.module';
import { CoreEditorDrafts } from '@core/editor/providers/drafts';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreUnsavedForm } from '@navigation/unsaved-form';
import { CoreSitesProvider } from '@providers/sites';
import type { CoreOutboxDraft } from '@providers/sync/outbox';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';

import type { AddonModLessonField, AddonModLessonQuestion } from '../../classes/page-html';
import type { AddonModLessonFormData } from '../../providers/records';

type Choice = Extract<AddonModLessonField, { kind: 'choice' }>;

/** Blanks belong to it only where they part thousands. */
const NUMBER_AT_START =
    /^\s*[+\-\u2212]?(?:\p{Nd}{1,3}(?:\s\p{Nd}{3})+(?!\p{Nd})(?:[.,\u060c\u066b]\p{Nd}+)?|[\p{Nd}.,\u060c\u066b\u066c]*\p{Nd})(?:e[+-]?\d+)?/iu;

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
    /** Its number: what was begun in one does not come back in another. */
    readonly retake = input.required<number>();
    readonly component = input.required<string>();
    readonly cmId = input.required<number>();
    readonly courseId = input.required<number>();

    readonly answered = output<AddonModLessonFormData>();

    protected readonly essay = new FormControl<string | null>(null);
    protected readonly isChoice = computed(() => this.question().fields.some(({ kind }) => kind === 'choice'));

    private readonly form = viewChild.required<ElementRef<HTMLFormElement>>('form');
    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly drafts = inject(CoreEditorDrafts);
    private readonly sites = inject(CoreSitesProvider);
    private readonly siteId = this.sites.getCurrentSiteId();
    private readonly texts = inject(CoreTextUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);

    readonly unsaved = new CoreUnsavedForm({
        element: this.form,
        hasChanged: () => this.hasChanged(),
        isUnkept: () => false,
    });
    /** For all but essays, which have drafts of their own. */
    private readonly draft = new CoreEditorChoicesDraft<CoreEditorChanges>({
        read: () => this.findChanges(),
        show: (changes) => this.fillIn(findValidChoices(changes, this.getStart())),
    });

    constructor() {
        effect(() => this.essay.setValue(this.question().fields.find(({ kind }) => kind === 'essay')?.value ?? null));
        this.draft.followDrawn(
            () => this.question().fields.some(({ kind }) => kind !== 'essay') && this.form(),
            () => ({ contextLevel: 'module', contextInstanceId: this.cmId(), elementId: `fields${this.pageId()}` }),
        );
    }

    private hasChanged(): boolean {
        const essay = this.question().fields.find(({ kind }) => kind === 'essay');

        // It holds what the site gave until the user changes it; what is sent may look different even then.
        return (!!essay && (this.essay.value ?? '') !== essay.value) || Object.keys(this.findChanges()).length > 0;
    }

    /** Sends the answer with its drafts. */
    send<T>(send: () => Promise<T>): Promise<T> {
        const sendAll = async ({ removal }: CoreOutboxDraft) => {
            const answer = await send();
            await this.utils.ignoreErrors(this.sites.getSiteDb(this.siteId).then((db) => db.executeBatch(removal)));

            return answer;
        };

        return this.unsaved.send(() => this.drafts.sendForm(this.form(), sendAll));
    }

    protected async submit(event: Event): Promise<void> {
        event.preventDefault();
        event.stopPropagation();
        await this.drafts.allBack(this.form());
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
                const number = isNumber(field) && this.findNumber(value);
                // Sites read a point, and no digits but their own.
                given[name] = value === true ? '1' : String(typeof number === 'number' ? number : value);
            } else if (value === '') {
                given[name] = '';
            }
        }

        return given;
    }

    private readTyped(): Record<string, string | boolean> {
        return this.dom.getDataFromForm(this.form().nativeElement);
    }

    private findChanges(): CoreEditorChanges {
        const typed = this.readTyped();
        const now = this.describe((field) =>
            field.kind === 'choice' ? typed[field.name] === (field.type === 'radio' ? field.value : true) : typed[field.name],
        );

        return findChoices(now, this.getStart());
    }

    private getStart(): Record<string, unknown> {
        return this.describe((field) => (field.kind === 'choice' ? field.isChecked : field.value));
    }

    /** What the draft knows of the fields. */
    private describe(read: (field: AddonModLessonField) => unknown): Record<string, unknown> {
        const entries = this.question().fields.flatMap((field) => {
            const state = read(field);
            if (field.kind === 'essay' || (field.kind === 'choice' && field.type === 'radio' && !state)) {
                return [];
            }

            return [[this.getKey(field), field.kind === 'choice' ? state && getMeaning(field) : state]];
        });

        return Object.fromEntries(entries);
    }

    private fillIn(entered: Record<string, unknown>): void {
        const controls = [...this.form().nativeElement.elements] as (HTMLInputElement | HTMLSelectElement)[];
        for (const field of this.question().fields.filter((entry) => this.getKey(entry) in entered)) {
            const value = entered[this.getKey(field)];
            const isOwn = (control: HTMLInputElement | HTMLSelectElement) =>
                control.name === field.name && (field.kind !== 'choice' || control.value === field.value);
            const control = controls.find(isOwn)!;
            if (field.kind === 'choice') {
                (control as HTMLInputElement).checked = value === getMeaning(field);
            } else if (field.kind !== 'select' || field.options.some((option) => option.value === value)) {
                control.value = String(value);
            }
        }
    }

    private getKey({ name }: AddonModLessonField): string {
        return `${this.retake()} ${name}`;
    }

    /** The number at the start of an answer; false where it could be two. What stands behind it counts for nothing. */
    private findNumber(typed: string | boolean): number | false | undefined {
        const [number] = NUMBER_AT_START.exec(String(typed)) ?? [];

        return number ? (this.utils.unformatFloat(number, true) as number | false) : undefined;
    }
}

const isNumber = (field: AddonModLessonField) => field.kind === 'text' && field.isNumber;

/** A teacher may have put another answer in its place meanwhile. */
const getMeaning = ({ value, label }: Choice) => `${value} ${label}`;
