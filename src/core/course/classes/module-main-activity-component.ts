import { Directive, input, signal } from '@angular/core';

import { CoreCourseModuleMainResourceComponent } from './module-main-resource-component';

function notBuilt(..._args: unknown[]): never {
    throw new Error('Not built yet.');
}

/**
 * Base of the main screens of activities in which users work offline too. It sends that work when the screen is opened or
 * refreshed. A screen starts its first load with `loadContent(false, true)`.
 */
@Directive()
export abstract class CoreCourseModuleMainActivityComponent<SyncResult = unknown> extends CoreCourseModuleMainResourceComponent {
    /** The group whose data is shown first. */
    readonly group = input<number>();

    readonly isOnline = signal(true);
    /** Whether something waits to be sent. */
    readonly hasOffline = signal(false);
    readonly syncIcon = signal('spinner');
    /** The type's name as users know it. */
    readonly moduleName = signal('');

    /** Event that tells what an automatic synchronisation sent. */
    protected syncEventName?: string;

    /** Whether that event is about the activity on screen. */
    protected isRefreshSyncNeeded(_syncEventData: unknown): boolean {
        return false;
    }

    protected autoSyncEventReceived(syncEventData: unknown): void {
        notBuilt(syncEventData);
    }

    protected showLoadingAndFetch(sync = false, showErrors = false): Promise<void> {
        return notBuilt(sync, showErrors);
    }

    protected showLoadingAndRefresh(sync = false, showErrors = false): Promise<void> {
        return notBuilt(sync, showErrors);
    }

    /** @param sync Whether to call `syncActivity` first, and to read what is shown again if that gives true. */
    protected override async fetchContent(_refresh = false, _sync = false, _showErrors = false): Promise<unknown> {
        return undefined;
    }

    protected override loadContent(refresh?: boolean, sync = false, showErrors = false): Promise<void> {
        return notBuilt(refresh, sync, showErrors);
    }

    /** Sends what waits of the activity on screen. */
    protected abstract sync(): Promise<SyncResult>;

    /** Whether that changed anything. */
    protected hasSyncSucceed(_result: SyncResult): boolean {
        return true;
    }

    /** Never fails. Gives whether anything changed. */
    protected syncActivity(showErrors = false): Promise<boolean> {
        return notBuilt(showErrors);
    }
}
