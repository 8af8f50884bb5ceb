import { computed, DestroyRef, inject, InjectionToken, signal, Signal, Type, untracked } from '@angular/core';
import type { AnimationBuilder } from '@ionic/angular';

import { CorePageHooks, CorePagePart, toPagePart } from './page-host';
import type { CorePage, CorePageLink, CorePageParams } from './pages';

/** The detail of what a page is told when an item inside it covers its list, or uncovers it: the page itself stays where it is. */
export const COVER = 'cover';

export type NavParams = Record<string, unknown>;

/** One page on a stack. Its identity is the record itself: the same page may stand on a stack several times. */
export interface NavPage {
    readonly name: string;
    readonly params: NavParams;
}

/** The record of the page that injects it. */
export const NAV_PAGE = new InjectionToken<NavPage>('The page on the stack that a component belongs to');

export interface NavOptions {
    /** Whether the change is animated. Default true, but false for a new root. */
    animate?: boolean;
    direction?: 'forward' | 'back';
    animation?: AnimationBuilder;
}

/** What a stack needs of the element that shows its pages. */
export interface NavView {
    /** Puts these pages on the stack; pages already there are kept alive. */
    show(change: NavChange): Promise<boolean>;
    instanceOf(page: NavPage): CorePageHooks | undefined;
    /** Hands other parameters to a page that stays. */
    update(page: NavPage): void;
    isVisible(): boolean;
}

export interface NavChange {
    removeStart?: number;
    removeCount?: number;
    insertStart?: number;
    insert?: { page: NavPage; component: Type<unknown> }[];
    options: NavOptions;
}

/**
 * One stack of pages. Each main tab has its own and a split view holds one more; a page injects the stack it stands on.
 *
 * Every way out of a page (header, device, swipe, code) comes through here, and none takes it if the page refuses to be left.
 */
export class NavController {
    readonly pages: Signal<readonly NavPage[]>;
    readonly active: Signal<NavPage | undefined>;
    readonly canGoBack: Signal<boolean>;
    readonly isTransitioning: Signal<boolean>;
    /** How often people can go back here, also from a page that is still on its way. */
    readonly backSteps: Signal<number>;
    /** The way back from the first page, where no button of the app leads away from the stack. */
    readonly wayOut = signal<(() => Promise<void>) | undefined>(undefined);

    private readonly stack = signal<readonly NavPage[]>([]);
    private readonly running = signal(0);
    private readonly children = new Set<NavController>();
    private readonly parts = new WeakMap<NavPage, Set<CorePagePart>>();
    private queue: Promise<unknown> = Promise.resolve();
    /** The pages on their way out. */
    private leaving: readonly NavPage[] = [];
    private readonly opening = signal<{ page: NavPage; result: Promise<boolean> } | undefined>(undefined);

    constructor(
        private readonly view: NavView,
        private readonly loadPage: (name: string) => Promise<Type<unknown>>,
        readonly parent?: NavController,
        /** The page of the parent that holds this stack. */
        private readonly place?: NavPage,
    ) {
        this.pages = this.stack.asReadonly();
        this.active = computed(() => this.stack().at(-1));
        this.canGoBack = computed(() => this.stack().length > 1);
        this.isTransitioning = computed(() => this.running() > 0);
        this.backSteps = computed(() => Math.max(this.stack().length - 1, 0) + (this.opening() ? 1 : 0));
        parent?.children.add(this);
    }

    /**
     * Opens a page on top. Resolves to false when the page below refused to be left. A second tap, while the page is still on its
     * way, does not open it twice, nor does a link to the page that is shown already.
     */
    push<Page extends CorePage>(name: Page, params?: CorePageParams<Page>, options: NavOptions = {}): Promise<boolean> {
        const page = { name, params: params ?? {} };
        const other = untracked(this.opening);
        if (other && isSamePage(other.page, page)) {
            return other.result;
        }

        const result = this.run(async () => {
            const active = this.active();
            if (active && isSamePage(active, page)) {
                return true;
            }
            const component = await this.loadPage(name);

            return this.change({ insertStart: -1, insert: [{ page, component }], options });
        });
        const opening = { page, result };
        this.opening.set(opening);
        const forget = () => this.opening.update((latest) => (latest === opening ? undefined : latest));
        result.then(forget, forget);

        return result;
    }

