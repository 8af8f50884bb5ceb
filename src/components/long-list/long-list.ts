import { NgTemplateOutlet } from '@angular/common';
import {
    afterNextRender,
    ChangeDetectionStrategy,
    Component,
    computed,
    contentChild,
    DestroyRef,
    effect,
    ElementRef,
    inject,
    Injector,
    input,
    signal,
    TemplateRef,
    untracked,
} from '@angular/core';

import { whenIdle } from '@singletons/idle';

import { CorePlaceKeeper } from './place-keeper';
import { CoreRowBlockDirective, followRows, ROWS_OF_BLOCK } from './row-blocks';

/** How many rows are made at once: enough for a large screen, few enough not to be felt, and a whole block, which is laid out once then. */
const SLICE = ROWS_OF_BLOCK;

/** How many lists are still being drawn, anywhere in the app. */
const growingLists = signal(0);

/** Whether the lists that scroll together with an element are whole. Where they end cannot be told before. */
export function areListsDrawn(element: Element): boolean {
    growingLists();

    return !(element.closest('ion-content') ?? document).querySelector('core-long-list[data-growing]');
}

/** The rows of a block. They are looked at again when something that they show has changed, and not whenever others are added. */
@Component({
    selector: 'core-long-list-rows',
    template: `
        @for (item of items(); track getKey()(item)) {
            <ng-container *ngTemplateOutlet="row(); context: { $implicit: item }" />
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [NgTemplateOutlet],
})
export class CoreLongListRowsComponent<Item> {
    readonly items = input.required<readonly Item[]>();
    readonly row = input.required<TemplateRef<{ $implicit: Item }>>();
    readonly getKey = input.required<(item: Item) => unknown>();
}

/**
 * Draws a list of any length without a pause: what the user sees first is there at once, the rest is made while the page is idle.
 * In the end all rows are there, so that searching the page and screen readers find them. The template inside it draws one.
 */
@Component({
    selector: 'core-long-list',
    template: `
        @for (block of blocks(); track block.id) {
            <core-long-list-rows [coreRowBlock]="block.rows.length" [items]="block.rows" [row]="row()" [getKey]="getKey()" />
        }
    `,
    // Where the list is drawn into something else, such as a table, so are its blocks.
    styles: ':host { display: block; } core-long-list-rows { display: inherit; }',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreLongListRowsComponent, CoreRowBlockDirective],
})
export class CoreLongListComponent<Item> {
    readonly items = input.required<readonly Item[]>();
    /** What tells an item from the others: one of its properties, or what a function says. Without it, only the same object is the same. */
    readonly trackBy = input<(keyof Item & string) | ((item: Item) => unknown)>();
    /** Place of the row that the user sees first. Those above it come later, and do not move it. */
    readonly start = input(0);

    protected readonly row = contentChild.required<TemplateRef<{ $implicit: Item }>>(TemplateRef, { descendants: false });
    protected readonly getKey = computed(() => {
        const trackBy = this.trackBy();

        return typeof trackBy === 'function' ? trackBy : (item: Item) => (trackBy ? item[trackBy] : item);
    });
    protected readonly blocks = followRows(
        () => this.items().slice(this.from(), this.to()),
        (item) => this.getKey()(item),
    );

    private readonly destroyRef = inject(DestroyRef);
    private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly injector = inject(Injector);
    private readonly from = signal(0);
    private readonly to = signal(0);
    private isGrowing = false;
    private scroller?: HTMLElement;

    constructor() {
        this.destroyRef.onDestroy(() => this.tellGrowing(false));
        if (!CSS.supports('overflow-anchor', 'auto')) {
            afterNextRender(() => this.keepPlace());
        }
        effect(() => {
            const start = Math.max(0, this.start());
            // Rows that are there stay: somebody may be writing in one.
            if (start < untracked(this.from) || start >= untracked(this.to)) {
                this.from.set(start);
                this.to.update((to) => Math.max(to, start + SLICE));
            }
        });
        effect(() => {
            if (this.to() < this.items().length || this.from() > 0) {
                untracked(() => void this.grow());
            }
        });
    }

    private async grow(): Promise<void> {
        if (this.isGrowing) {
            return;
        }
        this.tellGrowing(true);
        while (!this.destroyRef.destroyed && (this.to() < this.items().length || this.from() > 0)) {
            await whenIdle(100);
            if (this.destroyRef.destroyed) {
                return;
            }
            await (this.to() < this.items().length ? this.growDown() : this.growUp());
        }
        this.tellGrowing(false);
        // From now on rows only change their height, which browsers or the keeper see to.
        this.scroller?.style.removeProperty('overflow-anchor');
    }

    private keepPlace(): void {
        const content = this.host.closest('ion-content');
        if (content) {
            const keeper = new CorePlaceKeeper(this.host, content);
            this.destroyRef.onDestroy(() => keeper.stop());
        }
    }

    private tellGrowing(isGrowing: boolean): void {
        if (isGrowing !== this.isGrowing) {
            this.isGrowing = isGrowing;
            this.host.toggleAttribute('data-growing', isGrowing);
            growingLists.update((count) => count + (isGrowing ? 1 : -1));
        }
    }

    private growDown(): Promise<void> {
        this.to.update((to) => to + SLICE);

        return this.whenDrawn();
    }

    private async growUp(): Promise<void> {
        // Not every browser keeps the place when something comes above it, so this does, everywhere.
        const scroller = (this.scroller ??= await this.host.closest('ion-content')?.getScrollElement());
        scroller?.style.setProperty('overflow-anchor', 'none');
        const height = this.host.offsetHeight;
        this.from.update((from) => Math.max(0, from - SLICE));
        await this.whenDrawn();
        if (scroller) {
            scroller.scrollTop += this.host.offsetHeight - height;
        }
    }

    private whenDrawn(): Promise<void> {
        return new Promise((resolve) => {
            if (this.destroyRef.destroyed) {
                resolve();
            } else {
                afterNextRender({ read: () => resolve() }, { injector: this.injector });
            }
        });
    }
}
