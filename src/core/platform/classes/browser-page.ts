import { filter, fromEvent, map, merge, NEVER, Observable, Subject, throttleTime } from 'rxjs';

import { CoreConfigConstants } from '@configconstants';
import { DeviceAppWindow } from '@device/app-window';
import { DeviceBackButton } from '@device/back-button';
import { DeviceKeyboard } from '@device/keyboard';
import { DeviceLocalStorage } from '@device/local-storage';
import { DeviceOrientation, DeviceScreenOrientation } from '@device/screen-orientation';
import { DeviceSplashScreen } from '@device/splash-screen';
import { DeviceStatusBar } from '@device/status-bar';
import { isUploading } from '@providers/ws/transfers';

import { leaveTabNote, readTabNote, takeTabNote } from './tab-notes';

/** What the app's entries in the browser's history hold: how many of them lie below. */
interface AppEntry {
    steps?: number;
}

/**
 * The browser's way back as the device's: whatever the app can go back from has an entry of its own in the history.
 *
 * Browsers pass over entries that were made without a touch, and over all others with them. So an entry is made with the tap that needs
 * it, and those that are there already serve again when a press has led nowhere, as when a page asks before it is left.
 */
export class BrowserBackButton extends DeviceBackButton {
    readonly pressed = new Subject<void>();
    private place = readPlace();
    private last = this.place;
    private needed = 0;
    private isTouched = false;
    /** Whether the browser is on its way to an entry that serves again. */
    private isReturning = false;
    private isLeaving = false;
    /** How long the history was when the app last knew it to end with an entry of its own. */
    private length = history.length;
    private isPassingFrames = false;

    constructor() {
        super();

        window.addEventListener('popstate', () => {
            if (this.isPassingFrames) {
                this.endPassing();

                return;
            }
            const before = this.place;
            this.place = readPlace();
            this.isReturning = false;
            if (this.isLeaving) {
                this.leaveApp();

                return;
            }
            // The list of earlier pages that browsers show leads back by several at once.
            for (let place = this.place; place < before; place++) {
                this.isTouched = false;
                this.pressed.next();
            }
        });
        for (const eventName of ['pointerup', 'click', 'keydown']) {
            window.addEventListener(eventName, () => this.noteTouch(), { capture: true, passive: true });
        }
    }

    expectPresses(count: number): void {
        this.needed = count;
        if (this.isPassingFrames || this.place === count) {
            return;
        }
        if (this.place > count) {
            this.passFrames();

            return;
        }
        if (!this.isTouched && this.last > this.place) {
            if (!this.isReturning) {
                this.isReturning = true;
                history.go(Math.min(count, this.last) - this.place);
            }
        } else if (this.isTouched || !this.place) {
            while (this.place < count) {
                history.pushState({ steps: ++this.place } satisfies AppEntry, '');
            }
            this.last = this.place;
            // A menu above a frame must not hide the pages that were turned there.
            if (!window.length) {
                this.length = history.length;
            }
        }
    }

    leaveApp(): void {
        this.isLeaving = true;
        // Where no page came before the app, it stays on screen, and the next press is the browser's own.
        history.go(-this.place || -1);
    }

    /**
     * Goes back over the pages that were turned in frames which are gone by now: browsers keep their entries, and each would take a press
     * that does nothing. Only the browser knows where the app's own entry lies. Frames that are still there would be turned back too.
     */
    private passFrames(): void {
        const navigation = window.navigation as Navigation | undefined;
        // While a press has its effect, fewer are needed for a moment.
        if (!navigation?.currentEntry || !this.isTouched || window.length) {
            return;
        }
        const { index } = navigation.currentEntry;
        const entry = navigation.entries()[index + this.needed - this.place];
        // A history that was full before stays as long, also when it loses the entry.
        if (entry && history.length === this.length) {
            return;
        }
        this.length = history.length;
        if (index < this.place) {
            this.beginAnew();
        } else if (entry?.sameDocument) {
            this.isPassingFrames = true;
            const { committed, finished } = navigation.traverseTo(entry.key);
            // Firefox still lists the entries that have gone.
            Promise.all([committed, finished]).catch(() => (history.length > this.place ? this.endPassing() : this.beginAnew()));
        }
    }

    /**
     * Browsers keep some 50 entries. Once so many pages were turned that the app's first ones have gone, the first that is left takes their
     * place, and the others are made again.
     */
    private beginAnew(): void {
        this.isPassingFrames = true;
        this.last = 0;
        // With nothing ahead, the length tells how far it is.
        history.pushState(null, '');
        history.go(1 - history.length);
    }

    private endPassing(): void {
        this.isPassingFrames = false;
        this.isTouched = false;
        if (!this.last) {
            // What it counted as below it has gone.
            history.replaceState(null, '');
        }
        this.place = readPlace();
        this.expectPresses(this.needed);
    }

    private noteTouch(): void {
        this.isTouched = true;
        this.isLeaving = false;
        this.expectPresses(this.needed);
    }
}

function readPlace(): number {
    return (history.state as AppEntry | null)?.steps ?? 0;
}

/** Marks a reload that nobody has asked for. */
const OWN_RELOAD = 'CoreReloadsItself';

