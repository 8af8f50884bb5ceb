import { ChangeDetectionStrategy, Component, computed, inject, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreMarkRequiredComponent } from '@components/mark-required/mark-required';
import { CoreRecaptchaComponent } from '@components/recaptcha/recaptcha';
import { CoreAutoRowsDirective } from '@directives/auto-rows';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { readFlag } from '@singletons/flag';

import type { AddonModFeedbackChoice, AddonModFeedbackFormElement } from '../../classes/form-element';
import { AddonModFeedbackProvider } from '../../providers/feedback';

/** A question with room for the answer, which is written into the element; or a text between questions. */
@Component({
    selector: 'addon-mod-feedback-item',
    templateUrl: './item.html',
    styleUrl: './item.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreAutoRowsDirective, CoreFormatTextDirective, CoreMarkRequiredComponent, CoreRecaptchaComponent, TranslatePipe],
})
export class AddonModFeedbackItemComponent {
    readonly element = input.required<AddonModFeedbackFormElement>();
    readonly moduleId = input.required<number>();
    readonly courseId = input.required<number>();
    /** Whether the question is only to be read. */
    readonly disabled = input(false, { transform: readFlag });

    protected readonly component = AddonModFeedbackProvider.COMPONENT;
    protected readonly id = `addon-mod-feedback-item-${inject(CoreUtilsProvider).getUniqueId('AddonModFeedbackItemComponent')}`;
    /** For what cannot show HTML. */
    protected readonly labels = computed(() => (this.element().choices ?? []).map(({ label }) => this.textUtils.toLine(label)));
    /** Key of the text that says what is wrong. */
    protected readonly error = computed(() => {
        const { hasError, isEmpty, typ } = this.element();

        return hasError || isEmpty
            ? `addon.mod_feedback.${hasError ? 'numberwrong' : typ.startsWith('multichoice') ? 'choiceneeded' : 'answerneeded'}`
            : '';
    });

    /** Phones have keys for digits, among which iPhones have no minus sign. */
    protected readonly isNeverNegative = computed(() => {
        const { rangefrom = '' } = this.element();

        return rangefrom !== '' && rangefrom >= 0;
    });

    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);

    protected readonly isChosen = ({ value, checked }: AddonModFeedbackChoice): boolean =>
        this.element().subtype === 'c' ? !!checked : value === this.element().value;

    protected choose(choice: AddonModFeedbackChoice, isChosen: boolean): void {
        if (this.element().subtype === 'c') {
            choice.checked = isChosen;
        } else {
            this.element().value = choice.value;
        }
    }

    protected formatNumber(value: string | number | undefined): string {
        return typeof value === 'number' ? this.utils.formatFloat(value) : (value ?? '');
    }
}
