import { ChangeDetectionStrategy, Component, inject, input, numberAttribute, OnDestroy } from '@angular/core';
import { outputFromObservable } from '@angular/core/rxjs-interop';
import { Subject } from 'rxjs';

import { flag, flagOnByDefault } from '@components/flag';
import type { CoreLinkAutoLogin } from '@directives/link-opener';

import { CoreContextMenuComponent } from './context-menu';

/** An entry of the context menu around it. The menu shows it; in its own place there is nothing. */
@Component({
    selector: 'core-context-menu-item',
    template: '',
    host: { hidden: '' },
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CoreContextMenuItemComponent implements OnDestroy {
    /** The text; it may hold simple HTML, of which only the words remain. */
    readonly content = input<string | undefined>('');
    /** Entries with a higher priority come first. */
    readonly priority = input(0, { transform: numberAttribute });
    readonly hidden = input(false, { transform: flag });
    /** The icon at the end. With `spinner` the entry is busy and cannot be chosen. */
    readonly iconAction = input<string>();
    /** The icon at the start. */
    readonly iconDescription = input<string>();
    readonly iconSlash = input(false, { transform: flag });
    /** The name of the icon at the start. */
    readonly ariaDescription = input<string>();
    /** The name of the entry, where its text alone does not tell. */
    readonly ariaAction = input<string>();
    readonly href = input<string>();
    /** Whether the app's own screens come first when the link is opened. */
    readonly captureLink = input<unknown>(false);
    readonly autoLogin = input<CoreLinkAutoLogin>('check');
    readonly closeOnClick = input(true, { transform: flagOnByDefault });
    readonly badge = input<string | number>();
    readonly badgeClass = input<string>();

    /** What the menu calls, and looks whether anybody listens. */
    readonly chosen = new Subject<() => void>();
    readonly closed = new Subject<void>();

    /** Hands on a function that closes the menu. */
    readonly action = outputFromObservable(this.chosen);
    /** The menu closed because of this entry. */
    readonly onClosed = outputFromObservable(this.closed);

    private readonly menu = inject(CoreContextMenuComponent);

    constructor() {
        this.menu.addItem(this);
    }

    ngOnDestroy(): void {
        this.menu.removeItem(this);
    }
}
