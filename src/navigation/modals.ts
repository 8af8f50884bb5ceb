import {
    afterNextRender,
    ChangeDetectionStrategy,
    Component,
    computed,
    effect,
    inject,
    Injector,
    input,
    Service,
    signal,
    viewChild,
} from '@angular/core';
import { IonModalToken } from '@ionic/angular/ion-modal-token';

import { CoreNavComponent } from './nav';
import { modalLateralEnter, modalLateralLeave } from '@classes/modal-lateral-transition';
import type { CoreTextFile } from '@providers/utils/site-text';
import { injectLazy } from '@singletons/lazy-service';

import { NavController, NavParams } from './nav-controller';
import type { CorePage, CorePageInstance, CorePageParams } from './pages';
import { ignoreSecondTaps } from './second-taps';

/**
 * The modal that a page stands in; absent for a page on a usual stack. A page that hands something back says what in the type of a
 * public field: `readonly modal = inject<CoreModalRef<string>>(CoreModalRef)`.
 */
export class CoreModalRef<Result = unknown> {
    /** Completes when the modal has come in. A field that gets the focus before loses it again. */
    readonly entered: Promise<void>;

    constructor(private readonly element: HTMLIonModalElement) {
        this.entered = new Promise((resolve) => element.addEventListener('ionModalDidPresent', () => resolve(), { once: true }));
    }

    /** Closes the modal and hands the data to whoever opened it. */
    dismiss(data?: Result, role?: string): Promise<boolean> {
        return this.element.dismiss(data, role);
    }

    is(element: HTMLElement): boolean {
        return element === this.element;
    }
}

/** What a page hands back when it closes its modal. */
type CorePageResult<Page extends CorePage> =
    CorePageInstance<Page> extends { modal: CoreModalRef<infer Result> | null } ? Result : unknown;

const MENUS = 'ion-action-sheet, ion-popover';
const LOADING = 'ION-LOADING';

/** What may lie above the pages, as the toolkit's events call it. */
const OVERLAYS = ['Loading', 'Modal', 'Alert', 'Popover', 'ActionSheet'];

/** The stack inside each open modal. */
const stacks = new WeakMap<HTMLElement, NavController>();

@Component({
    selector: 'core-modal-shell',
    template: '<core-nav [root]="page()" [rootParams]="params()" />',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreNavComponent],
    providers: [{ provide: CoreModalRef, useFactory: () => new CoreModalRef(inject(IonModalToken)) }],
})
export class CoreModalShellComponent {
    readonly page = input.required<CorePage>();
    readonly params = input<NavParams>({});

    private readonly nav = viewChild.required(CoreNavComponent);

    constructor() {
        const modal = inject(IonModalToken);
        // Its pages may come when the modal has entered already.
        inject(CoreModalRef);
        const injector = inject(Injector);
        afterNextRender(async () => {
            const { controller } = this.nav();
            stacks.set(modal, controller);
            await controller.settled();
            if (!controller.active()) {
                // The code of its page did not come, and an empty modal has no way out.
                await modal.dismiss();
            }
        });
        effect(() => {
            if (this.nav().controller.active()) {
                afterNextRender(() => nameAfterPage(modal), { injector });
            }
        });
    }
}

export interface CoreModalOptions {
    cssClass?: string;
    /** Slides in from the side and leaves part of the screen below visible. */
    lateral?: boolean;
    /** Whether people go on using the page that it stands beside: they read and scroll there, follow its links, and select in it. */
    beside?: boolean;
    /** Whether the modal fills a large window too. */
    fullscreen?: boolean;
}

/** How a text is shown in a modal of its own. */
export interface CoreTextViewOptions {
    component?: string;
    componentId?: string | number;
    files?: CoreTextFile[];
    /** Whether the site's filters are applied, in the context below. */
    filter?: boolean;
    /** Whether the site has not filtered the text yet. */
    wsNotFiltered?: boolean;
    contextLevel?: string;
    instanceId?: number;
    courseId?: number;
    displayCopyButton?: boolean;
    /** What that button copies, where it is not the content as it stands. */
    textToCopy?: string;
    modalOptions?: CoreModalOptions;
}

/** Screen readers say the title of the page that a modal shows. The toolkit puts the dialog's role deep inside. */
function nameAfterPage(modal: HTMLElement): void {
    const title = modal.querySelector('.ion-page:not(.ion-page-hidden) :is(ion-title, h1)')?.textContent?.trim();
    if (title) {
        modal.shadowRoot?.querySelector('[role="dialog"]')?.setAttribute('aria-label', title);
    }
}

/** Opens pages in modals. A modal has a stack of its own, so its pages may open further ones. */
@Service()
export class CoreModals {
    private readonly controller = injectLazy(() => import('./toolkit-overlays').then((m) => m.ModalController));
    private readonly opened = new Set<HTMLIonModalElement>();
    private readonly aside = new Set<HTMLIonModalElement>();
    /** What does not cover yet what was tapped to open it, by its page. */
    private readonly opening = new Map<CorePage, Promise<HTMLIonModalElement>>();
    /** What lies above the pages. What is on its way out is not in anybody's way any more. */
    private readonly shown = signal<readonly HTMLIonModalElement[]>([]);
    /** How much of it a press of the back button closes. */
    readonly closable = computed(() => this.shown().filter(({ tagName }) => tagName !== LOADING).length);

