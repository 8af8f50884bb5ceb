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
