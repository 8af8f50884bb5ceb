import type { BrowserContext, Page } from '@playwright/test';

type NoticesWindow = typeof window & { shown: { title: string; onclick(): void }[] };

/** Catches what the app would show as notifications of the system: a browser without a screen shows none. */
export async function catchNotices(context: BrowserContext) {
    await context.addInitScript(() => {
        const shown: unknown[] = [];
        class Notice {
            static requestPermission = async () => 'granted';
            static permission = 'granted';
            onclick?: () => void;
            constructor(readonly title: string) {
                shown.push(this);
            }
        }
        Object.assign(window, { Notification: Notice, shown });
    });

    return {
        getTitles: (page: Page): Promise<string[]> =>
            page.evaluate(() => (window as NoticesWindow).shown.map(({ title }) => title)),
        /** Taps the first. */
        click: (page: Page): Promise<void> => page.evaluate(() => (window as NoticesWindow).shown[0].onclick()),
    };
}
