import {
    afterNextRender,
    afterRenderEffect,
    ChangeDetectionStrategy,
    Component,
    computed,
    contentChildren,
    DestroyRef,
    ElementRef,
    inject,
    input,
    numberAttribute,
    output,
    signal,
    untracked,
    viewChild,
} from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';

import { flag } from '@components/flag';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreAppProvider } from '@providers/app';

import type { CoreTabComponent } from './tab';
import { CORE_TAB } from './tab-token';
import { CoreTabsScroll } from './tabs-scroll';

/** Before the page is left, and after a menu that lies open. */
const BACK_BUTTON_PRIORITY = 750;

/** Several panes of one subject on a page, with a bar of buttons above them. The panes are `core-tab` elements. */
@Component({
    selector: 'core-tabs',
    templateUrl: './tabs.html',
    styleUrl: './tabs.scss',
    host: { '[class.core-tabs-parent-scrollable]': 'parentScrollable()', '[class.core-tabs-single]': 'isSingle()' },
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreIconComponent, IonBadge],
})
export class CoreTabsComponent {
    /** The tab to select first. */
    readonly selectedIndex = input(0, { transform: (value: unknown) => numberAttribute(value, 0) });
    /** While false nothing is selected. */
    readonly hideUntil = input(true, { transform: flag });
    /** Whether further tabs are about to come, so that the bar keeps its place for them. */
    readonly expectsMore = input(false, { transform: flag });
    /** Whether the page around scrolls, and not each pane by itself. */
    readonly parentScrollable = input(false, { transform: flag });
    readonly ionChange = output<CoreTabComponent>();

    readonly tabs = contentChildren(CORE_TAB);
    /** The place of the selected tab. */
    readonly selected = computed(() => this.current() && this.getIndex(this.current()!));

    protected readonly buttons = computed(() => this.tabs().filter((tab) => tab.show()));
    protected readonly isSingle = computed(() => this.buttons().length < 2 && !this.expectsMore());
    protected readonly scroll = new CoreTabsScroll(inject<ElementRef<HTMLElement>>(ElementRef).nativeElement);

    private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly current = signal<CoreTabComponent | undefined>(undefined);
    private readonly strip = viewChild.required<ElementRef<HTMLElement>>('strip');
    /** The tabs in the order in which they were selected. */
    private readonly history = signal<readonly CoreTabComponent[]>([]);
    private firstSelected?: CoreTabComponent;
    private isCurrentView = true;

    constructor() {
        const app = inject(CoreAppProvider);
        const unregister = app.registerBackButtonAction(() => this.goBack(), BACK_BUTTON_PRIORITY);
        app.countBackSteps(computed(() => Math.max(new Set(this.history()).size - 1, 0)));
        inject(DestroyRef).onDestroy(() => {
            unregister();
            this.scroll.stop();
        });
        afterNextRender(() => this.scroll.start(this.strip().nativeElement));

        // Not before the tabs have got their values. Also when the selected one is taken away.
        afterRenderEffect(() => {
            const tabs = this.tabs();
            const selected = this.current();
            if (this.hideUntil() && tabs.length && (!selected || !tabs.includes(selected))) {
                const asked = selected ? undefined : tabs[this.selectedIndex()];
                const tab = asked && this.canSelect(asked) ? asked : tabs.find((candidate) => this.canSelect(candidate));
                untracked(() => this.start(tab));
            }
        });
        // Buttons that come or go change how many there is room for.
        afterRenderEffect(() => {
            this.buttons();
            this.scroll.measure();
        });
    }

    /** Selects a tab, by itself or by its place. Does nothing if it cannot be selected. */
    selectTab(tabOrIndex: CoreTabComponent | number): void {
        const tab = typeof tabOrIndex === 'number' ? (this.tabs()[tabOrIndex] ?? this.tabs()[0]) : tabOrIndex;
        if (!tab || tab === this.current() || !this.canSelect(tab)) {
            return;
        }
        this.history.update((tabs) => [...tabs, tab]);
        this.current.set(tab);
        this.scroll.reveal(tab.id());
        tab.selectTab();
        this.ionChange.emit(tab);
    }

    getSelected(): CoreTabComponent | undefined {
        return this.current();
    }

    /** The place of a tab, -1 when it is none of these. */
    getIndex(tab: CoreTabComponent): number {
        return this.tabs().indexOf(tab);
    }

    /** Screens may say that they are on screen again. */
    ionViewDidEnter(): void {
        this.isCurrentView = true;
        this.scroll.measure();
    }

    /** While the screen is away, the back button belongs to others. */
    ionViewDidLeave(): void {
        this.isCurrentView = false;
    }

    /** Arrow keys move between the buttons, as in every tab list. */
    protected moveFocus(event: Event, to: 1 | -1 | 'first' | 'last'): void {
        const buttons = [...this.strip().nativeElement.querySelectorAll('button')];
        const step = typeof to === 'number' && getComputedStyle(this.host).direction === 'rtl' ? -to : to;
        const index = buttons.indexOf(event.target as HTMLButtonElement);
        const target =
            typeof step === 'number' ? buttons.at((index + step) % buttons.length) : buttons.at(step === 'first' ? 0 : -1);
        target?.focus();
        event.preventDefault();
    }

    private canSelect(tab: CoreTabComponent): boolean {
        return tab.enabled() && tab.show();
    }

    private start(tab: CoreTabComponent | undefined): void {
        if (tab) {
            this.firstSelected = tab;
            this.selectTab(tab);
        }
    }

    /** The device's back button leads to the tab selected before, and in the end to the first one. */
    private goBack(): boolean {
        const selected = this.current();
        const tabs = this.tabs();
        // What lies above them, such as an item of a list, is left first.
        const isHidden = !this.host.getClientRects().length || !!this.host.closest('[inert]');
        if (!selected || !this.isCurrentView || isHidden) {
            return false;
        }

        const previous = this.history().findLast((tab) => tab !== selected && tabs.includes(tab) && this.canSelect(tab));
        const first = this.firstSelected;
        const target = previous ?? (first && tabs.includes(first) && this.canSelect(first) ? first : selected);
        if (target === selected) {
            return false;
        }
        this.history.update((all) => (previous ? all.filter((tab) => tab !== selected && tab !== previous) : []));
        this.selectTab(target);

        return true;
    }
}
