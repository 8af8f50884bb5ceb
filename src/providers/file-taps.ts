import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreCanceledError } from '@classes/canceled-error';
import { DeviceInAppBrowser } from '@device/in-app-browser';
import { CoreModals } from '@navigation/modals';
import { makeSingleton } from '@singletons/core.singletons';

import { CoreFileHelperProvider } from './file-helper';
import { arrivals } from './filepool/downloads';
import type { CoreFilepoolComponentId, CoreFilepoolProgressListener } from './filepool/records';
import type { CoreWSExternalFile } from './ws/records';

/** What was tapped has this class while its file is coming. */
const COMING = 'core-file-coming';

/** The part of it that has arrived. */
const ARRIVED = '--core-arrived';

/** Files that are here open sooner, and then there is nothing to tell, in milliseconds. */
const TELLING_DELAY = 200;

/** Deals with taps that open files. A file may have to come first, for minutes, and keeps nobody from going on meanwhile. */
@Service()
export class CoreFileTaps {
    private readonly browser = inject(DeviceInAppBrowser);
    private readonly fileHelper = inject(CoreFileHelperProvider);
    private readonly modals = inject(CoreModals);
    private readonly translate = inject(TranslateService);

    private readonly coming = new WeakMap<Element, Set<string | undefined>>();
    /** Screen readers tell what is written there. */
    private readonly status = document.createElement('div');

    constructor() {
        this.status.role = 'status';
        this.status.className = 'core-visually-hidden';
        document.body.append(this.status);
    }

    /** Opens a file of a site. */
    openFile(
        file: CoreWSExternalFile,
        tapped?: Element,
        component?: string,
        componentId?: CoreFilepoolComponentId,
    ): Promise<void> {
        return this.open(
            (isWaiting) =>
                this.fileHelper.downloadAndOpenFile(file, component, componentId, undefined, undefined, undefined, isWaiting),
            tapped,
            file.fileurl,
        );
    }

    /**
     * Shows on what was tapped that its file is coming. A second tap there changes nothing.
     *
     * @param open Opens nothing once nobody waits for it any more: people have left what they tapped, see something else over it, such as a
     * film, or write. What fails then ends in a `CoreCanceledError`.
     * @param what Tells files apart that open from the same place, as those that a page in a frame leads to.
     */
    async open(
        open: (isWaiting: () => boolean) => Promise<unknown>,
        tapped = document.activeElement,
        what?: string,
    ): Promise<void> {
        // Nothing can be shown on a frame or in a part of a picture, only around it. For some browsers, such a part is never visible.
        const place = ((tapped?.matches('iframe, area') ? tapped.parentElement : tapped) ?? document.body) as HTMLElement;
        const others = this.coming.get(place) ?? new Set();
        if (others.has(what)) {
            return;
        }
        this.coming.set(place, others.add(what));
        const ends = new AbortController();
        let isWriting = false;
        const noteWriting = ({ isTrusted }: Event) => (isWriting ||= isTrusted);
        document.addEventListener('input', noteWriting, { capture: true, signal: ends.signal });
        const stack = this.modals.getTopStack();
        const isCovered = () => !!place.closest('[inert]') || ![stack, undefined].includes(this.modals.getTopStack());
        const isWaiting = () => !isWriting && place.checkVisibility() && !isCovered();
        let size = 1;
        const showArrival: CoreFilepoolProgressListener = ({ loaded, total }) => {
            // Pictures of a description may come along with it.
            if (total >= size && !ends.signal.aborted) {
                size = total;
                place.style.setProperty(ARRIVED, String(loaded / total));
            }
        };

        place.classList.add(COMING);
        const timer = setTimeout(() => (this.status.textContent = this.translate.instant('core.loading')), TELLING_DELAY);
        try {
            await this.browser.holdWindow(() => arrivals.run(showArrival, () => open(isWaiting)));
        } catch (error) {
            throw isWaiting() ? error : new CoreCanceledError();
        } finally {
            ends.abort();
            others.delete(what);
            place.classList.toggle(COMING, others.size > 0);
            place.style.removeProperty(ARRIVED);
            clearTimeout(timer);
            this.status.textContent = '';
        }
    }
}

export class CoreFileTapsFacade extends makeSingleton(CoreFileTaps) {}
