import type { WritableSignal } from '@angular/core';

import type { CorePackageStatus } from '@core/constants';
import type { CoreEventObserver } from '@providers/events';

/** What an activity's screen shows of its download in its context menu. `fillContextMenu` writes it, and keeps it current. */
export interface CoreCourseContextMenuScreen {
    /** What is stored, readable; 0 when there is nothing to remove. */
    readonly size: WritableSignal<string | 0>;
    readonly prefetchStatus: WritableSignal<CorePackageStatus | undefined>;
    /** Empty when no download is offered. */
    readonly prefetchStatusIcon: WritableSignal<string>;
    readonly prefetchText: WritableSignal<string>;
    /** Set once, and turned off by the screen when it is destroyed. */
    contextMenuStatusObserver?: CoreEventObserver;
    contextFileStatusObserver?: CoreEventObserver;
    readonly isDestroyed: boolean;
}

/** How far one module is downloaded. */
export interface CoreCourseModulePrefetchInfo {
    /** What it takes on the device, in bytes. */
    size: number;
    sizeReadable: string;
    status: CorePackageStatus;
    /** Empty when no download is offered. */
    statusIcon: string;
    /** Seconds; 0 when it never was downloaded. */
    downloadTime?: number;
    downloadTimeReadable?: string;
}
