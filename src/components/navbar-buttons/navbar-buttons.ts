import {
    afterNextRender,
    ChangeDetectionStrategy,
    Component,
    computed,
    DestroyRef,
    effect,
    ElementRef,
    inject,
    input,
    OnDestroy,
    signal,
} from '@angular/core';

import { CoreContextMenuComponent } from '@components/context-menu/context-menu';
import { flag } from '@components/flag';
import { CORE_TAB } from '@components/tabs/tab-token';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

const HIDDEN_CLASS = 'core-navbar-button-hidden';
/** That of the page itself, not of one inside it. */
const HEADER = [
    ':scope > ion-header',
    ':scope > core-header > ion-header',
    ':scope > core-page > core-header > ion-header',
].join();
const RETRIES = 5;
const RETRY_DELAY = 200;

/**
 * Puts its buttons into the header of the page around it, and hands the entries of its context menu to the one there. Mark it with
 * `start` or `end` for the group of buttons, and with `prepend` to come before what is there.
 */
@Component({
    selector: 'core-navbar-buttons',
    // A plain element: the toolkit's hides what it holds from scripts until it is drawn.
    template: '<div><ng-content /></div>',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CoreNavBarButtonsComponent implements OnDestroy {
    readonly hidden = input(false, { transform: flag });

    private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly tab = inject(CORE_TAB, { optional: true });
    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreNavBarButtonsComponent');
    private readonly instanceId = this.dom.storeInstanceByElement(this.host, this);

    private readonly forceHidden = signal(false);
    /** Buttons of a tab that is not selected are away too. */
    private readonly isAway = computed(() => this.hidden() || this.forceHidden() || (!!this.tab && !this.tab.isSelected()));
    private readonly movedChildren = signal<readonly Node[]>([]);
    private mergedContextMenu?: CoreContextMenuComponent;
    private readonly destroyRef = inject(DestroyRef);

    constructor() {
        afterNextRender(() => void this.moveToHeader());
        effect(() => this.showHideAllElements(this.isAway()));
    }

    /** Hides the buttons whatever `hidden` says, until told otherwise. */
    forceHide(value: boolean): void {
        this.forceHidden.set(value);
    }

    ngOnDestroy(): void {
        this.dom.removeInstanceById(this.instanceId);
        this.mergedContextMenu?.removeMergedItems();
        for (const node of this.movedChildren()) {
            (node as ChildNode).remove();
        }
    }

    private async moveToHeader(): Promise<void> {
        const header = await this.searchHeader();
        if (this.destroyRef.destroyed) {
            return;
        }
        if (!header) {
            this.logger.warn('Header not found.');

            return;
        }

        const slot = ['start', 'end'].find((name) => this.host.hasAttribute(name));
        const selector = `ion-buttons${slot ? `[slot="${slot}"]` : ''}`;
        const group = header.querySelector<HTMLElement>(selector);
        if (!group) {
            this.logger.warn(`The header has no group of buttons for these: ${selector}`);

            return;
        }

        this.mergeContextMenus(group);
        const children = this.dom.moveChildren(this.host.firstElementChild!, group, this.host.hasAttribute('prepend'));
        this.movedChildren.set(children);
        for (const node of children) {
            // Drawn while they stood in the page, where buttons are filled. Templates of sites leave it to the toolkit.
            if (node instanceof HTMLElement && node.matches('ion-button:not([fill])')) {
                node.setAttribute('fill', 'clear');
            }
        }
    }

    /** The header of the innermost page around it that shows one. Pages may still be on their way into the document. */
    private async searchHeader(): Promise<HTMLElement | undefined> {
        for (let retries = 0; !this.destroyRef.destroyed; retries++) {
            let page = this.host.parentElement?.closest('.ion-page');
            while (page) {
                const header = page.querySelector<HTMLElement>(HEADER);
                if (header && getComputedStyle(header).display !== 'none') {
                    return header;
                }
                page = page.parentElement?.closest('.ion-page');
            }
            if (retries >= RETRIES) {
                return undefined;
            }
            await new Promise((resolve) => setTimeout(resolve, RETRY_DELAY));
        }

        return undefined;
    }

    private mergeContextMenus(group: HTMLElement): void {
        const [headerMenu, ownMenu] = [group, this.host].map((container) =>
            this.dom.getInstanceByElement<CoreContextMenuComponent>(container.querySelector('core-context-menu')),
        );
        if (headerMenu && ownMenu && headerMenu.coreTab === ownMenu.coreTab) {
            this.mergedContextMenu = ownMenu;
            ownMenu.mergeContextMenus(headerMenu);
        }
    }

    private showHideAllElements(hide: boolean): void {
        for (const node of this.movedChildren()) {
            if (node instanceof HTMLElement) {
                node.classList.toggle(HIDDEN_CLASS, hide);
            }
        }
        if (hide) {
            this.mergedContextMenu?.removeMergedItems();
        } else {
            this.mergedContextMenu?.restoreMergedItems();
        }
    }
}
