import { ChangeDetectionStrategy, Component, computed, effect, inject, input } from '@angular/core';
import { FormControl, ReactiveFormsModule } from '@angular/forms';

import { CoreInputErrorsComponent } from '@components/input-errors/input-errors';
import { CoreMarkRequiredComponent } from '@components/mark-required/mark-required';
import { CoreEditorFieldDraftDirective } from '@core/editor/components/field-draft/field-draft';
import { CoreAutoRowsDirective } from '@directives/auto-rows';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';

import type { AddonModWorkshopAssessmentStrategyComponentBase } from '../../classes/strategy-component';
import type { AddonModWorkshopValues } from '../../classes/strategy-handler';
import type { AddonModWorkshopFormField } from '../../providers/records';

/** One criterion of an assessment: what it is about, how it was judged, which stands inside, and what the reviewer wrote. */
@Component({
    selector: 'addon-mod-workshop-criterion',
    template: `
        <h3>{{ field()['dimtitle'] }}</h3>
        <core-format-text
            [text]="$any(field()['description'])"
            contextLevel="module"
            [contextInstanceId]="form().moduleId()"
            [courseId]="form().courseId()"
        />
        <ng-content />
        @if (commentLabel()) {
            @if (form().edit()) {
                <div class="core-field">
                    <label [for]="id" [core-mark-required]="isCommentRequired()">{{ commentLabel() }}</label>
                    <textarea
                        core-auto-rows
                        dir="auto"
                        rows="2"
                        [id]="id"
                        [required]="isCommentRequired()"
                        [attr.aria-invalid]="!!commentError()"
                        [formControl]="control"
                        [core-field-draft]="{
                            contextLevel: 'module',
                            contextInstanceId: form().moduleId(),
                            elementId: 'peercomment_' + field().number,
                            extraParams: { assessment: form().assessment().id },
                        }"
                    ></textarea>
                    <core-input-errors [errorText]="commentError()" />
                </div>
            } @else if (value()['peercomment']) {
                <div>
                    <h4>{{ commentLabel() }}</h4>
                    <core-format-text
                        [text]="comment()"
                        contextLevel="module"
                        [contextInstanceId]="form().moduleId()"
                        [courseId]="form().courseId()"
                    />
                </div>
            }
        }
    `,
    styleUrl: './criterion.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreAutoRowsDirective,
        CoreEditorFieldDraftDirective,
        CoreFormatTextDirective,
        CoreInputErrorsComponent,
        CoreMarkRequiredComponent,
        ReactiveFormsModule,
    ],
})
export class AddonModWorkshopCriterionComponent {
    readonly field = input.required<AddonModWorkshopFormField>();
    /** What was entered for it. */
    readonly value = input.required<AddonModWorkshopValues>();
    /** The form that it stands in. */
    readonly form = input.required<AddonModWorkshopAssessmentStrategyComponentBase>();
    /** Absent where reviewers write nothing. */
    readonly commentLabel = input<string>();
    readonly isCommentRequired = input(false);
    readonly commentError = input<string>();

    /** Reviewers write plain text, in the browser too. */
    protected readonly comment = computed(() =>
        this.textUtils.formatHtmlLines(this.textUtils.escapeHTML(this.value()['peercomment'])),
    );
    protected readonly control = new FormControl('', { nonNullable: true });
    private readonly textUtils = inject(CoreTextUtilsProvider);
    protected readonly id = `addon-mod-workshop-comment-${inject(CoreUtilsProvider).getUniqueId('AddonModWorkshopCriterion')}`;

    constructor() {
        this.control.valueChanges.subscribe((text) => (this.value()['peercomment'] = text));
        effect(() => {
            const text = String(this.value()['peercomment'] ?? '');
            if (text !== this.control.value) {
                this.control.setValue(text, { emitEvent: false });
            }
        });
    }
}
