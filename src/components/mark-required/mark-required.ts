import { afterNextRender, ChangeDetectionStrategy, Component, computed, ElementRef, inject, input } from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreUtilsProvider } from '@providers/utils/utils';

/** Shows on the label of a field that it must be filled in, and says so to screen readers. */
@Component({
    // eslint-disable-next-line @angular-eslint/component-selector
    selector: '[core-mark-required]',
    template: `
        <ng-content />
        @if (isRequired()) {
            <span class="core-input-required-asterisk" aria-hidden="true" [title]="'core.required' | translate">*</span>
            <span class="core-visually-hidden">{{ 'core.required' | translate }}</span>
        }
    `,
    styles: `
        :host {
            display: inline-flex;
            gap: 0.25em;
        }

        .core-input-required-asterisk {
            color: var(--ion-color-danger);
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [TranslatePipe],
})
export class CoreMarkRequiredComponent {
    readonly coreMarkRequired = input<unknown>(false, { alias: 'core-mark-required' });

    protected readonly isRequired = computed(() => this.utils.isTrueOrOne(this.coreMarkRequired()));

    private readonly utils = inject(CoreUtilsProvider);

    constructor() {
        const host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
        const translate = inject(TranslateService);

        // A name that is set stands in place of the content, so the word goes there too.
        afterNextRender(() => {
            const name = host.getAttribute('aria-label');
            const suffix = ` ${translate.instant('core.required')}`;
            if (name) {
                host.setAttribute('aria-label', this.isRequired() ? name + suffix : name.replace(suffix, ''));
            }
        });
    }
}
