import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { FormControl, ReactiveFormsModule } from '@angular/forms';
import { TranslatePipe } from '@ngx-translate/core';

/** A part of the name of somebody whose entries are looked for. */
@Component({
    selector: 'addon-mod-data-author-name',
    template: `
        <input
            type="text"
            dir="auto"
            [formControl]="control()"
            [placeholder]="label() | translate"
            [attr.aria-label]="label() | translate"
        />
    `,
    host: { class: 'core-field' },
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [ReactiveFormsModule, TranslatePipe],
})
export class AddonModDataAuthorNameComponent {
    readonly control = input.required<FormControl>();
    readonly label = input.required<string>();
}
