import { isOnHomeScreen } from './home-screen';

/** Safari lets go of a tap as soon as the app waits for anything, its own storage included. Others give it five seconds. */
const forgetsTaps = !isOnHomeScreen && (navigator.vendor?.startsWith('Apple') ?? false);

let held: Window | null = null;

/** See `DeviceInAppBrowser.holdWindow`. */
export async function holdWindow<T>(work: () => Promise<T>, note: string): Promise<T> {
    if (!forgetsTaps || held) {
        return work();
    }
    const page = (held = window.open('about:blank', '_blank'));
    if (page) {
        page.opener = null;
        const { document } = page;
        // Without it, a phone shrinks the page to the width of a desk.
        document.head.append(Object.assign(document.createElement('meta'), { name: 'viewport', content: 'width=device-width' }));
        document.documentElement.style.cssText = 'color-scheme: light dark; font: 17px system-ui; text-align: center';
        document.body.style.marginTop = '40vh';
        document.body.textContent = note;
    }
    try {
        return await work();
    } finally {
        if (held === page) {
            releaseWindow();
        }
    }
}

export function releaseWindow(): void {
    held?.close();
    held = null;
}

/**
 * Opens an empty page that cannot reach back into the app, or gives the one that is held. Nothing when the browser refuses until there
 * is a new tap.
 */
export function openEmptyWindow(): Window | null {
    const known = held && !held.closed ? held : undefined;
    held = null;
    known?.document.body.replaceChildren();
    const page = known ?? window.open('about:blank', '_blank');
    if (page) {
        page.opener = null;
    }

    return page;
}
