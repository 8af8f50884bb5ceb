import { ChangeDetectionStrategy, Component, computed, inject, input } from '@angular/core';

import { CoreLinkOpener } from '@directives/link-opener';
import { CoreHtmlCleaner } from '@singletons/html/cleaner';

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
    host: { '(click)': 'openLink($event)' },
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CoreBSTooltipComponent {
    readonly content = input('');
    /** Whether the content is HTML. */
    readonly html = input(false);

    private readonly links = inject(CoreLinkOpener);

    protected readonly cleanContent = computed(() => CoreHtmlCleaner.clean(this.content(), { rich: false }));

    protected openLink(event: Event): void {
        const link = (event.target as Element).closest('a');
        if (link) {
            void this.links.click(event, link, {});
        }
    }
}
