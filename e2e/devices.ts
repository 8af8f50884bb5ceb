// What people hold in their hands, or have on their desks.
import { devices } from '@playwright/test';

const { userAgent, isMobile, hasTouch } = devices['Pixel 7'];

/** What every flow runs on that does not say otherwise. */
export const phone = { viewport: { width: 390, height: 844 }, userAgent, isMobile, hasTouch };

/** `test.use(computer)` in flows that are about keys, a mouse or windows. */
export const computer = {
    viewport: { width: 1280, height: 800 },
    userAgent: devices['Desktop Chrome'].userAgent,
    isMobile: false,
    hasTouch: false,
};

/** `test.use(iPhone)` in flows about what the app does on iPhones alone. The engine stays the same. */
export const iPhone = {
    userAgent:
        'Mozilla/5.0 (iPhone; CPU iPhone OS 18_6 like Mac OS X) AppleWebKit/605.1.15 (KHTML, like Gecko) Version/18.6 Mobile/15E148 Safari/604.1',
    hasTouch: true,
};
