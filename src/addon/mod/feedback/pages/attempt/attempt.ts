import { ChangeDetectionStrategy, Component, inject, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CorePageComponent } from '@components/page/page';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreFormatDatePipe } from '@pipes/format-date';
import { CoreTextUtilsProvider } from '@providers/utils/text';

import type { AddonModFeedbackWSAttempt } from '../../providers/records';

/** What one person has answered. */
@Component({
    selector: 'page-addon-mod-feedback-attempt',
    templateUrl: './attempt.html',
    styles: `
        dt {
            margin-top: var(--core-space-6);
            color: var(--core-text-quiet);
            font-size: 0.9375rem;
        }

        dd {
            margin: var(--core-space-1) 0 0;
            white-space: pre-line;
            overflow-wrap: anywhere;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreFormatDatePipe, CoreFormatTextDirective, CorePageComponent, TranslatePipe],
})
export class AddonModFeedbackAttemptPage {
    readonly attempt = input.required<AddonModFeedbackWSAttempt>();
    readonly moduleId = input.required<number>();
    readonly feedbackId = input.required<number>();
    readonly courseId = input.required<number>();

    private readonly textUtils = inject(CoreTextUtilsProvider);

    /** As HTML. Sites that print what was typed as it was would lose its tags. */
    protected read({ printval, rawval }: AddonModFeedbackWSAttempt['responses'][number]): string {
        return printval === rawval && printval.includes('<') ? this.textUtils.escapeHTML(printval) : printval || '–';
    }
}
