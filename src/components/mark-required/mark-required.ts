import { afterNextRender, computed, Directive, effect, ElementRef, inject, input } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreUtilsProvider } from '@providers/utils/utils';

/**
 * Shows on the label of a field that it must be filled in, and says so to screen readers. Without a template of its own, so that it
 * also goes on labels of the toolkit: an element can have only one.
 */
@Directive({
    selector: '[core-mark-required]',
})
export class CoreMarkRequiredComponent {
    readonly coreMarkRequired = input<unknown>(false, { alias: 'core-mark-required' });

    private readonly isRequired = computed(() => this.utils.isTrueOrOne(this.coreMarkRequired()));

    private readonly utils = inject(CoreUtilsProvider);

    constructor() {
        const host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
        const translate = inject(TranslateService);
        const mark = document.createElement('span');
        const word = document.createElement('span');
        mark.className = 'core-input-required-asterisk';
        mark.ariaHidden = 'true';
        mark.textContent = '*';
        word.className = 'core-visually-hidden';

        effect(() => {
            if (this.isRequired()) {
                mark.title = word.textContent = translate.instant('core.required');
                host.append(mark, word);
            } else {
                mark.remove();
                word.remove();
            }
        });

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
