// Runs the flows in the Firefox that people have, not in one made for tests.
import { spawnSync } from 'node:child_process';
import { createRequire } from 'node:module';

import type { BrowserContext, PlaywrightTestOptions, PlaywrightWorkerOptions } from '@playwright/test';

import { installPackages } from '../tools/chromium.ts';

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

export function inFirefox(): Partial<PlaywrightTestOptions & PlaywrightWorkerOptions> {
    leaveColoursAlone();

    return {
        browserName: 'firefox',
        channel: 'moz-firefox',
        launchOptions: {
            executablePath: requireFirefox(),
            firefoxUserPrefs: {
                // A camera and a microphone that every page may use.
                'media.navigator.streams.fake': true,
                'media.navigator.permission.disabled': true,
            },
        },
    };
}

/** Programs cannot tell where a frame is as long as anything around it is moved; the toolkit moves the whole page by nothing. */
export async function letFramesBeTapped(context: BrowserContext): Promise<void> {
    await context.addInitScript(() => {
        const style = new CSSStyleSheet();
        style.replaceSync('body { transform: none !important }');
        document.adoptedStyleSheets.push(style);
    });
}
