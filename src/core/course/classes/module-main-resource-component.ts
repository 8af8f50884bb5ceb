import { DestroyRef, Directive, inject, input, OnInit, output, signal } from '@angular/core';

import type { CorePackageStatus } from '@core/constants';
import { CoreEventObserver } from '@providers/events';

import { CoreCourseContextMenuScreen } from '../providers/helper/context-menu';
import { CoreCourseModuleMainComponent } from '../providers/module-handler';
import { CoreCourseModuleData } from '../providers/records';

function notBuilt(..._args: unknown[]): never {
    throw new Error('Not built yet.');
}

/** What came of downloading a resource before it is shown. */
export interface CoreCourseResourceDownloadResult {
    /** Whether some of it could not be downloaded. It may be shown all the same. */
    failed: boolean;
    error?: unknown;
}

/**
 * Base of the main screens of resources, and of activities without work that is done offline. A screen sets `component`, loads its
 * data in `fetchContent`, makes it old in `invalidateContent`, and starts the first load in `ngOnInit`.
 */
@Directive()
export abstract class CoreCourseModuleMainResourceComponent
    implements CoreCourseModuleMainComponent, CoreCourseContextMenuScreen, OnInit
{
    readonly module = input<CoreCourseModuleData>();
    readonly courseId = input.required<number>();
    /** Gives the activity's record, or the module, whenever it was loaded. */
    readonly dataRetrieved = output<unknown>();

    readonly loaded = signal(false);
    readonly description = signal('');
    readonly externalUrl = signal('');
    readonly refreshIcon = signal('spinner');
    /** Whether the site has blogs. */
    readonly blog = signal(false);

    // Kept current by `fillContextMenu`.
    readonly size = signal<string | 0>(0);
    readonly prefetchStatus = signal<CorePackageStatus | undefined>(undefined);
    readonly prefetchStatusIcon = signal('');
    readonly prefetchText = signal('');
    contextMenuStatusObserver?: CoreEventObserver;
    contextFileStatusObserver?: CoreEventObserver;

    /** Component under which the activity stores its files and data. */
    abstract readonly component: string;
    componentId?: number;
    siteId = '';
    isDestroyed = false;
    isCurrentView = false;

    /** Shown when loading fails without a message. */
    protected fetchContentDefaultError = 'core.course.errorgetmodule';
    protected currentStatus?: CorePackageStatus;
    protected statusObserver?: CoreEventObserver;

    constructor() {
        inject(DestroyRef).onDestroy(() => (this.isDestroyed = true));
    }

    /** Screens that override this call it first. */
    ngOnInit(): void {
        notBuilt();
    }

    ionViewDidEnter(): void {
        this.isCurrentView = true;
    }

    ionViewDidLeave(): void {
        this.isCurrentView = false;
    }

    doRefresh(refresher?: { complete(): unknown }, done?: () => void, showErrors = false): Promise<void> {
        return notBuilt(refresher, done, showErrors);
    }

    protected refreshContent(sync = false, showErrors = false): Promise<void> {
        return notBuilt(sync, showErrors);
    }

    /** Never fails: a failure is shown. */
    protected loadContent(refresh?: boolean): Promise<void> {
        return notBuilt(refresh);
    }

    /** Makes the activity's data old. */
    protected async invalidateContent(): Promise<unknown> {
        return undefined;
    }

    /** Loads the activity's data and shows it. Ends with `fillContextMenu`, whatever came of it. */
    protected async fetchContent(_refresh?: boolean): Promise<unknown> {
        return undefined;
    }

    /** Called when the module's download status is known, and whenever it changes. */
    protected showStatus(_status: CorePackageStatus, _previousStatus?: CorePackageStatus): void {}

    /** Has `showStatus` called from now on. */
    protected setStatusListener(): Promise<void> {
        return notBuilt();
    }

    protected downloadResourceIfNeeded(
        refresh?: boolean,
        contentsAlreadyLoaded?: boolean,
    ): Promise<CoreCourseResourceDownloadResult> {
        return notBuilt(refresh, contentsAlreadyLoaded);
    }

    protected getErrorDownloadingSomeFilesMessage(error: unknown, multiLine = false): string {
        return notBuilt(error, multiLine);
    }

    protected fillContextMenu(refresh = false): Promise<void> {
        return notBuilt(refresh);
    }

    // What the context menu does. `done` closes it.

    prefetch(done?: () => void): void {
        notBuilt(done);
    }

    removeFiles(done?: () => void): void {
        notBuilt(done);
    }

    expandDescription(): void {
        notBuilt();
    }

    gotoBlog(event?: Event): Promise<void> {
        return notBuilt(event);
    }

    protected isPrefetched(): boolean {
        return notBuilt();
    }
}
