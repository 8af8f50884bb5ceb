import { ChangeDetectionStrategy, Component, computed } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';

import { CoreInputErrorsComponent } from '@components/input-errors/input-errors';
import { CoreEditorFieldDraftDirective } from '@core/editor/components/field-draft/field-draft';
import { CoreLinkDirective } from '@directives/link';

import { AddonModDataFieldPluginComponent } from '../../classes/field-component';
import { readAddress } from '../../fields/text-handlers';

/** A line of text, a number or an address, to be written; and an address to be followed. */
@Component({
    selector: 'addon-mod-data-field-text',
    template: `
        @if (isForm()) {
            <input
                dir="auto"
                [type]="field().type === 'url' && isEdited() ? 'url' : 'text'"
                [id]="elementId()"
                [formControl]="getControl()"
                [core-field-draft]="draft()"
                [placeholder]="field().name"
                [attr.aria-label]="field().name"
                [attr.aria-required]="isRequired()"
            />
            <core-input-errors [errorText]="error()" />
        } @else {
            <a core-link [capture]="true" [href]="address()" dir="auto">{{ linkText() }}</a>
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreEditorFieldDraftDirective, CoreInputErrorsComponent, CoreLinkDirective, ReactiveFormsModule],
})
export class AddonModDataFieldTextComponent extends AddonModDataFieldPluginComponent {
    protected readonly address = computed(() => readAddress(this.value()?.content));
    protected readonly linkText = computed(() => this.field().param2 || this.value()?.content1 || this.value()?.content);
}
