import { ChangeDetectionStrategy, Component, input } from '@angular/core';

import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreNamePipe } from '@pipes/name';

import type { AddonUserProfileFieldBaseComponent } from '../classes/field-component';

/** What somebody has written into a profile field, below its name. */
@Component({
    selector: 'addon-user-profile-field-text-value',
    template: `
        <h2>{{ of().field()?.name | coreName }}</h2>
        <core-format-text
            [text]="of().field()?.value"
            [contextLevel]="of().contextLevel()"
            [contextInstanceId]="of().contextInstanceId()"
            [courseId]="of().courseId()"
        />
    `,
    styles: `
        :host {
            display: block;
        }

        // Like the other facts about a person, which are paragraphs.
        core-format-text {
            color: var(--core-text-quiet);
            font-size: 0.875rem;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreNamePipe, CoreFormatTextDirective],
})
export class AddonUserProfileFieldTextValueComponent {
    /** The field's own component. */
    readonly of = input.required<AddonUserProfileFieldBaseComponent>();
}
