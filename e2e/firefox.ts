// Runs the flows in the Firefox that people have, not in one made for tests.
import { spawnSync } from 'node:child_process';
import { createRequire } from 'node:module';

import type { BrowserContext, PlaywrightTestOptions, PlaywrightWorkerOptions } from '@playwright/test';

import { installPackages } from '../tools/chromium.ts';
import { phone } from './devices.ts';

interface Socket {
    send(message: string | Buffer, ...more: unknown[]): void;
    emit(event: 'message', data: Buffer, isBinary: boolean): void;
}

const { ws: WebSocket } = createRequire(import.meta.url)('playwright-core/lib/utilsBundle') as { ws: { prototype: Socket } };

function findFirefox(): string | undefined {
    return ['firefox', 'firefox-esr'].map((name) => spawnSync('which', [name], { encoding: 'utf8' }).stdout.trim()).find(Boolean);
}

function requireFirefox(): string {
    const found = findFirefox() ?? (installPackages('firefox-esr', 'fonts-noto-core') ? findFirefox() : undefined);
    if (!found) {
        throw new Error('No Firefox was found. Install it so that it is on the PATH.');
    }

    return found;
}

/** Every new window would fail, since the long-term edition does not know this order yet: colours are its user's. */
function leaveColoursAlone(): void {
    const { send } = WebSocket.prototype;
    WebSocket.prototype.send = function (message, ...more) {
        const text = String(message);
        if (text.includes('"emulation.setMediaFeaturesOverride"')) {
            const { id } = JSON.parse(text) as { id: number };
            this.emit('message', Buffer.from(JSON.stringify({ type: 'success', id, result: {} })), false);
        } else {
            send.call(this, message, ...more);
        }
    };
}

/** @param isPrivate whether all windows are private ones. */
export function inFirefox(isPrivate: boolean): Partial<PlaywrightTestOptions & PlaywrightWorkerOptions> {
    leaveColoursAlone();

    return {
        ...phone,
        userAgent: 'Mozilla/5.0 (Android 15; Mobile; rv:140.0) Gecko/140.0 Firefox/140.0',
        // Programs can give it a phone's name, size and touch, but no more.
        isMobile: false,
        browserName: 'firefox',
        channel: 'moz-firefox',
        launchOptions: {
            executablePath: requireFirefox(),
            firefoxUserPrefs: {
                'browser.privatebrowsing.autostart': isPrivate,
                // As on phones, they take no room.
                'ui.useOverlayScrollbars': 1,
                // A camera and a microphone that every page may use.
                'media.navigator.streams.fake': true,
                'media.navigator.permission.disabled': true,
                // Reading the clipboard asks nobody.
                'dom.events.testing.asyncClipboard': true,
            },
        },
    };
}

/** Makes up for what Firefox does otherwise when a program steers it. */
export async function steerFirefox(context: BrowserContext): Promise<void> {
    await context.addInitScript(() => {
        // Where a frame is, programs cannot tell as long as anything around it is moved; the toolkit moves the whole page by nothing.
        const style = new CSSStyleSheet();
        style.replaceSync('body { transform: none !important }');
        document.adoptedStyleSheets.push(style);
        // Once something goes whose relations were read, as checks for barriers do, Firefox crashes. They read the attributes then.
        for (const { prototype } of [Element, ElementInternals]) {
            for (const name of Object.getOwnPropertyNames(prototype).filter((name) => /^aria\w+Elements?$/.test(name))) {
                Reflect.deleteProperty(prototype, name);
            }
        }
    });

    // A page that was loaded without a connection does not hear that it is back.
    const setOffline = context.setOffline.bind(context);
    context.setOffline = async (isOffline) => {
        await setOffline(isOffline);
        if (!isOffline) {
            await Promise.all(context.pages().map((page) => page.evaluate(() => void window.dispatchEvent(new Event('online')))));
        }
    };
    // Nor is one seen again by itself once another window is closed.
    context.on('page', (opened) =>
        opened.on(
            'close',
            () =>
                void context
                    .pages()[0]
                    ?.bringToFront()
                    .catch(() => undefined),
        ),
    );
}
