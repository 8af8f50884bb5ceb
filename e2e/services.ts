import type { BrowserContext, Page } from '@playwright/test';

declare global {
    /** In the app. */
    const cronProvider: { forceCronHandlerExecution(name: string, siteId?: string): Promise<void> };
    /** In the app: the service that has this operation. */
    const findService: <T>(operation: keyof T) => T;
    /** In the app: the account that is open. */
    const getSiteId: () => string;
    /** In the app: sends what waits in the account. Nothing that waits by then is left to what is on its way already. */
    const sendWaiting: () => Promise<void>;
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
        const getSiteId = () => (findService('getCurrentSiteId') as { getCurrentSiteId(): string }).getCurrentSiteId();
        const sendWaiting = async () => {
            // A tab that has just got the data opens the account only then.
            while (!getSiteId()) {
                await new Promise((resolve) => setTimeout(resolve, 50));
            }

            return cronProvider.forceCronHandlerExecution('CoreWaitingWork', getSiteId());
        };
        Object.assign(window, { findService, getSiteId, sendWaiting });
    });
}
