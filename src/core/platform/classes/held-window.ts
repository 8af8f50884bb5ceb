import { AsyncVariable } from '@singletons/async-context';

import { isOnHomeScreen } from './home-screen';

/** Safari lets go of a tap as soon as the app waits for anything, its own storage included. Others give it five seconds. */
export const forgetsTaps = !isOnHomeScreen && (navigator.vendor?.startsWith('Apple') ?? false);

interface Held {
    page: Window | null;
}

/** That of the running work: people may tap something else while it waits. */
const own = new AsyncVariable<Held>();
const all = new Set<Held>();

/** See `DeviceInAppBrowser.holdWindow`. */
export async function holdWindow<T>(work: () => Promise<T>, note: string): Promise<T> {
    if (!forgetsTaps || own.get()?.page) {
        return work();
    }
    const page = window.open('about:blank', '_blank');
    const held = { page };
    all.add(held);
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
        return await own.run(held, work);
    } finally {
        close(held);
        all.delete(held);
    }
}

function close(held: Held): void {
    held.page?.close();
    held.page = null;
}

export function releaseWindow(): void {
    all.forEach(close);
}

/**
 * Opens an address, or an empty page, in a window that cannot reach back into the app; in the one that is held, if there is one. Nothing
 * when the browser refuses until there is a new tap.
 */
export function openWindow(url?: string): Window | null {
    const held = own.get() ?? [...all].at(-1);
    const known = held?.page?.closed ? undefined : held?.page;
    if (held) {
        held.page = null;
    }
    if (known) {
        known.document.body.replaceChildren();
        if (url) {
            known.location.href = url;
        }

        return known;
    }
    // What is only saved, such as a Word file, leaves no window behind if its address is the first that comes there.
    const page = window.open(url ?? 'about:blank', '_blank');
    if (page) {
        page.opener = null;
    }

    return page;
}
