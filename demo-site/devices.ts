/*
 * Describes a push device and gives access to the site's list of them, kept in its store under
 * 'devices' and empty at first.
 */
import type { SiteState } from './state.ts';

/** A device that gets pushes for a user. */
export interface Device {
    id: number;
    user: number;
    appid: string;
    name: string;
    model: string;
    platform: string;
    version: string;
    pushid: string;
    uuid: string;
    enable: boolean;
    timecreated: number;
    timemodified: number;
}

export const devices = (site: SiteState): Device[] => site.store<Device[]>('devices', () => []);
