import {
    afterRenderEffect,
    ChangeDetectionStrategy,
    Component,
    computed,
    contentChildren,
    inject,
    InjectionToken,
    input,
    linkedSignal,
    OnDestroy,
    signal,
    Signal,
    untracked,
} from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { flag } from '@components/flag';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreModals } from '@navigation/modals';
import { CoreAppProvider } from '@providers/app';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

/** What the tab set needs of a tab. */
export interface CoreIonTab {
    readonly id: string;
    readonly root: Signal<string | undefined>;
    readonly tabTitle: Signal<string>;
    readonly tabIcon: Signal<string>;
    readonly tabBadge: Signal<string | number | undefined>;
    readonly enabled: Signal<boolean>;
    readonly show: Signal<boolean>;
    /** What is on it, while that may be lost and nothing else leads there: then it has a button all the same. */
    readonly heldTitle: Signal<string>;
    /** Whether it has pages. */
    isOpen(): boolean;
    /** Whether its page may want to ask before it is left. */
    mayRefuse(): boolean;
    canLeave(): Promise<boolean>;
    open(): void;
    /** Lets go of all its pages. */
    close(): void;
    isBelowRoot(): boolean;
    goToRoot(animate: boolean): Promise<void>;
    /** Opens the first page that the tab would have now above those that stand on it. */
    openAbove(): Promise<void>;
}

export const CORE_ION_TAB = new InjectionToken<CoreIonTab>('A tab of the main menu');

let tabSets = 0;

/** Below this priority the app has first gone back within the stack on screen. */
const BACK_BUTTON_PRIORITY = 250;

/** The main menu's tabs. Each keeps its stack of pages while another one is shown. */
@Component({
    selector: 'core-ion-tabs',
    templateUrl: './ion-tabs.html',
    styleUrl: './ion-tabs.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreIconComponent, IonBadge, IonSpinner, TranslatePipe],
    host: { '[attr.tabsPlacement]': 'tabsPlacement()', '[hidden]': 'hidden()' },
})
export class CoreIonTabsComponent implements OnDestroy {
    /** While false the tabs wait, and selections are remembered. */
    readonly loaded = input(true, { transform: flag });
    readonly hidden = input(false, { transform: flag });
    /** Whether something else lies above the tabs, so that nobody sees their pages. */
    readonly covered = input(false, { transform: flag });
    readonly selectedIndex = input(0);
    readonly tabsPlacement = input<'bottom' | 'side'>('bottom');
    readonly tabsLayout = input<'title-hide' | 'title-show'>('title-show');

    readonly tabs = contentChildren(CORE_ION_TAB);
    readonly initialized = signal(false);
    readonly selectedTab = signal<CoreIonTab | undefined>(undefined);

    protected readonly buttons = computed(() => this.tabs().filter((tab) => tab.show() || tab.heldTitle()));
    /** The one that the Tab key leads to. What was opened from outside stands on a tab without a button. */
    protected readonly entrance = computed(
        () => this.buttons().find((tab) => tab === this.selectedTab()) ?? this.buttons().find((tab) => tab.enabled()),
    );

    private readonly firstSelection = linkedSignal(() => this.selectedIndex());
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly modals = inject(CoreModals);
    private readonly translate = inject(TranslateService);
    private readonly id = `core-ion-tabs-${++tabSets}`;
    private readonly ready = Promise.withResolvers<void>();
    private readonly unregisterBackButton = inject(CoreAppProvider).registerBackButtonAction(
        () => this.goBack(),
        BACK_BUTTON_PRIORITY,
    );
    private tabIds = 0;
    private readonly history = signal<readonly CoreIonTab[]>([]);
    private firstSelected?: CoreIonTab;

    constructor() {
        inject(CoreAppProvider).countBackSteps(computed(() => Math.max(new Set(this.history()).size - 1, 0)));
        // Not before the tabs have got their first pages.
        afterRenderEffect(() => {
            const tabs = this.tabs();
            if (this.loaded() && tabs.length && !this.initialized()) {
                untracked(() => this.initialize());
            }
        });
    }

    newTabId(): string {
        return `${this.id}-${++this.tabIds}`;
    }

    /** Selects a tab. Before the tabs are ready the last one asked for is selected when they are. */
    async select(tabOrIndex: CoreIonTab | number): Promise<void> {
        if (!this.initialized()) {
            this.firstSelection.set(typeof tabOrIndex === 'number' ? tabOrIndex : this.tabs().indexOf(tabOrIndex));

            return this.ready.promise;
        }
        const tab = typeof tabOrIndex === 'number' ? this.tabs()[tabOrIndex] : tabOrIndex;
        if (tab) {
            this.show(tab);
        }
    }