    /** Goes back one page. Resolves to false when there is none, or the page refused to be left. */
    pop(options: NavOptions = {}): Promise<boolean> {
        return this.run(async () => {
            const length = this.stack().length;

            return length > 1 && this.change({ removeStart: length - 1, removeCount: 1, options });
        });
    }

    /** Goes back from a page to the one below it, and does nothing once the page is gone: a second tap leads no further. */
    async leave(page: NavPage, options: NavOptions = {}): Promise<boolean> {
        const wayOut = this.stack()[0] === page && !this.isLeaving(page) ? this.wayOut() : undefined;
        if (wayOut) {
            await wayOut();

            return true;
        }

        return this.run(async () => {
            const pages = this.stack();
            const index = pages.indexOf(page);

            return index > 0 && this.change({ removeStart: index, removeCount: pages.length - index, options });
        });
    }

    /**
     * Has a page go that is done with. Whoever has gone on from it meanwhile stays where they are. Beside a list there is nothing to go
     * back to, so its place is empty then.
     */
    async close(page: NavPage): Promise<boolean> {
        // They may be about to come back to it.
        await this.queue;
        if (this.stack().slice(0, -1).includes(page)) {
            return this.remove(page);
        }

        return (await this.leave(page)) || (this.stack()[0] === page && this.setRoot('CoreSplitViewPlaceholderPage'));
    }

    /** Goes back to a page further down: the record itself, its place from 0, or the topmost of a name. */
    popTo(target: NavPage | number | string, options: NavOptions = {}): Promise<boolean> {
        return this.run(async () => {
            const pages = this.stack();
            const index = this.indexOf(target);

            return (
                index >= 0 &&
                (index === pages.length - 1 ||
                    this.change({ removeStart: index + 1, removeCount: pages.length - 1 - index, options }))
            );
        });
    }

    /** Gives a page on the stack other parameters; what is not among them stays. */
    update(page: NavPage, params: NavParams): void {
        Object.assign(page.params, params);
        this.view.update(page);
    }

    popToRoot(options: NavOptions = {}): Promise<boolean> {
        return this.popTo(0, options);
    }

    /** Replaces the whole stack by one page. */
    setRoot<Page extends CorePage>(name: Page, params?: CorePageParams<Page>, options: NavOptions = {}): Promise<boolean> {
        return this.setPages([{ name, params } as CorePageLink], options);
    }

    /** Replaces the whole stack; the last page is the one shown. */
    setPages(pages: readonly CorePageLink[], options: NavOptions = {}): Promise<boolean> {
        return this.run(async () => {
            const insert = await this.prepare(pages);
            const length = this.stack().length;

            return this.change({
                ...(length ? { removeStart: 0, removeCount: length } : {}),
                insertStart: 0,
                insert,
                options: { animate: false, ...options },
            });
        });
    }

    /** Puts a page into the stack, below what is shown unless the place is the top. */
    insert<Page extends CorePage>(
        index: number,
        name: Page,
        params?: CorePageParams<Page>,
        options: NavOptions = {},
    ): Promise<boolean> {
        const page = { name, params } as CorePageLink;

        return this.run(async () => this.change({ insertStart: index, insert: await this.prepare([page]), options }));
    }

    /** Takes pages out of the stack. The last one left cannot be removed. */
    remove(target: NavPage | number | string, count = 1, options: NavOptions = {}): Promise<boolean> {
        return this.run(async () => {
            const index = this.indexOf(target);
            const removeCount = Math.min(count, this.stack().length - index);

            return index >= 0 && removeCount < this.stack().length && this.change({ removeStart: index, removeCount, options });
        });
    }

    /** The page on a stack below another one. */
    getPrevious(page: NavPage | undefined = this.active()): NavPage | undefined {
        return page && this.stack()[this.stack().indexOf(page) - 1];
    }

    /** The innermost stack on screen: where a press of the device's back button goes first. */
    getActiveChild(): NavController {
        for (const child of this.children) {
            if (child.view.isVisible()) {
                return child.getActiveChild();
            }
        }

        return this;
    }

