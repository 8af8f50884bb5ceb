import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';

import { CoreHtmlCleaner } from '@singletons/html-cleaner';

/** The tooltip of an element in a site's text, shown in a popover. */
@Component({
    selector: 'core-bs-tooltip',
    template: `
        @if (html()) {
            <p [innerHTML]="cleanContent()"></p>
        } @else {
            <p>{{ content() }}</p>
        }
    `,
    styles: `
        p {
            margin: 0;
            padding: var(--core-space-3) var(--core-space-4);
            line-height: 1.5;
            overflow-wrap: anywhere;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CoreBSTooltipComponent {
    readonly content = input('');
    /** Whether the content is HTML. */
    readonly html = input(false);

    protected readonly cleanContent = computed(() => CoreHtmlCleaner.clean(this.content(), { rich: false }));
}