    /** Takes a tab back to its first page, after asking when that leaves pages behind, and selects it. */
    async selectTabRootByIndex(index: number): Promise<void> {
        if (!this.initialized()) {
            return this.select(index);
        }
        const tab = this.tabs()[index];
        if (!tab) {
            throw null;
        }
        if (!tab.show() && !tab.tabTitle() && tab === this.selectedTab() && tab.isBelowRoot()) {
            // Nobody knows of this tab, so nobody could say whether to leave its pages. They stay below.
            return tab.openAbove();
        }
        if (await this.confirmGoToRoot(tab)) {
            if (tab.mayRefuse()) {
                // Nobody can answer for a page that they don't see.
                this.show(tab);
            }
            const selected = tab === this.selectedTab();
            await tab.goToRoot(selected);
            if (!selected) {
                this.show(tab);
            }
        }
    }

    /** The way back from the first page of a tab without a button. What only was there goes, once it agrees. */
    async leaveSelected(): Promise<void> {
        const tab = this.selectedTab();
        if (!tab || (!tab.tabTitle() && !(await tab.canLeave())) || tab !== this.selectedTab()) {
            return;
        }
        if (!this.goToPrevious()) {
            await this.select(1);
        }
        if (!tab.tabTitle()) {
            tab.close();
        }
    }

    /** Walks through the tabs selected before, and in the end to the first one. */
    goBack(): boolean {
        const selected = this.selectedTab();
        if (selected && !selected.show() && !selected.tabTitle()) {
            void this.leaveSelected();

            return true;
        }

        return this.goToPrevious();
    }

    private goToPrevious(): boolean {
        const selected = this.selectedTab();
        const tabs = this.tabs();
        const previous = this.history().findLast(
            (tab) => tab !== selected && tabs.includes(tab) && (tab.enabled() || tab.heldTitle()),
        );
        if (previous) {
            this.history.update((all) => all.filter((tab) => tab !== selected && tab !== previous));
            this.show(previous);

            return true;
        }

        const first = this.firstSelected;
        if (!selected || !first || first === selected) {
            return false;
        }
        this.history.set([]);
        if (!tabs.includes(first) || !first.enabled()) {
            return false;
        }
        this.show(first);

        return true;
    }

    ngOnDestroy(): void {
        this.unregisterBackButton();
    }

    protected async tapTab(tab: CoreIonTab): Promise<void> {
        if (tab !== this.selectedTab()) {
            // What is written beside a page belongs to that page.
            if (await this.modals.leaveAll()) {
                this.show(tab);
            }
        } else if (await this.confirmGoToRoot(tab)) {
            await tab.goToRoot(true);
        }
    }

    /** Arrow keys move between the tabs, as in every tab list. */
    protected moveFocus(event: Event, step: 1 | -1): void {
        const buttons = [...(event.currentTarget as HTMLElement).parentElement!.querySelectorAll('button')];
        const towards = document.dir === 'rtl' && event instanceof KeyboardEvent && /Left|Right/.test(event.key) ? -step : step;
        const index = buttons.indexOf(event.target as HTMLButtonElement);
        buttons.at((index + towards) % buttons.length)?.focus();
        event.preventDefault();
    }

    private initialize(): void {
        const tabs = this.tabs();
        const asked = tabs[this.firstSelection()];
        // The tab asked for may be one without a button, such as the one that shows a page opened from outside.
        const tab = asked?.root() ? asked : tabs.find((candidate) => candidate.enabled() && candidate.show());
        this.initialized.set(true);
        if (tab) {
            this.show(tab);
        }
        this.firstSelected = tab;
        this.ready.resolve();
    }

    private show(tab: CoreIonTab): void {
        tab.open();
        this.selectedTab.set(tab);
        if (this.history().at(-1) !== tab) {
            this.history.update((tabs) => [...tabs, tab]);
        }
    }

    private async confirmGoToRoot(tab: CoreIonTab): Promise<boolean> {
        if (tab !== this.selectedTab() || !tab.isBelowRoot()) {
            return true;
        }
        try {
            const title = tab.tabTitle();
            await this.domUtils.showConfirm(
                title
                    ? this.translate.instant('core.confirmgotabroot', { name: title })
                    : this.translate.instant('core.confirmgotabrootdefault'),
            );

            return true;
        } catch {
            return false;
        }
    }
}
