import { Directive, inject, input } from '@angular/core';

import { NavController } from '@navigation/nav-controller';
import { CoreSplitViewRef } from '@components/split-view/split-view-ref';

/** Opens the profile of a user. */
@Directive({ selector: '[core-user-link]', host: { '(click)': 'open($event)' } })
export class CoreUserLinkDirective {
    readonly userId = input<number>();
    /** The course in whose context the profile is shown. */
    readonly courseId = input<number>();

    private readonly nav = inject(NavController, { optional: true });
    private readonly splitView = inject(CoreSplitViewRef, { optional: true });

    protected open(event: Event): void {
        if (event.defaultPrevented) {
            return;
        }

        event.preventDefault();
        event.stopPropagation();
        const nav = this.splitView?.getMasterNav() ?? this.nav;
        void nav?.push('CoreUserProfilePage', { userId: this.userId(), courseId: this.courseId() });
    }
}