    /** Completes when the changes asked for so far are done. */
    async settled(): Promise<void> {
        await this.queue;
        await Promise.all(this.getParts().map((part) => part.settled?.()));
    }

    /** Has a part of a page decide with it whether people may leave. Gives the operation that ends that. */
    hold(page: NavPage, part: CorePagePart): () => void {
        const parts = this.parts.get(page) ?? new Set();
        this.parts.set(page, parts.add(part));

        return () => parts.delete(part);
    }

    /** Whether the page on top agrees to be left, or covered by another one, with all that it holds. */
    async canLeave(isCovered = false): Promise<boolean> {
        for (const part of this.getParts()) {
            if (!(await part.canLeave(isCovered))) {
                return false;
            }
        }

        return true;
    }

    /** Whether a page, or the one around it, has agreed to be taken away, and only slides out. */
    isLeaving(page: NavPage): boolean {
        return this.leaving.includes(page) || (!!this.place && !!this.parent?.isLeaving(this.place));
    }

    /**
     * Whether the page on top may refuse to be left, so that a gesture must not start to take it away. While another one comes, nobody
     * knows.
     */
    mayRefuse(): boolean {
        return this.isTransitioning() || this.getParts().some((part) => part.mayRefuse());
    }

    /** Whether any page, also on the stacks that pages hold, has something that would go with it. */
    async hasBegun(): Promise<boolean> {
        const parts = new Set([...this.stack().flatMap((page) => this.getParts(page)), ...this.children]);

        return (await Promise.all([...parts].map((part) => part.hasBegun()))).includes(true);
    }

    /** Called by the view when its pages changed. */
    setShown(pages: readonly NavPage[]): void {
        const now = this.stack();
        if (pages.length !== now.length || pages.some((page, index) => page !== now[index])) {
            this.stack.set(pages);
        }
    }

    destroy(): void {
        this.parent?.children.delete(this);
    }

    /** A page, and what it holds. */
    private getParts(page = this.active()): CorePagePart[] {
        return page ? [toPagePart(() => this.view.instanceOf(page)), ...(this.parts.get(page) ?? [])] : [];
    }

    private indexOf(target: NavPage | number | string): number {
        const pages = this.stack();
        if (typeof target === 'number') {
            return target < pages.length ? target : -1;
        }

        return typeof target === 'string' ? pages.findLastIndex((page) => page.name === target) : pages.indexOf(target);
    }

    private prepare(pages: readonly CorePageLink[]): Promise<{ page: NavPage; component: Type<unknown> }[]> {
        return Promise.all(
            pages.map(async ({ name, params }) => ({
                page: { name, params: params ?? {} },
                component: await this.loadPage(name),
            })),
        );
    }

    private async change(change: NavChange): Promise<boolean> {
        const pages = this.stack();
        const { length } = pages;
        const { removeStart = 0, removeCount = 0 } = change;
        const removesTop = removeCount > 0 && removeStart + removeCount === length;
        const coversTop = !!change.insert && (change.insertStart! < 0 || change.insertStart! >= length);
        if (length && (removesTop || coversTop) && !(await this.canLeave(!removesTop))) {
            return false;
        }

        this.leaving = pages.slice(removeStart, removeStart + removeCount);
        try {
            return await this.view.show(change);
        } finally {
            this.leaving = [];
        }
    }

    /** Changes run one after the other, each on the stack that the one before left. */
    private run(operation: () => Promise<boolean>): Promise<boolean> {
        this.running.update((count) => count + 1);
        const result = this.queue.then(operation).finally(() => this.running.update((count) => count - 1));
        this.queue = result.catch(() => undefined);

        return result;
    }
}

/** Has a part of a page decide with it whether people may leave, for as long as the part lives. To be called where that is made. */
export function holdPage(part: CorePagePart): void {
    const page = inject(NAV_PAGE, { optional: true });
    const release = page && inject(NavController, { optional: true })?.hold(page, part);
    inject(DestroyRef).onDestroy(() => release?.());
}

export function isSamePage(a: NavPage, b: NavPage): boolean {
    const names = Object.keys(a.params);

    return (
        a.name === b.name &&
        names.length === Object.keys(b.params).length &&
        names.every((name) => Object.is(a.params[name], b.params[name]))
    );
}
