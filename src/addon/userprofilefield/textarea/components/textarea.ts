import { ChangeDetectionStrategy, Component } from '@angular/core';

import { AddonUserProfileFieldBaseComponent } from '@addon/userprofilefield/classes/field-component';
import { AddonUserProfileFieldTextValueComponent } from '@addon/userprofilefield/components/text-value';
import { CoreInputErrorsComponent } from '@components/input-errors/input-errors';
import { CoreMarkRequiredComponent } from '@components/mark-required/mark-required';
import { CoreEditorRichTextEditorComponent } from '@core/editor/components/rich-text-editor/rich-text-editor';
import { CoreNamePipe } from '@pipes/name';

/** A profile field for a longer text. */
@Component({
    selector: 'addon-user-profile-field-textarea',
    template: `
        @if (control && field(); as field) {
            <div class="core-field">
                <span class="core-field-label" [core-mark-required]="field.required">{{ field.name | coreName }}</span>
                <core-rich-text-editor
                    [control]="control"
                    [placeholder]="field.name ?? '' | coreName"
                    [autoSave]="true"
                    [contextLevel]="contextLevel()"
                    [contextInstanceId]="contextInstanceId()"
                    [elementId]="modelName()"
                />
                <core-input-errors [control]="control" />
            </div>
        } @else if (!edit() && field()?.name) {
            <addon-user-profile-field-text-value [of]="this" />
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreNamePipe,
        CoreEditorRichTextEditorComponent,
        AddonUserProfileFieldTextValueComponent,
        CoreInputErrorsComponent,
        CoreMarkRequiredComponent,
    ],
})
export class AddonUserProfileFieldTextareaComponent extends AddonUserProfileFieldBaseComponent {}
