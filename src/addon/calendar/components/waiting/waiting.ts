import { ChangeDetectionStrategy, Component } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';
import { CoreUnsentPipe } from '@pipes/unsent';

/** Says that the user has changed something which the site does not know of yet. */
@Component({
    selector: 'addon-calendar-waiting',
    template: `
        <core-icon name="cloud-upload-outline" />
        <span>{{ 'addon.calendar.changeswait' | coreUnsent: 'AddonCalendarEvents' | translate }}</span>
    `,
    styles: `
        :host {
            display: flex;
            gap: var(--core-space-2);
            margin: var(--core-space-3) var(--core-space-4);
        }

        core-icon {
            flex: none;
            font-size: 20px;
        }
    `,
    host: { class: 'core-quiet', role: 'status' },
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreIconComponent, CoreUnsentPipe, TranslatePipe],
})
export class AddonCalendarWaitingComponent {}
