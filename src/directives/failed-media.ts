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

type Media = HTMLImageElement | HTMLMediaElement | HTMLTrackElement;

/** Loads pictures, films, sounds and subtitles anew, in their places, that have failed for want of a line. */
export class CoreFailedMedia {
    /** How often something failed once more although its server answers. */
    private readonly misses = new WeakMap<Media, number>();
    /** When players last went on that nobody has paused since, as long as people have the app before them. */
    private playedAt = new WeakMap<EventTarget, number>();

    /** @param fetchSubtitles Browsers take them from the device only. */
    constructor(private readonly fetchSubtitles: (track: Element) => void) {
        document.addEventListener('timeupdate', ({ target }) => this.notePlayed(target as HTMLMediaElement), true);
        document.addEventListener('pause', ({ target }) => this.notePaused(target as HTMLMediaElement), true);
        document.addEventListener('visibilitychange', () => (this.playedAt = new WeakMap()));
        merge(inject(DeviceNetwork).onConnect(), inject(CoreSiteSilence).ended, inject(Platform).resume)
            .pipe(switchMap(() => merge(...LOOKS.map((time) => timer(time)))))
            .subscribe(() => void this.loadAnew(document));
    }

    /** @param isAskedFor Whether somebody wants to see also what seemed to be gone. */
    async loadAnew(page: ParentNode, isAskedFor = false): Promise<void> {
        const failed = [...page.querySelectorAll<Media>(MEDIA)].filter(hasFailed);
        if (isAskedFor) {
            failed.forEach((element) => this.misses.delete(element));
        }
        const wanted = failed.filter((element) => (this.misses.get(element) ?? 0) < ENOUGH);
        for (const part of toParts([...wanted.filter(isSeen), ...wanted.filter((element) => !isSeen(element))], SLICE)) {
            part.forEach((element) => void this.tryAgain(element));
            await whenIdle(200);
        }
    }

    private async tryAgain(element: Media): Promise<void> {
        const { src } = element;
        const coming = element instanceof HTMLImageElement ? new Image() : element;
        const outcome = waitFor(coming);
        if (element instanceof HTMLImageElement) {
            // Before it is there nothing changes, or the text around would jump.
            coming.src = src;
        } else if (element instanceof HTMLMediaElement) {
            this.loadPlayer(element);
        } else {
            this.fetchSubtitles(element);
        }
        if (await outcome) {
            this.misses.delete(element);
            if (element !== coming && element.src === src) {
                keepPlaceBelow(element, () => (element.src = src));
            }
        } else if (await answers((element as HTMLMediaElement).currentSrc || src)) {
            this.misses.set(element, (this.misses.get(element) ?? 0) + 1);
        }
    }

    /** It goes on where it was, and by itself only if somebody was just watching or hearing it. */
    private loadPlayer(player: HTMLMediaElement): void {
        const { currentTime } = player;
        const wasJustPlaying = Date.now() - (this.playedAt.get(player) ?? -Infinity) < REST_TIME;
        // Nobody hears what moves like a picture.
        player.autoplay &&= player.muted;
        player.load();
        player.currentTime = currentTime;
        if (wasJustPlaying) {
            player.play().catch(() => undefined);
        }
    }

    private notePlayed(player: HTMLMediaElement): void {
        // One that is loaded anew tells of a new time, too.
        if (!document.hidden && !player.paused && player.readyState) {
            this.playedAt.set(player, Date.now());
        }
    }

    private notePaused(player: HTMLMediaElement): void {
        // Browsers pause what has failed.
        if (!hasPlayerFailed(player)) {
            this.playedAt.delete(player);
        }
    }
}

/** Whether a player has given up. It may still believe that it plays. */
export const hasPlayerFailed = ({ error, networkState }: HTMLMediaElement): boolean =>
    !!error || networkState === HTMLMediaElement.NETWORK_NO_SOURCE;

function hasFailed(element: Media): boolean {
    if (element instanceof HTMLMediaElement) {
        return hasPlayerFailed(element);
    }

    return element instanceof HTMLImageElement
        ? !!element.src && element.complete && !element.naturalWidth
        : element.readyState === HTMLTrackElement.ERROR;
}

/** Gives whether something comes that is being loaded. */
const waitFor = (element: Media): Promise<boolean> =>
    new Promise((resolve) => {
        ['load', 'loadedmetadata'].forEach((type) => element.addEventListener(type, () => resolve(true), { once: true }));
        // A player does not tell the failure of its sources.
        element.addEventListener('error', () => hasFailed(element) && resolve(false), true);
    });

/** Whether its server says anything, whatever that is. */
const answers = (address: string): Promise<boolean> =>
    promiseWorks(fetch(address, { method: 'HEAD', mode: 'no-cors', cache: 'no-store' }));

function isSeen(element: Element): boolean {
    const { top, bottom } = element.getBoundingClientRect();

    return bottom > 0 && top < innerHeight;
}