/** How close together the signs of one return are, in milliseconds. */
const RETURN_TIME = 500;

/** A browser opens no address of the app's own scheme, but it tells when the user looks at the tab. */
export class BrowserAppWindow extends DeviceAppWindow {
    readonly launched = NEVER;
    // A tab that stands beside another window is in sight all the time.
    readonly focused = merge(fromEvent(document, 'visibilitychange'), fromEvent(window, 'focus')).pipe(
        filter(() => !document.hidden),
        throttleTime(RETURN_TIME),
    );
    readonly left = fromEvent(document, 'visibilitychange').pipe(filter(() => document.hidden));
    readonly wasReloaded = this.findReload();
    private isStartingAnew = false;

    constructor() {
        super();
        window.addEventListener('beforeunload', (event) => {
            // Whoever has left an account must not stay on its page, and the next start goes on with what waits.
            if (isUploading() && !this.isStartingAnew) {
                event.preventDefault();
            }
        });
    }

    reload(): void {
        this.isStartingAnew = true;
        leaveTabNote(OWN_RELOAD, 'true');
        location.reload();
    }

    // The worker's script is the one file that always comes from the server: all others may come from what is kept of an older build.

    async hasUpdate(): Promise<boolean> {
        try {
            // Somebody waits to be told what is wrong.
            const response = await fetch('sw.js', { cache: 'no-store', signal: AbortSignal.timeout(3000) });
            const [, build] = /\bid:([\de.]+)/.exec(await response.text()) ?? [];

            return Number(build) > CoreConfigConstants.compilationtime;
        } catch {
            return false;
        }
    }

    async update(): Promise<void> {
        const { ok, status } = await fetch('sw.js', { method: 'HEAD', cache: 'no-store' });
        if (!ok) {
            throw new Error(`The server gives no app now: ${status}`);
        }
        navigator.serviceWorker?.controller?.postMessage({ type: 'forget' });
        this.reload();
    }

    reloadOnce(cause: string, build: number): boolean {
        const key = `CoreReloadedFor${cause}`;
        // Without the note it would go on for ever.
        if (readTabNote(key) === String(build) || !leaveTabNote(key, String(build))) {
            return false;
        }
        this.reload();

        return true;
    }

    private findReload(): boolean {
        const isOwn = !!takeTabNote(OWN_RELOAD);
        const [start] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
        // A browser that was short of memory loads the page again too.
        const { wasDiscarded } = document as { wasDiscarded?: boolean };

        return start?.type === 'reload' && !isOwn && !wasDiscarded;
    }
}

/** A browser shows and hides the keyboard by itself, and makes room for it. */
export class BrowserKeyboard extends DeviceKeyboard {
    show(): void {}

    hide(): void {
        if (document.activeElement instanceof HTMLElement) {
            document.activeElement.blur();
        }
    }

    hideFormAccessoryBar(): void {}

    onKeyboardShow(): Observable<{ keyboardHeight: number }> {
        return NEVER;
    }

    onKeyboardHide(): Observable<unknown> {
        return NEVER;
    }

    onKeyboardWillShow(): Observable<unknown> {
        return NEVER;
    }

    onKeyboardWillHide(): Observable<unknown> {
        return NEVER;
    }
}

export class BrowserLocalStorage extends DeviceLocalStorage {
    get(key: string): string | null {
        try {
            return localStorage.getItem(key);
        } catch {
            // Some browsers let no page store anything.
            return null;
        }
    }

    set(key: string, value: string): void {
        localStorage.setItem(key, value);
    }

    remove(key: string): void {
        localStorage.removeItem(key);
    }
}

const LANDSCAPE = '(orientation: landscape)';

/** Some browsers tell of the screen only how wide and how high the page is. */
export class BrowserScreenOrientation extends DeviceScreenOrientation {
    private readonly orientation = screen.orientation as ScreenOrientation | undefined;

    get type(): DeviceOrientation {
        return this.orientation?.type ?? (window.matchMedia(LANDSCAPE).matches ? 'landscape' : 'portrait');
    }

    onChange(): Observable<unknown> {
        return fromEvent(this.orientation ?? window.matchMedia(LANDSCAPE), 'change').pipe(map(() => this.type));
    }

    async lock(orientation: DeviceOrientation): Promise<void> {
        // Browsers have it, the type library leaves it out.
        const { lock } = (this.orientation ?? {}) as { lock?: (type: DeviceOrientation) => Promise<void> };
        if (!lock) {
            throw new Error('This browser cannot hold the orientation.');
        }
        await lock.call(this.orientation, orientation);
    }

    unlock(): void {
        this.orientation?.unlock();
    }
}

/** The status bar and the splash screen belong to the browser. */
export class BrowserStatusBar extends DeviceStatusBar {
    overlaysWebView(): void {}
    backgroundColorByHexString(): void {}
    styleLightContent(): void {}
    styleDefault(): void {}
}

export class BrowserSplashScreen extends DeviceSplashScreen {
    show(): void {}

    /** The page itself shows the logo until then. */
    hide(): void {
        document.documentElement.classList.remove('core-starting');
    }
}
