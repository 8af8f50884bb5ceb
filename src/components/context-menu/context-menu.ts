import { ChangeDetectionStrategy, Component, computed, ElementRef, inject, input, OnDestroy, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { PopoverController } from '@ionic/angular/popover-controller';
import { TranslateService } from '@ngx-translate/core';

import { NavController } from '@navigation/nav-controller';
import { CoreIconComponent } from '@components/icon/icon';
import { CORE_TAB } from '@components/tabs/tab-token';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreUtilsProvider } from '@providers/utils/utils';

import type { CoreContextMenuItemComponent } from './context-menu-item';
import { CoreContextMenuPopoverComponent } from './context-menu-popover';
import { showMenu } from './show-menu';

/**
 * A button that opens a menu; its entries stand inside it. Menus of what a page shows can hand their entries to the one in the
 * page's header, so that there is a single menu.
 */
@Component({
    selector: 'core-context-menu',
    template: `
        @if (!hideMenu()) {
            <ion-button
                fill="clear"
                aria-haspopup="menu"
                [attr.aria-expanded]="expanded()"
                [attr.aria-controls]="expanded() ? uniqueId : null"
                [attr.aria-label]="name()"
                (click)="showContextMenu($event)"
            >
                <core-icon slot="icon-only" [name]="icon() || 'more'" />
            </ion-button>
        }
        <ng-content />
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreIconComponent, IonButton],
})
export class CoreContextMenuComponent implements OnDestroy {
    readonly icon = input<string | undefined>('more');
    /** The heading of the open menu. */
    readonly title = input<string>();
    readonly ariaLabel = input<string | undefined>(undefined, { alias: 'aria-label' });

    readonly uniqueId = `core-context-menu-${inject(CoreUtilsProvider).getUniqueId('CoreContextMenuComponent')}`;
    /** The tab in whose pane the menu stands. Menus of different tabs stay apart. */
    readonly coreTab = inject(CORE_TAB, { optional: true });
    readonly expanded = signal(false);

    /** Its own entries and those of the menus merged into it, in the order in which they are shown. */
    readonly items = computed((): readonly CoreContextMenuItemComponent[] =>
        [...this.ownItems(), ...this.mergedMenus().flatMap((menu) => menu.items())].sort((a, b) => b.priority() - a.priority()),
    );
    protected readonly hideMenu = computed(() => !!this.parentContextMenu() || this.items().every((item) => item.hidden()));

    private readonly ownItems = signal<readonly CoreContextMenuItemComponent[]>([]);
    private readonly mergedMenus = signal<readonly CoreContextMenuComponent[]>([]);
    private readonly parentContextMenu = signal<CoreContextMenuComponent | undefined>(undefined);
    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly nav = inject(NavController, { optional: true });
    private readonly popovers = inject(PopoverController);
    private readonly translate = inject(TranslateService);
    private readonly instanceId = this.dom.storeInstanceByElement(
        inject<ElementRef<HTMLElement>>(ElementRef).nativeElement,
        this,
    );

    addItem(item: CoreContextMenuItemComponent): void {
        this.ownItems.update((items) => (items.includes(item) ? items : [...items, item]));
    }

    removeItem(item: CoreContextMenuItemComponent): void {
        this.ownItems.update((items) => items.filter((other) => other !== item));
    }

    /** Hands its entries, also those that come later, to another menu, and shows nothing itself. */
    mergeContextMenus(contextMenu: CoreContextMenuComponent): void {
        this.removeMergedItems();
        this.parentContextMenu.set(contextMenu);
        this.restoreMergedItems();
    }

    /** Takes the entries back out of the other menu. */
    removeMergedItems(): void {
        this.parentContextMenu()?.mergedMenus.update((menus) => menus.filter((menu) => menu !== this));
    }

    /** Puts the entries into the other menu again. */
    restoreMergedItems(): void {
        this.parentContextMenu()?.mergedMenus.update((menus) => (menus.includes(this) ? menus : [...menus, this]));
    }

    protected name(): string {
        return this.ariaLabel() || this.title() || this.translate.instant('core.displayoptions');
    }

    async showContextMenu(event: Event): Promise<void> {
        if (this.expanded()) {
            return;
        }
        this.expanded.set(true);
        try {
            const popover = await this.popovers.create({
                component: CoreContextMenuPopoverComponent,
                componentProps: { title: this.title(), items: this.items, id: this.uniqueId, navCtrl: this.nav ?? undefined },
                event,
                alignment: 'end',
                cssClass: 'core-context-menu-open',
                htmlAttributes: { role: 'dialog', 'aria-label': this.name() },
            });
            const item = await showMenu<CoreContextMenuItemComponent>(popover);
            item?.closed.next();
        } finally {
            this.expanded.set(false);
        }
    }

    ngOnDestroy(): void {
        this.removeMergedItems();
        this.dom.removeInstanceById(this.instanceId);
    }
}
