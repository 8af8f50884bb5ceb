import type { BrowserContext, Page } from '@playwright/test';

declare global {
    /** In the app: the service that has this operation. */
    const findService: <T>(operation: keyof T) => T;
}

/** Lets what runs in the page find the app's services, for what no screen does yet. */
export async function offerServices(page: Page | BrowserContext): Promise<void> {
    await page.addInitScript(() => {
        type Service = Record<string, unknown> | null;
        const findService = (operation: string) => {
            const { injector } = (window as unknown as { appRef: { injector: object } }).appRef;
            const records = (injector as { records: Map<unknown, { value: Service } | null> }).records;

            return [...records.values()].find((record) => typeof record?.value?.[operation] === 'function')?.value;
        };
        Object.assign(window, { findService });
    });
}
