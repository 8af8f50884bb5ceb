import { inject, Service } from '@angular/core';

import { CoreConstants } from '@singletons/constants';
import { CoreAppProvider } from '@providers/app';
import { CoreFileProvider } from '@providers/file';
import { CoreMimetypeUtilsProvider } from '@providers/utils/mimetype';
import { timeoutPromise } from '@providers/utils/promises';
import { sum } from '@singletons/array';

import type { CoreFilepoolComponentId } from './records';

/** A file that the app could fetch for later. */
export interface CoreFilepoolOffer {
    fileId: string;
    url: string;
    /** In bytes. */
    size: number;
    /** The activity, or whatever else, that it belongs to. */
    owner: { siteId: string; component?: string; componentId?: CoreFilepoolComponentId };
    /** Whether people see it at once, so that it comes in any case. */
    isShown?: boolean;
}

const MEGABYTE = 1024 * 1024;

/** Up to this size sounds and films come on mobile data before anybody plays them. */
const MAX_PLAYED = MEGABYTE;

/** What one activity may cost on mobile data before anybody asks for more of it. */
const MOBILE_LIMIT = 5 * MEGABYTE;

/** What a film or sound takes at most of the free space: the rest is for what people do ask for. */
const MAX_SHARE = 0.1;

/** How long a busy disk may take to tell the free space, in milliseconds. */
const FREE_SPACE_PATIENCE = 2000;

/** Decides which files come although nobody has asked for them. The others wait for a tap, a download, or Wi-Fi. */
@Service()
export class CoreFilepoolUnasked {
    private readonly app = inject(CoreAppProvider);
    private readonly files = inject(CoreFileProvider);
    private readonly mimetypes = inject(CoreMimetypeUtilsProvider);
    /** What was accepted on mobile data, by owner and file. */
    private readonly accepted = new Map<string, Map<string, number>>();
    /** In bytes, while it is being measured. */
    private freeSpace?: Promise<number>;

    async accepts({ fileId, url, size, owner, isShown }: CoreFilepoolOffer): Promise<boolean> {
        const isLongPlayed = size > MAX_PLAYED && this.isPlayed(url);
        if (this.app.isDataFree()) {
            return this.shouldDownload(size) && (!isLongPlayed || size <= (await this.measureFreeSpace()) * MAX_SHARE);
        }
        if (isLongPlayed) {
            return false;
        }
        if (isShown) {
            return this.shouldDownload(size);
        }
        const key = `${owner.siteId}/${owner.component}/${owner.componentId}`;
        const accepted = this.accepted.get(key) ?? new Map<string, number>();
        const isAccepted = accepted.has(fileId) || sum([...accepted.values(), size]) <= MOBILE_LIMIT;
        if (isAccepted) {
            this.accepted.set(key, accepted.set(fileId, size));
        }

        return isAccepted;
    }

    shouldDownload(size: number): boolean {
        return size < (this.app.isDataFree() ? CoreConstants.WIFI_DOWNLOAD_THRESHOLD : CoreConstants.DOWNLOAD_THRESHOLD);
    }

    private measureFreeSpace(): Promise<number> {
        this.freeSpace ??= timeoutPromise(this.files.calculateFreeSpace(), FREE_SPACE_PATIENCE)
            .catch(() => Infinity)
            .finally(() => (this.freeSpace = undefined));

        return this.freeSpace;
    }

    private isPlayed(url: string): boolean {
        const type = this.mimetypes.getMimeType(this.mimetypes.guessExtensionFromUrl(url));

        return /^(?:audio|video)\//.test(type ?? '');
    }
}
