import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { filter, Observable, Subject } from 'rxjs';

import {
    DeviceInAppBrowser,
    FormField,
    InAppBrowserEvent,
    InAppBrowserEventType,
    InAppBrowserWindow,
    isForPrograms,
} from '@device/in-app-browser';
import { CoreSiteAccounts } from '@providers/sites/accounts';

import { holdWindow, openWindow, releaseWindow } from './held-window';
import { isOnHomeScreen, openWithinTap } from './home-screen';
import { takeTabNote } from './tab-notes';

/** How often a window is looked at, in milliseconds: browsers do not tell when one is closed. */
const WATCH_INTERVAL = 300;

/** Where `assets/sign-on/return.html` leaves an answer that no open app has taken. */
const ANSWER = 'quenlark-launch';

/** An empty page is of the app's origin, so a script would reach all that the app keeps. */
function refuseScript(url: string): void {
    if (URL.parse(url, location.href)?.protocol === 'javascript:') {
        throw new Error('Scripts are not opened as pages.');
    }
}

/** Opens a page that can be neither watched nor closed from here. False when that needs a tap. */
function openAlone(url: string): boolean {
    refuseScript(url);

    return openWithinTap(() => window.open(url, '_blank', 'noopener'));
}

/** Opens a page that cannot reach back into the app, yet can be watched and closed from here. */
function openDetached(url: string, load: (page: Window) => void = ({ location }) => (location.href = url)): Window | null {
    refuseScript(url);
    const page = openWindow();
    if (page) {
        load(page);
    }

    return page;
}

/**
 * By a link that asks for another page: browsers make one only where people read their mail in the browser. Without that wish they would
 * ask whoever is writing whether the app may go, although it stays.
 */
function openProgram(url: string): void {
    Object.assign(document.createElement('a'), { href: url, target: '_blank', rel: 'noopener' }).click();
}

/** Takes the page, or a new one, to where a form leads. */
function postForm({ document }: Window, url: string, fields: readonly FormField[], target = ''): void {
    const form = document.createElement('form');
    form.target = target;
    form.rel = 'noopener';
    form.method = 'post';
    form.action = url;
    form.acceptCharset = 'utf-8';
    form.append(
        ...fields.map(({ name, value }) => Object.assign(document.createElement('input'), { type: 'hidden', name, value })),
    );
    document.body.append(form);
    // A field may be called "submit".
    HTMLFormElement.prototype.submit.call(form);
    form.remove();
}

/** A window or tab of its own. Its addresses can be seen only while they are of the app's origin. */
class BrowserWindow implements InAppBrowserWindow {
    private readonly events = new Subject<InAppBrowserEvent>();
    private page: Window | null = null;
    private timer?: ReturnType<typeof setInterval>;
    private isAlone = false;

    constructor(private url: string) {
        this.show();
    }

    on(type: InAppBrowserEventType): Observable<InAppBrowserEvent> {
        return this.events.pipe(filter((event) => event.type === type));
    }

    show(): boolean {
        if (isOnHomeScreen) {
            return (this.isAlone ||= openAlone(this.url));
        }
        if (this.page && !this.page.closed) {
            this.page.focus();

            return true;
        }

        this.page = openDetached(this.url);
        if (this.page) {
            this.timer = setInterval(() => this.watch(), WATCH_INTERVAL);
        }

        return !!this.page;
    }

    close(): void {
        this.page?.close();
        this.end();
    }

    private watch(): void {
        if (this.page?.closed) {
            this.end();

            return;
        }

        const url = this.readAddress();
        if (url && url !== 'about:blank' && url !== this.url) {
            this.url = url;
            this.events.next({ type: 'loadstart', url });
        }
    }

    private readAddress(): string | undefined {
        try {
            return this.page?.location.href;
        } catch {
            // A page of another origin.
            return undefined;
        }
    }

    private end(): void {
        clearInterval(this.timer);
        this.events.next({ type: 'exit', url: this.url });
        // Nothing more is sent from here, even if it is closed once more.
        this.events.complete();
    }
}

@Service()
export class BrowserInAppBrowser extends DeviceInAppBrowser {
    private readonly translate = inject(TranslateService);
    private readonly accounts = inject(CoreSiteAccounts);
    private readonly windows = new Set<BrowserWindow>();

    /**
     * A tab cannot be brought back by the app's own URL scheme. So the sign-on page is given the address of a page of the app,
     * behind whose "#" the rest of the answer lands; a fragment is sent to no server.
     */
    getReturnScheme(): string {
        return encodeURIComponent(`${new URL('assets/sign-on/return.html', document.baseURI).href}#`);
    }

    /** On a phone the tab of the app may be gone by then. */
    override takeAnswer(): string | undefined {
        const answer = takeTabNote(ANSWER);

        // Anybody can lead to that page.
        return answer?.startsWith('://token=') ? answer : undefined;
    }

    override leaveForSignOn(url: string): boolean {
        if (isOnHomeScreen) {
            refuseScript(url);
            location.href = url;
        }

        return isOnHomeScreen;
    }

    open(url: string): InAppBrowserWindow {
        const opened = new BrowserWindow(this.accounts.makeHarmless(url));
        this.windows.add(opened);
        opened.on('exit').subscribe(() => this.windows.delete(opened));

        return opened;
    }

    openInSystem(url: string): boolean {
        if (isForPrograms(url)) {
            openProgram(url);

            return true;
        }

        const address = this.accounts.makeHarmless(url);

        return isOnHomeScreen ? openAlone(address) : !!openDetached(address);
    }

    postInSystem(url: string, fields: readonly FormField[]): boolean {
        if (isOnHomeScreen) {
            refuseScript(url);

            return openWithinTap(() => postForm(window, url, fields, '_blank'));
        }

        return !!openDetached(url, (page) => postForm(page, url, fields));
    }

    override holdWindow<T>(work: () => Promise<T>): Promise<T> {
        return holdWindow(work, this.translate.instant('core.loading'));
    }

    override releaseWindow(): void {
        releaseWindow();
    }

    closeAll(): void {
        this.windows.forEach((opened) => opened.close());
    }
}
