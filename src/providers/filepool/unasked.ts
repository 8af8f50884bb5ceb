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
    /** Whether people have opened its activity, and not only a text that happens to hold it. */
    isOpened?: boolean;
}

const MEGABYTE = 1024 * 1024;

/** Up to this size sounds and films come on mobile data before anybody plays them. */
const MAX_PLAYED = MEGABYTE;

/** What one activity may cost on mobile data before anybody asks for more of it. */
const MOBILE_LIMIT = 5 * MEGABYTE;

/** What the films and sounds of one activity take at most of the free space: the rest is for what people do ask for. */
const MAX_SHARE = 0.1;

/** How long a busy disk may take to tell the free space, in milliseconds. */
const FREE_SPACE_PATIENCE = 2000;

/** Decides which files come although nobody has asked for them. The others wait for a tap, a download, or Wi-Fi. */
@Service()
export class CoreFilepoolUnasked {
    private readonly app = inject(CoreAppProvider);
    private readonly files = inject(CoreFileProvider);
    private readonly mimetypes = inject(CoreMimetypeUtilsProvider);
    /** The sizes of what was accepted up to a limit, by its kind and owner, and by file. */
    private readonly accepted = new Map<string, Map<string, number>>();
    /** In bytes, while it is being measured. */
    private freeSpace?: Promise<number>;

    async accepts(offer: CoreFilepoolOffer): Promise<boolean> {
        const { url, size, isOpened, isShown } = offer;
        const isLongPlayed = size > MAX_PLAYED && this.isPlayed(url);
        if (isLongPlayed && !(isOpened && this.app.isDataFree())) {
            return false;
        }
        if (this.app.isDataFree()) {
            return (
                this.shouldDownload(size) &&
                (!isLongPlayed || this.fits(offer, 'films', (await this.measureFreeSpace()) * MAX_SHARE))
            );
        }

        return isShown ? this.shouldDownload(size) : this.fits(offer, 'mobile', MOBILE_LIMIT);
    }

    shouldDownload(size: number): boolean {
        return size < (this.app.isDataFree() ? CoreConstants.WIFI_DOWNLOAD_THRESHOLD : CoreConstants.DOWNLOAD_THRESHOLD);
    }

    /** Whether a file stays within a limit with what its activity got before, also if that is still on its way. Then it counts, too. */
    private fits({ fileId, size, owner }: CoreFilepoolOffer, kind: 'films' | 'mobile', limit: number): boolean {
        const key = `${kind}/${owner.siteId}/${owner.component}/${owner.componentId}`;
        const accepted = this.accepted.get(key) ?? new Map<string, number>();
        const others = [...accepted].filter(([id]) => id !== fileId).map(([, otherSize]) => otherSize);
        const isAccepted = sum([...others, size]) <= limit;
        if (isAccepted) {
            this.accepted.set(key, accepted.set(fileId, size));
        }

        return isAccepted;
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
