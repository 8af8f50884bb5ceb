import { defineConfig } from '@playwright/test';

import { requireChromium } from '../tools/chromium.ts';

const port = Number(process.env['E2E_APP_PORT'] ?? 8110);

export default defineConfig({
    testDir: '.',
    testMatch: '**/*.e2e.ts',
    outputDir: '../test-results',
    fullyParallel: true,
    workers: Number(process.env['E2E_WORKERS'] ?? 4),
    forbidOnly: !!process.env['CI'],
    timeout: 60_000,
    expect: { timeout: 10_000 },
    reporter: 'list',
    use: {
        baseURL: `http://localhost:${port}`,
        viewport: { width: 390, height: 844 },
        locale: 'en-GB',
        serviceWorkers: 'allow',
        screenshot: 'only-on-failure',
        launchOptions: {
            executablePath: requireChromium(),
            args: ['--disable-quic', '--disable-background-networking', '--disable-component-update', '--disable-sync'],
        },
    },
    webServer: {
        command: `node tools/serve.ts --port ${port}`,
        cwd: '..',
        url: `http://localhost:${port}`,
        reuseExistingServer: !process.env['CI'],
    },
});
