import {
    afterNextRender,
    afterRenderEffect,
    ChangeDetectionStrategy,
    Component,
    computed,
    DestroyRef,
    effect,
    ElementRef,
    inject,
    input,
    output,
    signal,
    untracked,
    viewChild,
} from '@angular/core';

import { COVER, isSamePage, NAV_PAGE, NavController, NavPage } from '@navigation/nav-controller';
import { CorePage, CorePageParams, CorePages } from '@navigation/pages';
import { CoreNavComponent } from '@navigation/nav';

import { CoreSplitViewKeyboardWay } from './keyboard-way';
import { CoreSplitViewRef } from './split-view-ref';

const PAGES = { CoreSplitViewPlaceholderPage: () => import('./placeholder').then((m) => m.CoreSplitViewPlaceholderPage) };

declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

const PLACEHOLDER = 'CoreSplitViewPlaceholderPage';

/** From which width of the window on the sides stand beside each other. */
const WIDTHS = { xs: '0px', sm: '576px', md: '768px', lg: '992px', xl: '1200px' };

/** What the page around it is told, and the page on the detail side as well. */
const VIEW_EVENTS = ['ionViewWillEnter', 'ionViewDidEnter', 'ionViewWillLeave', 'ionViewDidLeave'] as const;

/**
 * A list and the item chosen in it. In a wide window they stand side by side. In a narrow one the item covers the list, and a
 * placeholder below it on its stack is the way back. The item's page is the same all the while, so that nothing on it is lost when
 * a phone is turned.
 *
 * It stands directly in the page whose list it shows, beside the page's header.
 */
@Component({
    selector: 'core-split-view',
    templateUrl: './split-view.html',
    styleUrl: './split-view.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreNavComponent],
    providers: [{ provide: CoreSplitViewRef, useExisting: CoreSplitViewComponent }],
})
export class CoreSplitViewComponent<Item = unknown> extends CoreSplitViewRef {
    readonly when = input<keyof typeof WIDTHS>('md');
    /** The first item of the list, once the list is there. */
    readonly first = input<Item>();

    /** There is room beside the list that has just come, and nobody has chosen an item yet. */
    readonly openFirst = output<Item>();

    /** Whether an item is open, beside the list or above it. */
    readonly hasItem = computed(() =>
        this.getDetailsNav()
            .pages()
            .some(({ name }) => name !== PLACEHOLDER),
    );

    protected readonly placeholder = PLACEHOLDER;
    /** Whether an item lies above the list. */
    protected readonly isCovered = computed(() => !this.isOn() && this.getDetailsNav().pages().length > 1);
    protected readonly isMoving = computed(() => this.getDetailsNav().isTransitioning());

    private readonly masterNav = inject(NavController);
    private readonly page = inject(NAV_PAGE, { optional: true });
    private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly details = viewChild.required(CoreNavComponent);
    private readonly detailsElement = viewChild.required<ElementRef<HTMLElement>>('details');
    private readonly isWide = signal(false);
    private keyboardWay?: CoreSplitViewKeyboardWay;
    private opening?: NavPage;
    private hasOpened = false;
    private isTelling = false;

    constructor() {
        super();
        inject(CorePages).register(PAGES);

        effect((onCleanup) => {
            const media = window.matchMedia(`(min-width: ${WIDTHS[this.when()]})`);
            const update = () => this.isWide.set(media.matches);
            update();
            media.addEventListener('change', update);
            onCleanup(() => media.removeEventListener('change', update));
        });
        const destroyRef = inject(DestroyRef);
        afterNextRender(() => {
            const details = this.detailsElement().nativeElement;
            const page = this.host.closest('.ion-page');
            if (page?.contains(this.host.closest('ion-content'))) {
                // The content would scroll the item away, and keep it below the header of the page.
                page.append(details);
                destroyRef.onDestroy(() => details.remove());
            }
            this.keyboardWay = new CoreSplitViewKeyboardWay(this.host, details);
            if (this.page) {
                this.masterNav.hold(this.page, this.getDetailsNav());
            }
        });
        afterRenderEffect(() => this.arrangeDetails());
        let hasCome = false;
        afterRenderEffect(() => {
            const first = this.first();
            if (first === undefined || hasCome) {
                return;
            }
            // Who turns a phone later has opened nothing: what opened by itself would count as read.
            hasCome = true;
            if (untracked(() => this.isOn()) && !this.hasOpened) {
                this.keyboardWay?.leave();
                untracked(() => this.openFirst.emit(first));
            }
        });
        this.treatPage();
    }

