import { afterNextRender, ChangeDetectionStrategy, Component, computed, ElementRef, inject, input } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';

/** Shows on the label of a field that it must be filled in. */
@Component({
    // eslint-disable-next-line @angular-eslint/component-selector
    selector: '[core-mark-required]',
    template: `<ng-content />
        @if (isRequired()) {
            <span class="core-input-required-asterisk" aria-hidden="true" [title]="requiredLabel"> *</span>
        }`,
    styles: `
        .core-input-required-asterisk {
            color: var(--ion-color-danger);
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CoreMarkRequiredComponent {
    readonly coreMarkRequired = input<unknown>(false, { alias: 'core-mark-required' });

    protected readonly isRequired = computed(() => this.utils.isTrueOrOne(this.coreMarkRequired()));
    protected readonly requiredLabel: string = inject(TranslateService).instant('core.required');

    private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);

    constructor() {
        afterNextRender(() => this.nameHost());
    }

    /** A label gives its field its name, and so passes the word on to it. */
    private nameHost(): void {
        const label = this.host.getAttribute('aria-label') ?? '';
        if (!this.isRequired()) {
            if (label) {
                this.host.setAttribute('aria-label', label.replace(` ${this.requiredLabel}`, ''));
            }

            return;
        }

        const text = [...this.host.childNodes]
            .filter((node) => !(node instanceof Element && node.matches('.core-input-required-asterisk')))
            .map((node) => node.textContent)
            .join('');
        const name = label || String(this.textUtils.cleanTags(this.textUtils.escapeHTML(text), true));
        if (name) {
            this.host.setAttribute('aria-label', `${name} ${this.requiredLabel}`);
        }
    }
}
