import {
    afterRenderEffect,
    ChangeDetectionStrategy,
    Component,
    CUSTOM_ELEMENTS_SCHEMA,
    effect,
    ElementRef,
    EnvironmentInjector,
    forwardRef,
    inject,
    Injector,
    input,
    OnDestroy,
    Type,
    untracked,
    viewChild,
} from '@angular/core';
import { defineCustomElement } from '@ionic/core/components/ion-nav.js';

import { CoreAppProvider } from '@providers/app';
import { CoreEventsProvider } from '@providers/events';

import { nextStep } from '@singletons/idle';

import { NAV_PAGE, NavChange, NavController, NavPage, NavParams, NavView } from './nav-controller';
import { CorePageHooks, CorePageHost } from './page-host';
import { CorePage, CorePages } from './pages';

/** What of the toolkit's view records is read here. */
interface ShownView {
    element?: HTMLElement;
    params?: { page: NavPage };
}

const ENTERING = ['ionViewWillEnter', 'ionViewDidEnter'] as const;
const LEAVING = ['ionViewWillLeave', 'ionViewDidLeave'] as const;

/** Shows one stack of pages, and gives it to the pages on it as their `NavController`. */
@Component({
    selector: 'core-nav',
    template: '<ion-nav #nav></ion-nav>',
    styles: `
        :host {
            display: block;
            position: absolute;
            inset: 0;
            contain: layout size style;
            /* Pages on their way in and out stay off what stands beside them. "clip" would keep lists from seeing what comes near. */
            overflow: hidden;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    schemas: [CUSTOM_ELEMENTS_SCHEMA],
    // The class of the stacks needs dialogs by a long way round, and these need this component: either may be there first.
    providers: [{ provide: forwardRef(() => NavController), useFactory: () => inject(CoreNavComponent).controller }],
})
export class CoreNavComponent implements NavView, OnDestroy {
    /** The first page; another name, or other parameters, set a new root. */
    readonly root = input<CorePage>();
    readonly rootParams = input<NavParams>({});
    /** Whether people see the stack. Its pages are told as if another page covered them, or left again. */
    readonly isSeen = input(true);

    readonly controller = new NavController(
        this,
        (name) => this.load(name),
        inject(NavController, { optional: true, skipSelf: true }) ?? undefined,
        inject(NAV_PAGE, { optional: true }) ?? undefined,
    );

    private readonly pages = inject(CorePages);
    private readonly events = inject(CoreEventsProvider);
    private readonly injector = inject(Injector);
    private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly pageHost = new CorePageHost(inject(EnvironmentInjector));
    private readonly element = viewChild.required<ElementRef<HTMLIonNavElement>>('nav');
    private readonly elements = new Map<NavPage, HTMLElement>();
    private wasSeen = true;
    private isTelling = false;

    constructor() {
        defineCustomElement();
        inject(CoreAppProvider).countBackSteps(this.controller.backSteps);
        for (const name of [...ENTERING, ...LEAVING]) {
            // What moves out of sight is neither entered nor left.
            this.host.addEventListener(
                name,
                (event) => !this.wasSeen && !this.isTelling && event.stopImmediatePropagation(),
                true,
            );
        }
        afterRenderEffect(() => {
            const isSeen = this.isSeen();
            untracked(() => this.tellPage(isSeen));
        });

        effect(() => {
            const root = this.root();
            const params = this.rootParams();
            if (root) {
                void this.controller.setRoot(root, params);
            }
        });
    }

    instanceOf(page: NavPage): CorePageHooks | undefined {
        return this.pageHost.instanceOf(this.elements.get(page));
    }

    update(page: NavPage): void {
        this.pageHost.setInputs(this.elements.get(page), page.params);
    }

    isVisible(): boolean {
        return this.host.isConnected && this.host.getClientRects().length > 0;
    }

    async show({ removeStart, removeCount, insertStart, insert, options }: NavChange): Promise<boolean> {
        const nav = await this.ready();
        const opts = {
            ...(options.animate === undefined ? {} : { animated: options.animate }),
            ...(options.direction ? { direction: options.direction } : {}),
            ...(options.animation ? { animationBuilder: options.animation } : {}),
        };
        const views = insert?.map(({ page, component }) => ({ component, componentProps: { page } }));

        let done: boolean;
        if (views && removeCount) {
            done = await nav.setPages(views as never, opts);
        } else if (views) {
            done = await nav.insertPages(insertStart!, views as never, opts);
        } else {
            done = await nav.removeIndex(removeStart!, removeCount, opts);
        }
        await this.readStack(nav);

        return done;
    }

    ngOnDestroy(): void {
        this.controller.destroy();
        this.pageHost.destroy();
    }

    private tellPage(isSeen: boolean): void {
        if (isSeen === this.wasSeen) {
            return;
        }
        this.wasSeen = isSeen;
        const active = this.controller.active();
        this.isTelling = true;
        for (const name of isSeen ? ENTERING : LEAVING) {
            this.elements.get(active!)?.dispatchEvent(new CustomEvent(name));
        }
        this.isTelling = false;
    }

    /** Few of those who open a page hear that it failed, and what the user tapped would seem to do nothing. */
    private async load(name: string): Promise<Type<unknown>> {
        try {
            await nextStep();

            return await this.pages.load(name);
        } catch (error) {
            if (!this.pages.has(name)) {
                throw error;
            }
            this.events.trigger(CoreEventsProvider.PAGE_NOT_FETCHED);
            throw Object.assign(error as Error, { isTreated: true });
        }
    }

    private async ready(): Promise<HTMLIonNavElement> {
        const nav = this.element().nativeElement;
        if (!nav.delegate) {
            nav.delegate = {
                attachViewToDom: (container, component, props, cssClasses) =>
                    this.attach(container, component, props as { page: NavPage }, cssClasses),
                removeViewFromDom: async (_container, element) => this.pageHost.detach(element),
            };
            nav.addEventListener('ionNavDidChange', () => void this.readStack(nav));
            // The toolkit's own gesture would go past the question whether the page may be left, by all that it holds now.
            for (const event of ['touchstart', 'mousedown']) {
                this.host.addEventListener(event, () => (nav.swipeGesture = this.mayBeSwiped()), {
                    capture: true,
                    passive: true,
                });
            }
        }
        await nav.componentOnReady?.();

        return nav;
    }

    private async attach(
        container: HTMLElement,
        component: Type<unknown>,
        { page }: { page: NavPage },
        cssClasses?: string[],
    ): Promise<HTMLElement> {
        const injector = Injector.create({
            parent: this.injector,
            providers: [
                { provide: NavController, useValue: this.controller },
                { provide: NAV_PAGE, useValue: page },
            ],
        });
        const element = await this.pageHost.attach(container, component, page.params, injector, cssClasses);
        this.elements.set(page, element);

        return element;
    }

    private async readStack(nav: HTMLIonNavElement): Promise<void> {
        const length = await nav.getLength();
        const views = (await Promise.all(Array.from({ length }, (_, index) => nav.getByIndex(index)))) as (
            ShownView | undefined
        )[];
        const pages = views.flatMap((view) => (view?.params ? [view.params.page] : []));

        for (const page of this.elements.keys()) {
            if (!pages.includes(page)) {
                this.elements.delete(page);
            }
        }
        this.controller.setShown(pages);
    }

    private mayBeSwiped(): boolean {
        const isOnIphone = document.documentElement.getAttribute('mode') === 'ios';

        return isOnIphone && this.controller.canGoBack() && !this.controller.mayRefuse();
    }
}