    constructor() {
        for (const kind of OVERLAYS) {
            for (const step of ['WillPresent', 'WillDismiss']) {
                document.addEventListener(`ion${kind}${step}`, ({ target }) => {
                    const others = this.shown().filter((other) => other !== target);
                    this.shown.set(step === 'WillPresent' ? [...others, target as HTMLIonModalElement] : others);
                });
            }
        }
        ignoreSecondTaps(OVERLAYS);
    }

    /** Fetches what draws modals, so that one that nobody asked for does not come late, upon what the user has begun. */
    async prepare(): Promise<void> {
        await this.controller();
    }

    /**
     * Resolves when the modal is closed, with what its page handed back. A second tap, while the modal is on its way, opens nothing and
     * gives nothing.
     */
    async open<Page extends CorePage>(
        page: Page,
        params?: CorePageParams<Page>,
        options: CoreModalOptions = {},
    ): Promise<CorePageResult<Page> | undefined> {
        if (this.opening.has(page)) {
            return undefined;
        }
        const coming = this.present(page, params, options).finally(() => this.opening.delete(page));
        this.opening.set(page, coming);
        const modal = await coming;
        try {
            nameAfterPage(modal);
            const { data } = await modal.onDidDismiss<CorePageResult<Page>>();

            return data;
        } finally {
            this.opened.delete(modal);
        }
    }

    /** Shows a text. */
    async viewText(title: string, content: string, { modalOptions, ...params }: CoreTextViewOptions = {}): Promise<void> {
        await this.open('CoreViewerTextPage', { title, content, ...params }, modalOptions);
    }

    hasOpen(): boolean {
        return this.opened.size > 0;
    }

    /** The stack inside the modal that was opened last: a page on another one would lie below it. */
    getTopStack(): NavController | undefined {
        const top = [...this.opened].at(-1);

        return top && stacks.get(top);
    }

    /** Hides what is open while another page has the whole window. Modals of that page come later, and show. */
    setAside(): void {
        for (const modal of this.opened) {
            modal.classList.add('overlay-hidden');
            this.aside.add(modal);
        }
    }

    bringBack(): void {
        this.aside.forEach((modal) => modal.classList.remove('overlay-hidden'));
        this.aside.clear();
    }

    /**
     * Closes menus, and modals one after the other, if their pages agree.
     *
     * @param own The modal of the page that asks. It stays, and so do those below it.
     */
    async leaveAll(own?: CoreModalRef | null): Promise<boolean> {
        await this.closeMenus();
        const modals = [...this.opened];
        for (const modal of modals.slice(modals.findIndex((other) => own?.is(other)) + 1).reverse()) {
            if (!(await modal.dismiss(undefined, 'backdrop')) && this.opened.has(modal)) {
                return false;
            }
        }

        return true;
    }

    /** Closes every modal without asking its page, and every menu: what they belong to is no longer there. */
    async closeAll(): Promise<void> {
        await Promise.all([
            this.closeMenus(),
            ...[...this.opened].map((modal) => {
                modal.canDismiss = true;
                modal.animated = false;

                return modal.dismiss();
            }),
        ]);
    }

    /**
     * Handles a press of the device's back button, which never goes past what lies on top of the pages: back inside a modal, or
     * out of it; an alert or menu closes. Gives false when nothing lies there.
     */
    async closeTopOverlay(): Promise<boolean> {
        // A press while one is still coming in takes that back, and not the page below it.
        await Promise.allSettled(this.opening.values());
        const top = this.shown()
            .filter((overlay) => overlay.isConnected && !overlay.classList.contains('overlay-hidden'))
            .sort((a, b) => Number(getComputedStyle(a).zIndex) - Number(getComputedStyle(b).zIndex))
            .at(-1);
        if (!top || top.tagName === LOADING) {
            return !!top;
        }
        const stack = stacks.get(top);
        if (stack?.active()) {
            // A press while a page is still coming in takes that one back, and not all that is open below it.
            await stack.settled();
        }
        const canGoBack = stack?.canGoBack();
        const isDone = await (canGoBack ? stack!.pop() : top.dismiss(undefined, 'backdrop'));
        const hasRefused = !isDone && this.shown().includes(top) && stack?.canGoBack() === canGoBack;

        // Earlier presses may have closed meanwhile what this one was to close: then it goes on from there.
        return isDone || hasRefused || this.closeTopOverlay();
    }

    private async closeMenus(): Promise<void> {
        const menus = document.querySelectorAll<HTMLIonPopoverElement | HTMLIonActionSheetElement>(MENUS);
        await Promise.all([...menus].map((menu) => menu.dismiss()));
    }

    private async present(
        page: CorePage,
        params: NavParams | undefined,
        options: CoreModalOptions,
    ): Promise<HTMLIonModalElement> {
        const controller = await this.controller();
        const modal = await controller.create({
            component: CoreModalShellComponent,
            componentProps: { page, params },
            cssClass: [
                options.cssClass,
                options.lateral && 'core-modal-lateral',
                options.beside && 'core-modal-beside',
                options.fullscreen && 'core-modal-fullscreen',
            ].filter((name): name is string => !!name),
            canDismiss: () => this.canLeave(modal),
            // It would take the focus of whatever is clicked on the page to its own first button, which closes it.
            focusTrap: !options.beside,
            ...(options.lateral ? { enterAnimation: modalLateralEnter, leaveAnimation: modalLateralLeave } : {}),
        });
        this.opened.add(modal);
        await modal.present();

        return modal;
    }

    private async canLeave(modal: HTMLElement): Promise<boolean> {
        return (await stacks.get(modal)?.canLeave()) ?? true;
    }
}
