import { inject } from '@angular/core';
import { Platform } from '@ionic/angular/platform';
import { merge, switchMap, timer } from 'rxjs';

import { DeviceNetwork } from '@device/network';
import { REST_TIME } from '@navigation/screen';
import { CoreSiteSilence } from '@providers/site/silence';
import { promiseWorks, toParts } from '@providers/utils/promises';
import { whenIdle } from '@singletons/idle';

import { keepPlaceBelow } from './keep-place';

/**
 * When it is looked what is missing after the line has come back, in milliseconds: at first it may carry nothing yet, and what was on its
 * way fails only then.
 */
const LOOKS = [0, 5000, 20_000];

/** How often something fails although its server answers until nobody asks for it any more. */
const ENOUGH = 2;

/** How many are begun together. */
const SLICE = 20;

const MEDIA = 'img, track, audio, video';

/** Loads pictures, films, sounds and subtitles anew, in their places, that have failed for want of a line. */
export class CoreFailedMedia {
    /** What has failed, and how often it did so although its server answered. */
    private readonly failures = new WeakMap<Element, number>();
    /** Since when. */
    private readonly failedAt = new WeakMap<Element, number>();
    /** What is being loaded anew. */
    private readonly tried = new WeakSet<Element>();

    /** @param fetchSubtitles Browsers take them from the device only. */
    constructor(private readonly fetchSubtitles: (track: Element) => void) {
        document.addEventListener('error', ({ target }) => this.note(target as Element), true);
        for (const type of ['load', 'loadedmetadata']) {
            document.addEventListener(type, ({ target }) => this.forget(target as Element), true);
        }
        merge(inject(DeviceNetwork).onConnect(), inject(CoreSiteSilence).ended, inject(Platform).resume)
            .pipe(switchMap(() => merge(...LOOKS.map((time) => timer(time)))))
            .subscribe(() => void this.loadAnew(document));
    }

    /** @param isAskedFor Whether somebody wants to see also what seemed to be gone. */
    async loadAnew(page: ParentNode, isAskedFor = false): Promise<void> {
        const failed = [...page.querySelectorAll(MEDIA)].filter((element) => this.hasFailed(element));
        if (isAskedFor) {
            failed.forEach((element) => this.failures.set(element, 0));
        }
        const wanted = failed.filter((element) => this.failures.get(element)! < ENOUGH);
        for (const part of toParts([...wanted.filter(isSeen), ...wanted.filter((element) => !isSeen(element))], SLICE)) {
            part.forEach((element) => this.tryAgain(element));
            await whenIdle(200);
        }
    }

    private hasFailed(element: Element): boolean {
        const isKnown = this.failures.has(element) && !this.tried.has(element);

        return isKnown && (!(element instanceof HTMLMediaElement) || hasPlayerFailed(element));
    }

    private tryAgain(element: Element): void {
        this.tried.add(element);
        if (element instanceof HTMLMediaElement) {
            loadPlayer(element, Date.now() - this.failedAt.get(element)! < REST_TIME);
        } else if (element instanceof HTMLImageElement) {
            loadPicture(element).catch(() => this.note(element));
        } else {
            this.fetchSubtitles(element);
        }
    }

    private note(target: Element): void {
        // A player does not tell the failure of its sources.
        const element = target.localName === 'source' ? target.closest('audio, video') : target;
        if (!element?.matches(MEDIA)) {
            return;
        }
        if (!this.failures.has(element)) {
            this.failedAt.set(element, Date.now());
        }
        const failures = this.failures.get(element) ?? 0;
        this.failures.set(element, failures);
        if (this.tried.delete(element)) {
            const { currentSrc, src } = element as HTMLImageElement;
            void answers(currentSrc || src).then((isThere) => isThere && this.failures.set(element, failures + 1));
        }
    }

    private forget(element: Element): void {
        this.failures.delete(element);
        this.tried.delete(element);
    }
}

/** Whether a player has given up. It may still believe that it plays. */
export const hasPlayerFailed = ({ error, networkState }: HTMLMediaElement): boolean =>
    !!error || networkState === HTMLMediaElement.NETWORK_NO_SOURCE;

/** It goes on where it was. What fell silent long ago does so only in sight, where people can stop it. */
function loadPlayer(player: HTMLMediaElement, isMissed: boolean): void {
    const { currentTime, paused } = player;
    player.load();
    player.currentTime = currentTime;
    if (!paused && (isMissed || player.checkVisibility())) {
        player.play().catch(() => undefined);
    }
}

/** Fails if it does not come. Before it is there nothing changes, or the text around would jump. */
async function loadPicture(picture: HTMLImageElement): Promise<void> {
    const { src } = picture;
    const loaded = new Image();
    await new Promise((resolve, reject) => {
        loaded.onload = resolve;
        loaded.onerror = reject;
        loaded.src = src;
    });
    if (picture.src === src) {
        keepPlaceBelow(picture, () => (picture.src = src));
    }
}

/** Whether its server says anything, whatever that is. */
const answers = (address: string): Promise<boolean> =>
    promiseWorks(fetch(address, { method: 'HEAD', mode: 'no-cors', cache: 'no-store' }));

function isSeen(element: Element): boolean {
    const { top, bottom } = element.getBoundingClientRect();

    return bottom > 0 && top < innerHeight;
}
