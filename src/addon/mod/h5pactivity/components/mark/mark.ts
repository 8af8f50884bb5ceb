import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';

/** Right or wrong, passed or not: as an icon with its name. Nothing where that was not judged. */
@Component({
    selector: 'addon-mod-h5pactivity-mark',
    template: `
        @if (isGood() !== undefined && isGood() !== null) {
            <core-icon
                role="img"
                [name]="isGood() ? 'checkmark-circle' : 'close-circle'"
                [color]="isGood() ? 'success' : 'danger'"
                [label]="(isGood() ? good() : bad()) | translate"
            />
        } @else {
            <span aria-hidden="true">–</span>
        }
    `,
    styles: `
        core-icon {
            font-size: 22px;
            vertical-align: middle;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreIconComponent, TranslatePipe],
})
export class AddonModH5PActivityMarkComponent {
    readonly isGood = input.required<unknown>();
    readonly good = input('addon.mod_h5pactivity.passed');
    readonly bad = input('addon.mod_h5pactivity.failed');
}
