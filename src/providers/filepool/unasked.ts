import { inject, Service } from '@angular/core';

import { CoreConstants } from '@singletons/constants';
import { CoreAppProvider } from '@providers/app';
import { CoreMimetypeUtilsProvider } from '@providers/utils/mimetype';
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

/** Decides which files come although nobody has asked for them. The others wait for a tap, a download, or Wi-Fi. */
@Service()
export class CoreFilepoolUnasked {
    private readonly app = inject(CoreAppProvider);
    private readonly mimetypes = inject(CoreMimetypeUtilsProvider);
    /** The sizes of what was accepted on mobile data, by its owner, and by file. */
    private readonly accepted = new Map<string, Map<string, number>>();

    accepts(offer: CoreFilepoolOffer): boolean {
        const { url, size, isOpened, isShown } = offer;
        if (this.isLongPlayed(url, size) && !(isOpened && this.app.isDataFree())) {
            return false;
        }

        return isShown || this.app.isDataFree() ? this.shouldDownload(size) : this.isCheap(offer);
    }

    shouldDownload(size: number): boolean {
        return size < (this.app.isDataFree() ? CoreConstants.WIFI_DOWNLOAD_THRESHOLD : CoreConstants.DOWNLOAD_THRESHOLD);
    }

    /** Whether it is a film or sound that is too long to come before anybody wants to play it. */
    isLongPlayed(url: string, size: number): boolean {
        const type = this.mimetypes.getMimeType(this.mimetypes.guessExtensionFromUrl(url));

        return size > MAX_PLAYED && /^(?:audio|video)\//.test(type ?? '');
    }

    /** Whether a file stays within the limit with what its activity got before, also if that is still on its way. Then it counts, too. */
    private isCheap({ fileId, size, owner }: CoreFilepoolOffer): boolean {
        const key = `${owner.siteId}/${owner.component}/${owner.componentId}`;
        const accepted = this.accepted.get(key) ?? new Map<string, number>();
        const others = [...accepted].filter(([id]) => id !== fileId).map(([, otherSize]) => otherSize);
        const isAccepted = sum([...others, size]) <= MOBILE_LIMIT;
        if (isAccepted) {
            this.accepted.set(key, accepted.set(fileId, size));
        }

        return isAccepted;
    }
}
