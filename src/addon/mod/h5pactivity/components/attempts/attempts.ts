import { ChangeDetectionStrategy, Component, inject, input, output } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreFormatDatePipe } from '@pipes/format-date';
import { CoreTimeUtilsProvider } from '@providers/utils/time';

import { AddonModH5PActivityAttempt } from '../../providers/h5pactivity';
import { AddonModH5PActivityMarkComponent } from '../mark/mark';

/** Attempts in a table; each leads to its results. */
@Component({
    selector: 'addon-mod-h5pactivity-attempts',
    templateUrl: './attempts.html',
    styleUrl: './attempts.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonModH5PActivityMarkComponent, CoreFormatDatePipe, TranslatePipe],
})
export class AddonModH5PActivityAttemptsComponent {
    readonly label = input.required<string>();
    readonly attempts = input.required<readonly AddonModH5PActivityAttempt[]>();
    /** The id of the one that was tapped. */
    readonly opened = output<number>();

    private readonly time = inject(CoreTimeUtilsProvider);

    protected formatDuration(seconds?: number): string {
        return seconds ? this.time.formatDurationShort(seconds) : '–';
    }
}
