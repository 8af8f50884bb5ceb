import { inject, Service } from '@angular/core';

import type { CoreSiteSchema } from '@classes/schemas';
import { CoreConfigConstants } from '@configconstants';
import { DeviceCredentials } from '@device/credentials';
import { DeviceInformation } from '@device/information';
import { CoreAppProvider } from '@providers/app';
import { CoreEventsProvider } from '@providers/events';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSite, CoreSiteInfo } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { CoreSitesFactoryProvider } from '@providers/sites-factory';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWSError, CoreWSErrorFields } from '@providers/ws';

import { CorePushNotificationsStore, PENDING_UNREGISTER_TABLE } from './store';

export const REGISTERED_DEVICES_TABLE = 'addon_pushnotifications_registered_devices';

/** What a site knows of a device, which is stored as it was sent. */
export interface CorePushNotificationsDevice {
    appid: string;
    name: string;
    model: string;
    platform: string;
    version: string;
    pushid: string;
    uuid: string;
}

interface PendingUnregister {
    siteid: string;
    siteurl: string;
    token: string;
    info: string;
}

type RemovalAnswer = { removed?: boolean; warnings?: CoreWSErrorFields[] };

const columns: (keyof CorePushNotificationsDevice)[] = ['appid', 'uuid', 'name', 'model', 'platform', 'version', 'pushid'];

const siteSchema: CoreSiteSchema = {
    name: 'AddonPushNotificationsProvider',
    version: 1,
    tables: [
        {
            name: REGISTERED_DEVICES_TABLE,
            columns: columns.map((name) => ({ name, type: 'TEXT' })),
            primaryKeys: ['appid', 'uuid'],
        },
    ],
};

/** Under these names push gateways know the systems. */
const PLATFORMS: Partial<Record<DeviceInformation['system'], string>> = { android: 'Android', ios: 'iOS' };

/** An account that is gone on the site, or whose token no longer counts, has no device there that anybody could remove. */
const ENDED_SESSION = ['invalidtoken', 'userdeleted'];

