import { DestroyRef, Directive, ElementRef, inject, input, signal } from '@angular/core';

import { DeviceNetwork } from '@device/network';
import type { CoreEventName } from '@providers/events';

import { CoreCourseModuleMainResourceComponent } from './module-main-resource-component';

/**
 * Base of the main screens of activities in which users work offline too. It sends that work when the screen is opened or
 * refreshed. A screen starts its first load with `loadContent(false, true)`.
 */
@Directive()
export abstract class CoreCourseModuleMainActivityComponent<SyncResult = unknown> extends CoreCourseModuleMainResourceComponent {
    /** The group whose data is shown first. */
    readonly group = input<number>();

    readonly isOnline = signal(this.appProvider.isOnline());
    /** Whether something waits to be sent. */
    readonly hasOffline = signal(false);
    readonly syncIcon = signal('spinner');
    /** The type's name as users know it. A screen sets its type. */
    readonly moduleName = signal('');

    /** Event that tells what an automatic synchronisation sent. */
    protected syncEventName?: CoreEventName;

    private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly destroyRef = inject(DestroyRef);

    constructor() {
        super();
        const subscription = inject(DeviceNetwork)
            .onchange()
            .subscribe(() => this.isOnline.set(this.appProvider.isOnline()));
        this.destroyRef.onDestroy(() => subscription.unsubscribe());
    }

    override ngOnInit(): void {
        super.ngOnInit();
        this.moduleName.update((name) => this.courseProvider.translateModuleName(name));
        if (this.syncEventName) {
            this.screen.on(this.syncEventName, (data) => this.autoSyncEventReceived(data), this.siteId);
        }
    }

    /** Whether that event is about the activity on screen. */
    protected isRefreshSyncNeeded(_syncEventData: unknown): boolean {
        return false;
    }

    protected autoSyncEventReceived(syncEventData: unknown): void {
        if (this.isRefreshSyncNeeded(syncEventData)) {
            void this.showLoadingAndRefresh(false);
        }
    }

    protected override async refreshContent(sync = false, showErrors = false): Promise<void> {
        if (this.module()) {
            await this.invalidateAndLoad(() => this.loadContent(true, sync, showErrors));
        }
    }

    protected async showLoadingAndFetch(sync = false, showErrors = false): Promise<void> {
        this.showLoading();
        await this.loadContent(false, sync, showErrors);
    }

    protected async showLoadingAndRefresh(sync = false, showErrors = false): Promise<void> {
        this.showLoading();
        await this.refreshContent(sync, showErrors);
    }

    /** @param _sync Whether to call `syncActivity` first, and to read what is shown again if that gives true. */
    protected override async fetchContent(_refresh = false, _sync = false, _showErrors = false): Promise<unknown> {
        return undefined;
    }

    protected override async loadContent(refresh = false, sync = false, showErrors = false): Promise<void> {
        this.isOnline.set(this.appProvider.isOnline());
        if (!this.module()) {
            return;
        }
        try {
            await this.fetchContent(refresh, sync, showErrors);
            this.showLoaded();
        } catch (error) {
            if (refresh) {
                this.showLoadError(error);
            } else {
                // What is stored may be older than the activity.
                await this.refreshContent(sync);
            }
        } finally {
            this.endLoad(refresh);
        }
    }

    /** Sends what waits of the activity on screen. Some activities never keep anything. */
    protected async sync(): Promise<SyncResult | true> {
        return true;
    }

    /** Whether that changed anything. */
    protected hasSyncSucceed(_result: SyncResult | true): boolean {
        return true;
    }

    /** Never fails. Gives whether anything changed. */
    protected async syncActivity(showErrors = false): Promise<boolean> {
        try {
            const result = await this.sync();
            const { warnings } = (result ?? {}) as { warnings?: string[] };
            if (warnings?.length) {
                void this.domUtils.showErrorModal(warnings[0]);
            }

            return this.hasSyncSucceed(result);
        } catch (error) {
            if (showErrors) {
                this.screen.showError(error, 'core.errorsync');
            }

            return false;
        }
    }

    protected override setBusy(isBusy: boolean): void {
        super.setBusy(isBusy);
        this.syncIcon.set(isBusy ? 'spinner' : 'sync');
    }

    private showLoading(): void {
        this.setBusy(true);
        this.loaded.set(false);
        const content = this.element.closest('ion-content');
        if (content) {
            void this.domUtils.scrollToTop(content);
        }
    }
}
