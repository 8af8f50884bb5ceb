import type { BrowserContext, Page } from '@playwright/test';

import { expect, openTab, screen } from './support.ts';

type NoticesWindow = typeof window & { shown: { title: string; body: string; onclick(): void }[] };

/** Catches what the app would show as notifications of the system: a browser without a screen shows none, nor asks anybody. */
export async function catchNotices(context: BrowserContext) {
    await context.addInitScript(() => {
        const shown: unknown[] = [];
        class Notice {
            static permission = 'default';
            static requestPermission = async () => (Notice.permission = 'granted');
            onclick?: () => void;
            readonly title: string;
            readonly body?: string;
            constructor(title: string, options?: NotificationOptions) {
                this.title = title;
                this.body = options?.body;
                shown.push(this);
            }
        }
        Object.assign(window, { Notification: Notice, shown });
    });

    return {
        getTitles: (page: Page): Promise<string[]> =>
            page.evaluate(() => (window as NoticesWindow).shown.map(({ title }) => title)),
        /** The text of the first. */
        getText: (page: Page): Promise<string> => page.evaluate(() => (window as NoticesWindow).shown[0].body),
        /** Taps the first. */
        click: (page: Page): Promise<void> => page.evaluate(() => (window as NoticesWindow).shown[0].onclick()),
    };
}

/** Lets the app show notices where it offers that. The browser asks then, and gets a yes. */
export async function allowNotices(app: Page): Promise<void> {
    await openTab(app, 'Calendar');
    await screen(app, 'addon-calendar-index').getByRole('button', { name: 'Options' }).click();
    await app.getByRole('menuitem', { name: 'Reminders' }).click();
    const allow = app.getByRole('button', { name: 'Allow notifications' });
    await expect(allow).toBeVisible();
    await app.context().grantPermissions(['notifications']);
    await allow.click();
    await expect(allow).toBeHidden();
}
