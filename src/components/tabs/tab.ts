import {
    ChangeDetectionStrategy,
    Component,
    computed,
    contentChild,
    inject,
    input,
    output,
    signal,
    TemplateRef,
} from '@angular/core';
import { NgTemplateOutlet } from '@angular/common';

import { flagOnByDefault } from '@components/flag';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CORE_TAB } from './tab-token';
import { CoreTabsComponent } from './tabs';

/** One pane of `core-tabs`. What it shows stands in a template, and is made when the tab is first selected. */
@Component({
    selector: 'core-tab',
    template: `
        @if (loaded()) {
            <ng-container [ngTemplateOutlet]="content()" />
        }
    `,
    host: {
        role: 'tabpanel',
        tabindex: '0',
        // The text of the button is no tooltip of the pane.
        '[attr.title]': 'null',
        '[attr.id]': 'id()',
        '[attr.aria-labelledby]': 'id() + "-tab"',
        '[class.selected]': 'isSelected()',
    },
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [NgTemplateOutlet],
    providers: [{ provide: CORE_TAB, useExisting: CoreTabComponent }],
})
export class CoreTabComponent {
    readonly title = input('');
    readonly icon = input<string>();
    readonly badge = input<string | number>();
    /** A colour of the theme for the badge. */
    readonly badgeStyle = input<string>();
    /** Whether the tab can be selected. */
    readonly enabled = input(true, { transform: flagOnByDefault });
    readonly show = input(true, { transform: flagOnByDefault });
    readonly id = input(`core-tab-${inject(CoreUtilsProvider).getUniqueId('CoreTabComponent')}`);
    /** The tab was selected. */
    readonly ionSelect = output<CoreTabComponent>();

    readonly isSelected = computed(() => this.tabs.getSelected() === this);

    protected readonly content = contentChild.required(TemplateRef);
    protected readonly loaded = signal(false);

    private readonly tabs = inject(CoreTabsComponent);

    /** Called by the tab set. */
    selectTab(): void {
        this.loaded.set(true);
        this.ionSelect.emit(this);
    }
}
