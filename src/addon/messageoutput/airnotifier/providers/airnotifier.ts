import { inject, Service } from '@angular/core';

import { CoreConfigConstants } from '@configconstants';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { getCachePreSets } from '@providers/sites/reading-strategies';
import { CoreWSError, CoreWSErrorFields } from '@providers/ws';

const GET_DEVICES = 'message_airnotifier_get_user_devices';
const ENABLE_DEVICE = 'message_airnotifier_enable_device';

/** A device of the user to which the site pushes. */
export interface AddonMessageOutputAirnotifierDevice {
    id: number;
    name?: string;
    model?: string;
    platform?: string;
    version?: string;
    pushid?: string;
    enable: boolean | number;
}

/** The devices that a site reaches through its push gateway. */
@Service()
export class AddonMessageOutputAirnotifierProvider {
    static readonly ROOT_CACHE_KEY = 'bvaMessageOutputAirnotifier:';

    private readonly logger = inject(CoreLoggerProvider).getInstance('AddonMessageOutputAirnotifier');
    private readonly sites = inject(CoreSitesProvider);

    isEnabled(): boolean {
        return [GET_DEVICES, ENABLE_DEVICE].every((name) => this.sites.wsAvailableInCurrentSite(name));
    }

    /** @param ignoreCache Whether to ask the site, or fail. */
    async getUserDevices(ignoreCache = false, siteId?: string): Promise<AddonMessageOutputAirnotifierDevice[]> {
        this.logger.debug('Get user devices');
        const site = await this.sites.getSite(siteId);
        const { devices } = await site.read<{ devices: AddonMessageOutputAirnotifierDevice[] }>(
            GET_DEVICES,
            { appid: CoreConfigConstants.app_id },
            {
                cacheKey: this.getUserDevicesCacheKey(),
                updateFrequency: CoreSite.FREQUENCY_RARELY,
                ...getCachePreSets(ignoreCache),
                shape: { devices: [{ id: 0 }] },
            },
        );

        return devices;
    }

    async enableDevice(deviceId: number, enable: boolean, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        const { success, warnings } = await site.write<{ success: boolean; warnings?: CoreWSErrorFields[] }>(ENABLE_DEVICE, {
            deviceid: deviceId,
            enable: enable ? 1 : 0,
        });
        if (!success) {
            throw warnings?.length ? new CoreWSError(warnings[0]) : undefined;
        }
    }

    async invalidateUserDevices(siteId?: string): Promise<void> {
        await (await this.sites.getSite(siteId)).invalidateWsCacheForKey(this.getUserDevicesCacheKey());
    }

    protected getUserDevicesCacheKey(): string {
        return `${AddonMessageOutputAirnotifierProvider.ROOT_CACHE_KEY}userDevices`;
    }
}
