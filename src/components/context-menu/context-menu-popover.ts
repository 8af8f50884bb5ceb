import { NgTemplateOutlet } from '@angular/common';
import { ChangeDetectionStrategy, Component, ElementRef, inject, input, Signal, signal } from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonSpinner } from '@ionic/angular/ion-spinner';

import type { NavController } from '@navigation/nav-controller';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreLinkOpener } from '@directives/link-opener';
import { CoreUtilsProvider } from '@providers/utils/utils';

import type { CoreContextMenuItemComponent } from './context-menu-item';

/** The open context menu. It follows its entries while they change. */
@Component({
    selector: 'core-context-menu-popover',
    templateUrl: './context-menu-popover.html',
    styleUrl: './context-menu-popover.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreFormatTextDirective, CoreIconComponent, IonBadge, IonSpinner, NgTemplateOutlet],
})
export class CoreContextMenuPopoverComponent {
    readonly title = input<string>();
    readonly items = input<Signal<readonly CoreContextMenuItemComponent[]>>(signal([]));
    readonly id = input<string>();
    /** The stack on which links open. */
    readonly navCtrl = input<NavController>();

    private readonly links = inject(CoreLinkOpener);
    private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly utils = inject(CoreUtilsProvider);

    protected async itemClicked(event: Event, item: CoreContextMenuItemComponent): Promise<void> {
        const close = () => this.closeMenu(item);
        if (item.chosen.observed) {
            event.preventDefault();
            event.stopPropagation();
            if (item.iconAction() === 'spinner') {
                return;
            }
            if (item.closeOnClick()) {
                close();
            }
            item.chosen.next(close);

            return;
        }

        if (item.closeOnClick() && (item.href() || item.closed.observed)) {
            close();
        }
        if (item.href()) {
            await this.links.click(event, event.currentTarget as HTMLElement, {
                capture: this.utils.isTrueOrOne(item.captureLink()),
                autoLogin: item.autoLogin(),
                navCtrl: this.navCtrl(),
            });
        }
    }

    /** An entry may be done long after the menu was left: what else lies open by then stays. */
    protected closeMenu(item?: CoreContextMenuItemComponent): void {
        void this.host.closest('ion-popover')?.dismiss(item);
    }

    /** Arrow keys move through the entries, as in every menu. */
    protected moveFocus(event: Event, to: 'next' | 'previous' | 'first' | 'last'): void {
        const entries = [...(event.currentTarget as HTMLElement).querySelectorAll<HTMLElement>('[role=menuitem]')];
        const index = entries.indexOf(document.activeElement as HTMLElement);
        const target = {
            next: entries[index + 1] ?? entries[0],
            previous: entries.at(index < 0 ? -1 : index - 1),
            first: entries[0],
            last: entries.at(-1),
        }[to];
        target?.focus();
        event.preventDefault();
    }
}
