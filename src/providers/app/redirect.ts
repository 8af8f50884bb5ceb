import { inject, Service } from '@angular/core';

import { DeviceLocalStorage } from '@device/local-storage';

import { CoreLoggerProvider } from '../logger';

/** A page to open after the app was started again. */
export interface CoreRedirectData {
    siteId?: string;
    page?: string;
    params?: Record<string, unknown>;
    /** When it was stored, in milliseconds. */
    timemodified?: number;
}

/** Keeps the redirect outside the database: it bridges a restart of the whole app. */
@Service()
export class CoreRedirectStore {
    private readonly storage = inject(DeviceLocalStorage);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreAppProvider');

    store(siteId: string, page: string, params: Record<string, unknown> | ''): void {
        try {
            // First, since what cannot be written so must not leave a page with the parameters of another one.
            const text = JSON.stringify(params);
            this.storage.set('CoreRedirectSiteId', siteId);
            this.storage.set('CoreRedirectState', page);
            this.storage.set('CoreRedirectParams', text);
            this.storage.set('CoreRedirectTime', String(Date.now()));
        } catch {
            // A full or forbidden storage only costs the redirect.
        }
    }

    read(): CoreRedirectData {
        try {
            const params = this.storage.get('CoreRedirectParams');

            return {
                siteId: this.storage.get('CoreRedirectSiteId') ?? undefined,
                page: this.storage.get('CoreRedirectState') ?? undefined,
                params: params ? JSON.parse(params) : undefined,
                timemodified: parseInt(this.storage.get('CoreRedirectTime') ?? '', 10) || undefined,
            };
        } catch (error) {
            this.logger.error('Error loading redirect data:', error);

            return {};
        }
    }
}