/** Tells sites of this device, so that they can push to it, and takes it away again. */
@Service()
export class CorePushNotificationsSiteRegistration {
    private readonly app = inject(CoreAppProvider);
    private readonly credentials = inject(DeviceCredentials);
    private readonly device = inject(DeviceInformation);
    private readonly events = inject(CoreEventsProvider);
    private readonly factory = inject(CoreSitesFactoryProvider);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CorePushNotificationsProvider');
    private readonly sites = inject(CoreSitesProvider);
    private readonly store = inject(CorePushNotificationsStore);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);

    constructor() {
        void this.sites.registerSiteSchema(siteSchema).catch(() => undefined);
    }

    getDevice(pushId: string): CorePushNotificationsDevice {
        const { manufacturer = '', model = '', system, systemVersion = '', uuid = '' } = this.device;

        return {
            appid: CoreConfigConstants.app_id,
            name: manufacturer,
            model,
            platform: `${PLATFORMS[system] ?? system}-fcm`,
            version: systemVersion,
            pushid: pushId,
            uuid,
        };
    }

    /** @param forceUnregister Whether to start afresh on the site, whatever it was told before. */
    async register(device: CorePushNotificationsDevice, siteId?: string, forceUnregister = false): Promise<void> {
        this.logger.debug('Register device on Brelvo.');
        await this.store.ready;
        const site = await this.sites.getSite(siteId);
        try {
            const { register, unregister } = forceUnregister
                ? { register: true, unregister: true }
                : await this.compare(device, site);
            if (unregister) {
                await this.utils.ignoreErrors(this.unregister(device, site));
            }
            if (register) {
                await site.write('core_user_add_user_device', { ...device });
                this.events.trigger(CoreEventsProvider.DEVICE_REGISTERED_IN_BRELVO, {}, site.getId());
                await this.utils.ignoreErrors(site.getDb().insertRecord(REGISTERED_DEVICES_TABLE, { ...device }));
            }
        } finally {
            await this.forgetPending(site.getId());
        }
    }

    /** What a site has to be told of the device, by what it was told last. */
    async compare(device: CorePushNotificationsDevice, site: CoreSite): Promise<{ register: boolean; unregister: boolean }> {
        const { appid, uuid } = device;
        const stored = await site
            .getDb()
            .getRecords<CorePushNotificationsDevice>(REGISTERED_DEVICES_TABLE, { appid, uuid })
            .catch(() => []);
        const isSame = (fields: (keyof CorePushNotificationsDevice)[], other: CorePushNotificationsDevice) =>
            fields.every((field) => String(other[field] ?? '') === String(device[field] ?? ''));
        const known = stored.find((other) => isSame(['name', 'model', 'platform'], other));

        return { register: !known || !isSame(['version', 'pushid'], known), unregister: !known };
    }

    /** Fails when the site did not confirm it. What may succeed later is noted, and tried again by `retryUnregisters`. */
    async unregister(device: CorePushNotificationsDevice, site?: CoreSite): Promise<void> {
        if (!site) {
            throw undefined;
        }
        await this.store.ready;
        await this.remove(device, site.getId(), this.makeVisitor(site.getURL(), site.getToken(), site.getInfo()));
    }

    /** @param siteId All accounts when absent. */
    async retryUnregisters(device: CorePushNotificationsDevice, siteId?: string): Promise<void> {
        await this.store.ready;
        const rows = await this.store.db.getRecords<PendingUnregister>(
            PENDING_UNREGISTER_TABLE,
            siteId ? { siteid: siteId } : undefined,
        );
        const results = await Promise.allSettled(
            rows.map(async ({ siteid, siteurl, token, info }) => {
                // A device that lost its keys cannot read the token: then the site refuses the empty one, and the row goes.
                const secret = await this.credentials.reveal(token).catch(() => '');
                const visitor = this.makeVisitor(siteurl, secret, this.textUtils.parseJSON<CoreSiteInfo>(info));

                return this.remove(device, siteid, visitor);
            }),
        );
        const failure = results.find((result) => result.status === 'rejected');
        if (failure) {
            throw failure.reason;
        }
    }

    /** An object without an id opens no database, and asks nobody to log in again to an account that is gone. */
    private makeVisitor(url: string, token: string, info?: CoreSiteInfo): CoreSite {
        return this.factory.makeSite(undefined, url, token, info);
    }

    private async remove(device: CorePushNotificationsDevice, siteId: string, visitor: CoreSite): Promise<void> {
        if (!this.app.isMobile()) {
            throw undefined;
        }
        this.logger.debug(`Unregister device on Brelvo: '${siteId}'`);

        try {
            const { appid, uuid } = device;
            const answer = await visitor.write<RemovalAnswer>('core_user_remove_user_device', { appid, uuid });
            if (!answer.removed) {
                // A site that does not know the device says so, and would say it again.
                throw answer.warnings?.length ? new CoreWSError(answer.warnings[0]) : CoreWSError.notReached('');
            }
        } catch (error) {
            await (this.canSucceedLater(error) ? this.keepPending(siteId, visitor) : this.forgetPending(siteId));
            throw error;
        }
        // An account that was deleted has no database any more, and must not get a new one.
        await this.utils.ignoreErrors(
            this.sites.getSiteDb(siteId).then((db) => db.deleteRecords(REGISTERED_DEVICES_TABLE, { ...device })),
        );
        await this.forgetPending(siteId);
    }

    private canSucceedLater(error: unknown): boolean {
        const { errorcode = '' } = (error ?? {}) as CoreWSErrorFields;

        return !this.utils.isWebServiceError(error) && !ENDED_SESSION.includes(errorcode);
    }

    /** Notes what it takes to ask the site when the account is gone. */
    private async keepPending(siteId: string, visitor: CoreSite): Promise<void> {
        const { functionsByName: _functions, userprivateaccesskey: _key, ...info } = visitor.getInfo() ?? ({} as CoreSiteInfo);
        const store = async () =>
            this.store.db.insertRecord(PENDING_UNREGISTER_TABLE, {
                siteid: siteId,
                siteurl: visitor.getURL(),
                token: await this.credentials.protect(visitor.getToken()),
                info: JSON.stringify(info),
            });
        await this.utils.ignoreErrors(store());
    }

    private async forgetPending(siteId: string): Promise<void> {
        await this.utils.ignoreErrors(this.store.db.deleteRecords(PENDING_UNREGISTER_TABLE, { siteid: siteId }));
    }
}
