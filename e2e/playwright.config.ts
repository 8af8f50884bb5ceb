import { defineConfig, type PlaywrightTestOptions, type PlaywrightWorkerOptions } from '@playwright/test';

import { requireChromium } from '../tools/chromium.ts';
import { phone } from './devices.ts';
import { inFirefox } from './firefox.ts';

/** With the setting, the app is being served there already. */
const given = process.env['E2E_APP_PORT'];
const port = Number(given ?? 8110);
const browser = process.env['E2E_BROWSER'];

export default defineConfig({
    testDir: '.',
    testMatch: '**/*.e2e.ts',
    // Some kill parts of the browser, print, or ask it what only Chromium tells.
    grepInvert: browser ? /@chromium/ : undefined,
    outputDir: '../test-results',
    fullyParallel: true,
    workers: Number(process.env['E2E_WORKERS'] ?? 4),
    forbidOnly: !!process.env['CI'],
    // A flow that passes at its second try is listed as flaky: a fault to look for, but not one that holds everybody up.
    retries: process.env['CI'] ? 1 : 0,
    // Generous: what goes right waits no longer than it must, and a busy machine is no fault of the app.
    timeout: 600_000,
    expect: { timeout: 120_000 },
    reporter: 'list',
    use: {
        baseURL: `http://localhost:${port}`,
        locale: 'en-GB',
        serviceWorkers: 'allow',
        screenshot: 'only-on-failure',
        ...(browser ? inFirefox(browser === 'firefox-private') : inChromium()),
    },
    webServer: {
        command: `node tools/serve.ts --port ${port}`,
        cwd: '..',
        url: `http://localhost:${port}`,
        reuseExistingServer: !!given || !process.env['CI'],
    },
});

function inChromium(): Partial<PlaywrightTestOptions & PlaywrightWorkerOptions> {
    return {
        ...phone,
        launchOptions: {
            executablePath: requireChromium(),
            args: [
                '--disable-quic',
                '--disable-background-networking',
                '--disable-component-update',
                '--disable-sync',
                // A camera with a moving picture and a microphone that beeps. Whoever is asked for them says yes.
                '--use-fake-device-for-media-stream',
                '--use-fake-ui-for-media-stream',
            ],
        },
    };
}
