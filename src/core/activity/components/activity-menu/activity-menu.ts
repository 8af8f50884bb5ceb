import { ChangeDetectionStrategy, Component, ElementRef, inject, input, Signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreContextMenuComponent } from '@components/context-menu/context-menu';
import { CoreContextMenuItemComponent } from '@components/context-menu/context-menu-item';
import { CoreNavBarButtonsComponent } from '@components/navbar-buttons/navbar-buttons';

import type { CoreCourseContextMenuScreen } from '@core/course/downloads/context-menu';
import { CoreExternalContentTreatment } from '@directives/external-content-treatment';
import { CoreHasContentPipe } from '@pipes/has-content';

/** What the menu shows of an activity's screen, and does there. Entries of what a screen lacks are not there. */
export interface CoreCourseActivityMenuScreen extends CoreCourseContextMenuScreen {
    readonly externalUrl: Signal<string>;
    readonly description: Signal<string>;
    readonly blog?: Signal<boolean>;
    readonly refreshIcon: Signal<string>;
    /** Whether something waits to be sent. */
    readonly hasOffline?: Signal<boolean>;
    readonly isOnline?: Signal<boolean>;
    readonly syncIcon?: Signal<string>;
    expandDescription(): void;
    gotoBlog?(): void;
    // `done` closes the menu.
    doRefresh(refresher?: undefined, done?: () => void, showErrors?: boolean): Promise<void>;
    prefetch(done: () => void): void;
    removeFiles(done: () => void): void;
}

/** The menu of an activity, in the header of its page. */
@Component({
    selector: 'core-course-activity-menu',
    templateUrl: './activity-menu.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreHasContentPipe,
        CoreContextMenuComponent,
        CoreContextMenuItemComponent,
        CoreNavBarButtonsComponent,
        TranslatePipe,
    ],
})
export class CoreCourseActivityMenuComponent {
    readonly screen = input.required<CoreCourseActivityMenuScreen>();
    readonly canRefresh = input(true);
    readonly canDownload = input(true);
    readonly canRemove = input(true);

    private readonly externalContent = inject(CoreExternalContentTreatment);
    private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

    /** As whoever pulls the page down. */
    protected async refresh(done: () => void): Promise<void> {
        const page = this.host.parentElement!;
        await this.screen().doRefresh(undefined, done);
        await this.externalContent.renew(page);
    }
}