    /** Whether list and item stand side by side. */
    isOn(): boolean {
        return this.isWide();
    }

    /**
     * Opens an item: beside the list in place of the one before, or above the list. While one opens, a second tap does nothing,
     * except on another item beside which the list still stands: that one follows, and stays.
     */
    async push<Page extends CorePage>(page: Page, params?: CorePageParams<Page>): Promise<void> {
        const item = { name: page, params: params ?? {} };
        if (this.opening && (!this.isOn() || isSamePage(this.opening, item))) {
            return;
        }
        this.opening = item;
        this.hasOpened = true;
        try {
            const nav = this.getDetailsNav();
            const isByKeyboard = this.isOn() && this.keyboardWay?.isTaken();
            await (this.isOn() ? nav.setRoot(page, params) : nav.push(page, params));
            if (isByKeyboard) {
                this.keyboardWay?.goToItem();
            }
        } finally {
            this.opening = this.opening === item ? undefined : this.opening;
        }
    }

    /** Takes away the item beside the list. */
    emptyDetails(): void {
        if (this.isOn()) {
            void this.getDetailsNav().setRoot(PLACEHOLDER);
        }
    }

    getMasterNav(): NavController {
        return this.masterNav;
    }

    getDetailsNav(): NavController {
        return this.details().controller;
    }

    /** Puts the way back to the list below an item, or takes it away. Whatever changed the stack, it ends as it should be. */
    private arrangeDetails(): void {
        const nav = this.getDetailsNav();
        const pages = nav.pages();
        if (nav.isTransitioning() || !pages.length) {
            return;
        }
        // Beside each other, the two are one page to those who cannot see it.
        for (const part of this.detailsElement().nativeElement.querySelectorAll('ion-content, ion-header')) {
            if (this.isOn()) {
                part.removeAttribute('role');
            } else {
                part.setAttribute('role', part.matches('ion-content') ? 'main' : 'banner');
            }
        }
        const leadsBack = pages[0].name === PLACEHOLDER;
        if (this.isOn() && leadsBack && pages.length > 1) {
            void nav.remove(0);
        } else if (!this.isOn() && !leadsBack) {
            void nav.insert(0, PLACEHOLDER);
        }
    }

    /** The page around the split view makes room for the item, and is told when the item covers it. */
    private treatPage(): void {
        let wasCovered = false;
        afterRenderEffect(() => {
            const element = this.host.closest<HTMLElement>('.ion-page');
            const isCovered = this.isCovered();
            const frame = this.detailsElement().nativeElement.closest('[role="tabpanel"], .ion-page');
            frame?.classList.toggle('core-split-view-page', this.isOn());
            this.host.classList.toggle('core-split-view-chosen', this.hasItem());
            for (const covered of this.findCovered(element)) {
                covered.toggleAttribute('inert', isCovered);
            }
            if (element && isCovered !== wasCovered) {
                wasCovered = isCovered;
                untracked(() => this.tell(element, isCovered ? VIEW_EVENTS.slice(2) : VIEW_EVENTS.slice(0, 2)));
            }
        });

        const stops = new AbortController();
        inject(DestroyRef).onDestroy(() => stops.abort());
        afterNextRender(() => {
            const element = this.host.closest<HTMLElement>('.ion-page');
            for (const name of VIEW_EVENTS) {
                element?.addEventListener(name, (event) => this.passOn(name, event), { capture: true, signal: stops.signal });
            }
        });
    }

    /** All of the page that an item above the list hides, such as the tabs around the list. */
    private findCovered(page: HTMLElement | null): Element[] {
        const details = this.detailsElement().nativeElement;
        const covered: Element[] = [];
        for (let element: Element | null = details; element && element !== page; element = element.parentElement) {
            covered.push(...[...(element.parentElement?.children ?? [])].filter((sibling) => sibling !== element));
        }

        return covered;
    }

    private tell(element: HTMLElement, names: readonly string[]): void {
        this.isTelling = true;
        names.forEach((name) => element.dispatchEvent(new CustomEvent(name, { detail: COVER })));
        this.isTelling = false;
    }

    /** What happens to the page around happens to the item as well, and to the list only where it can be seen. */
    private passOn(name: (typeof VIEW_EVENTS)[number], event: Event): void {
        if (this.isTelling || event.target !== event.currentTarget) {
            return;
        }
        const active = this.getDetailsNav().active();
        if (active) {
            this.details().instanceOf(active)?.[name]?.();
        }
        if (this.isCovered()) {
            event.stopImmediatePropagation();
        }
    }
}
