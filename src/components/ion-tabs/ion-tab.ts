import {
    afterRenderEffect,
    ChangeDetectionStrategy,
    Component,
    computed,
    effect,
    ElementRef,
    inject,
    input,
    signal,
    untracked,
    viewChild,
} from '@angular/core';

import { NavController, NavParams } from '@navigation/nav-controller';
import type { CorePage } from '@navigation/pages';
import { CoreNavComponent } from '@navigation/nav';
import { readFlag } from '@singletons/flag';

import { CORE_ION_TAB, CoreIonTab, CoreIonTabsComponent } from './ion-tabs';

/** One tab of the main menu: a stack of pages of its own, made when the tab is first selected and kept from then on. */
@Component({
    selector: 'core-ion-tab',
    template: `
        @if (first(); as page) {
            <core-nav [root]="page.name" [rootParams]="page.params" [isSeen]="isSeen()" />
        }
    `,
    styles: `
        :host {
            display: block;
            position: absolute;
            inset: 0;
        }

        :host(.core-ion-tab-hidden) {
            display: none;
        }
    `,
    host: {
        role: 'tabpanel',
        '[id]': 'id',
        '[attr.aria-labelledby]': '"button-" + id',
        '[class.core-ion-tab-hidden]': '!isSelected()',
    },
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreNavComponent],
    providers: [{ provide: CORE_ION_TAB, useExisting: CoreIonTabComponent }],
})
export class CoreIonTabComponent implements CoreIonTab {
    readonly root = input<CorePage>();
    readonly rootParams = input<NavParams, NavParams | undefined>({}, { transform: (params) => params ?? {} });
    readonly tabTitle = input('');
    readonly tabIcon = input('');
    readonly tabBadge = input<string | number | undefined>('');
    readonly enabled = input(true, { transform: readFlag });
    readonly show = input(true, { transform: readFlag });

    readonly heldTitle = signal('');

    /** The first page as it was when the tab opened. A later one takes its place in `goToRoot`, once the user agreed. */
    protected readonly first = signal<{ name: CorePage; params: NavParams } | undefined>(undefined);

    private readonly tabs = inject(CoreIonTabsComponent);
    private readonly nav = viewChild(CoreNavComponent);
    private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    protected readonly isSeen = computed(() => this.isSelected() && !this.tabs.covered());

    readonly id = this.tabs.newTabId();

    constructor() {
        // A link from outside leads to a page that no tab stands for.
        effect(() => this.controller?.wayOut.set(this.show() ? undefined : () => this.tabs.leaveSelected()));
        afterRenderEffect(() => {
            if (this.show()) {
                this.heldTitle.set('');
            } else if (!this.isSelected()) {
                untracked(() => void this.holdPages());
            }
        });
    }

    get controller(): NavController | undefined {
        return this.nav()?.controller;
    }

    isSelected(): boolean {
        return this.tabs.selectedTab() === this;
    }

    /** Whether pages stand above the tab's first one. */
    isBelowRoot(): boolean {
        return (this.controller?.pages().length ?? 0) > 1;
    }

    isOpen(): boolean {
        return !!this.first();
    }

    mayRefuse(): boolean {
        return !!this.controller?.mayRefuse();
    }

    async canLeave(): Promise<boolean> {
        return (await this.controller?.canLeave()) ?? true;
    }

    close(): void {
        this.first.set(undefined);
        this.heldTitle.set('');
    }

    open(): void {
        const name = this.root();
        if (name && !this.first()) {
            this.first.set({ name, params: this.rootParams() });
        }
    }

    async openAbove(): Promise<void> {
        const root = this.root();
        if (root) {
            await this.controller?.push(root, this.rootParams());
        }
    }

    /** Back to the first page. It is made anew when another one, or something on it, was asked for since: that may have been left. */
    async goToRoot(animate: boolean): Promise<void> {
        const controller = this.controller;
        const root = this.root();
        if (!controller || !root) {
            return;
        }

        // Another first page may be on its way, which this one replaces.
        await controller.settled();
        const first = controller.pages()[0];
        const params = this.rootParams();
        const asksNothing = !Object.keys(params).length && !!first && !Object.keys(first.params).length;
        if (first?.name === root && (first.params === params || asksNothing)) {
            await controller.popToRoot({ animate });
        } else if (await controller.setRoot(root, params)) {
            // What the tab was kept for is gone.
            this.heldTitle.set('');
        }
    }

    private async holdPages(): Promise<void> {
        // One may still be on its way when another tab is chosen.
        await this.controller?.settled();
        const hasBegun = await this.controller?.hasBegun();
        if (!this.isSelected() && !this.show()) {
            this.heldTitle.set(hasBegun ? this.tabTitle() || this.readTitle() : '');
        }
    }

    /** What the innermost page on it is called. */
    private readTitle(): string {
        const titles = this.host.querySelectorAll('.ion-page:not(.ion-page-hidden) ion-title');

        return [...titles].findLast((title) => !title.closest('.ion-page-hidden'))?.textContent?.trim() || '…';
    }
}
