import { ChangeDetectionStrategy, Component, computed, inject } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';

import { CoreInputErrorsComponent } from '@components/input-errors/input-errors';
import { CoreMarkRequiredComponent } from '@components/mark-required/mark-required';
import { CoreEditorComponentsModule } from '@core/editor/components/components.module';
import { CoreEditorFieldDraftDirective } from '@core/editor/components/field-draft/field-draft';
import { CoreAutoRowsDirective } from '@directives/auto-rows';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreTextUtilsProvider } from '@providers/utils/text';

import { AddonModDataFieldPluginComponent } from '../../classes/field-component';
import { getControlName } from '../../classes/field-handler';
import { HTML_FORMAT } from '../../fields/text-handlers';

@Component({
    selector: 'addon-mod-data-field-textarea',
    template: `
        @if (isEdited()) {
            <span class="core-field-label core-visually-hidden" [core-mark-required]="isRequired()">{{ field().name }}</span>
            @if (isHtml()) {
                <core-rich-text-editor
                    [control]="getControl()"
                    [name]="controlName()"
                    [placeholder]="field().name"
                    [component]="component"
                    [componentId]="database()!.coursemodule"
                    contextLevel="module"
                    [contextInstanceId]="database()!.coursemodule"
                    [elementId]="'field_' + field().id"
                    [draftExtraParams]="{ entry: entryId() }"
                />
            } @else {
                <textarea
                    core-auto-rows
                    dir="auto"
                    rows="6"
                    [id]="elementId()"
                    [formControl]="getControl()"
                    [core-field-draft]="draft()"
                    [attr.aria-label]="field().name"
                ></textarea>
            }
            <core-input-errors [errorText]="error()" />
        } @else if (isForm()) {
            <input
                type="text"
                dir="auto"
                [id]="elementId()"
                [formControl]="getControl()"
                [placeholder]="field().name"
                [attr.aria-label]="field().name"
            />
        } @else {
            <core-format-text
                [text]="text()"
                [component]="component"
                [componentId]="database()!.coursemodule"
                contextLevel="module"
                [contextInstanceId]="database()!.coursemodule"
                [courseId]="database()!.course"
            />
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreAutoRowsDirective,
        CoreEditorComponentsModule,
        CoreEditorFieldDraftDirective,
        CoreFormatTextDirective,
        CoreInputErrorsComponent,
        CoreMarkRequiredComponent,
        ReactiveFormsModule,
    ],
})
export class AddonModDataFieldTextareaComponent extends AddonModDataFieldPluginComponent {
    protected readonly controlName = computed(() => getControlName(this.field()));
    protected readonly text = computed(() =>
        this.textUtils.replacePluginfileUrls(this.value()?.content ?? '', this.value()?.files),
    );

    /** Whether the editor can change it without loss. */
    protected isHtml(): boolean {
        return Number(this.getControl('format').value) === HTML_FORMAT;
    }

    private readonly textUtils = inject(CoreTextUtilsProvider);
}
