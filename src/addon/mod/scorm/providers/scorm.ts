import { inject, Service } from '@angular/core';

import { CoreCourseActivityRecords } from '@core/activity/classes/activity-records';
import { CoreFileProvider } from '@providers/file';
import { CoreFilepoolFiles } from '@providers/filepool/files';
import { CoreSite } from '@providers/site';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import type { CoreActivityWSOptions } from '@providers/sites/records';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreWSError } from '@providers/ws/error';
import { CoreWSExternalWarning } from '@providers/ws/records';

import * as constants from '../constants';
import { countAttempts } from '../classes/grades';
import type {
    AddonModScormAccessInformation,
    AddonModScormAttemptCountResult,
    AddonModScormAttemptData,
    AddonModScormDataEntry,
    AddonModScormRecord,
    AddonModScormScoRecord,
    AddonModScormUserData,
} from './records';
import { AddonModScormOfflineProvider, AddonModScormTrack, AddonModScormTrackRecord, isReported } from './scorm-offline';

declare module '@providers/events' {
    interface CoreEventsData {
        /** A package has reported something, which is kept. */
        [AddonModScormProvider.UPDATE_TOC_EVENT]: CoreEventSiteData & { scormId: number };
        /** The site does not take what a package reports. It is sent later. */
        [AddonModScormProvider.GO_OFFLINE_EVENT]: CoreEventSiteData & { scormId: number };
        [AddonModScormProvider.LAUNCH_NEXT_SCO_EVENT]: CoreEventSiteData & { scormId: number };
        [AddonModScormProvider.LAUNCH_PREV_SCO_EVENT]: CoreEventSiteData & { scormId: number };
        [AddonModScormProvider.DATA_SENT_EVENT]: CoreEventSiteData & { scormId: number; scoId: number; attempt: number };
    }
}

const ENTRY = { element: '' } as const;
const FRESH = { readingStrategy: CoreSitesReadingStrategy.OnlyNetwork };

/** What a site knows of the packages that keep score, and what this device adds to it. */
@Service()
export class AddonModScormProvider {
    static readonly COMPONENT = 'bvaModScorm';

    // The app's own screens follow what is played by themselves. These are for scripts of sites.
    static readonly UPDATE_TOC_EVENT = 'addon_mod_scorm_update_toc';
    static readonly GO_OFFLINE_EVENT = 'addon_mod_scorm_go_offline';
    /** An object that has ended leads to the one after or before it. */
    static readonly LAUNCH_NEXT_SCO_EVENT = 'addon_mod_scorm_launch_next_sco';
    static readonly LAUNCH_PREV_SCO_EVENT = 'addon_mod_scorm_launch_prev_sco';
    static readonly DATA_SENT_EVENT = 'addon_mod_scorm_data_sent';

    static {
        // Scripts of sites look for them here.
        Object.assign(this, constants);
    }

    private readonly files = inject(CoreFileProvider);
    private readonly filepool = inject(CoreFilepoolFiles);
    private readonly offline = inject(AddonModScormOfflineProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);

    readonly records = new CoreCourseActivityRecords<AddonModScormRecord>({
        type: 'scorm',
        component: AddonModScormProvider.COMPONENT,
        method: 'mod_scorm_get_scorms_by_courses',
        list: 'scorms',
        complete: (scorm, { warnings }) => {
            const warning = (warnings as CoreWSExternalWarning[] | undefined)?.find(({ itemid }) => itemid === scorm.id);
            if (scorm.timeopen === undefined && warning) {
                scorm.warningMessage = warning.message;
            }
        },
    });

    /** All that is in a package, organisations included, or what is in one of these. */
    async getScos(
        scormId: number,
        { organization, ...options }: CoreActivityWSOptions & { organization?: string } = {},
    ): Promise<AddonModScormScoRecord[]> {
        const answer = await this.records.read<{ scoes: AddonModScormScoRecord[] }>(
            scormId,
            'mod_scorm_get_scorm_scoes',
            { scormid: scormId },
            { 'scoes!': [{ id: 0, identifier: '', parent: '' }] },
            { ...options, updateFrequency: CoreSite.FREQUENCY_SOMETIMES },
        );

        return answer.scoes.filter((sco) => !organization || sco.organization === organization);
    }

    async getAccessInformation(scormId: number, options: CoreActivityWSOptions = {}): Promise<AddonModScormAccessInformation> {
        const method = 'mod_scorm_get_scorm_access_information';
        const site = await this.sites.getSite(options.siteId);

        return site.wsAvailable(method) ? this.records.read(scormId, method, { scormid: scormId }, {}, options) : {};
    }

    /** How many attempts the site knows. */
    async getAttemptCountOnline(
        scormId: number,
        { userId, ignoreMissing, ...options }: CoreActivityWSOptions & { userId?: number; ignoreMissing?: boolean } = {},
    ): Promise<number> {
        const site = await this.sites.getSite(options.siteId);
        const answer = await this.records.read<{ attemptscount: number }>(
            scormId,
            'mod_scorm_get_scorm_attempt_count',
            { scormid: scormId, userid: userId || site.getUserId(), ignoremissingcompletion: ignoreMissing ? 1 : 0 },
            { attemptscount: 0 },
            { ...options, updateFrequency: CoreSite.FREQUENCY_SOMETIMES },
        );

        return answer.attemptscount;
    }

    async getAttemptCount(scormId: number, options: CoreActivityWSOptions = {}): Promise<AddonModScormAttemptCountResult> {
        const [online, offline] = await Promise.all([
            this.getAttemptCountOnline(scormId, options),
            this.offline.getAttempts(scormId, options.siteId),
        ]);

        return countAttempts(
            online,
            offline.map(({ attempt }) => attempt),
        );
    }

    /** What the site knows of an attempt. Of one that is not there, 0 for example, it tells what all begin with. */
    async getScormUserDataOnline(
        scormId: number,
        attempt: number,
        options?: CoreActivityWSOptions,
    ): Promise<AddonModScormAttemptData> {
        const { data } = await this.records.read<{
            data: { scoid: number; userdata: AddonModScormDataEntry[]; defaultdata: AddonModScormDataEntry[] }[];
        }>(
            scormId,
            'mod_scorm_get_scorm_user_data',
            { scormid: scormId, attempt },
            { 'data!': [{ scoid: 0, userdata: [ENTRY], defaultdata: [ENTRY] }] },
            options,
        );

        return Object.fromEntries(
            data.map(({ scoid, userdata, defaultdata }) => [
                scoid,
                { scoid, userdata: toMap(userdata), defaultdata: toMap(defaultdata) },
            ]),
        );
    }

    /** The same, with what was done on this device since then. With `offline`, the attempt may begin here. */
    async getScormUserData(
        scormId: number,
        attempt: number,
        { offline, ...options }: CoreActivityWSOptions & { offline?: boolean } = {},
    ): Promise<AddonModScormAttemptData> {
        const [isStored, tracks] = await Promise.all([
            this.offline.attempts.has({ scormid: scormId, attempt }, options.siteId),
            this.offline.getTracks(scormId, attempt, options.siteId),
        ]);
        if (!isStored && !offline) {
            return this.getScormUserDataOnline(scormId, attempt, options);
        }

        return enterTracks(await this.searchOnlineAttemptUserData(scormId, attempt, options), tracks);
    }

    /** What the site said of an attempt or, if it cannot be asked, of the one closest before it. */
    async searchOnlineAttemptUserData(
        scormId: number,
        attempt: number,
        options?: CoreActivityWSOptions,
    ): Promise<AddonModScormAttemptData> {
        try {
            return await this.getScormUserDataOnline(scormId, attempt, options);
        } catch (error) {
            if (attempt <= 0) {
                throw error;
            }
        }

        return this.searchOnlineAttemptUserData(scormId, attempt - 1, options);
    }

    /** Sends what an object has reported. */
    async saveTracksOnline(
        scoid: number,
        attempt: number,
        tracks: readonly AddonModScormDataEntry[],
        siteId: string,
    ): Promise<number[]> {
        const site = await this.sites.getSite(siteId);
        const answer = await site.write<{ trackids?: number[] }>('mod_scorm_insert_scorm_tracks', { scoid, attempt, tracks });
        if (!answer?.trackids) {
            throw CoreWSError.refused();
        }

        return answer.trackids;
    }

    /** Reads anew what changes with an attempt, and gives what the site knows of it. */
    async refreshAttempt(scormId: number, attempt: number, siteId: string): Promise<AddonModScormAttemptData> {
        const [data] = await Promise.all([
            this.getScormUserDataOnline(scormId, attempt, { ...FRESH, siteId }),
            this.getAttemptCountOnline(scormId, { ...FRESH, siteId }),
        ]);

        return data;
    }

    /** Key of the text that says why a package cannot be played; nothing if it can. */
    isScormUnsupported({ version, packageurl, protectpackagedownloads }: AddonModScormRecord): string | undefined {
        if (version && !/1\.2$/.test(version)) {
            return 'addon.mod_scorm.errorinvalidversion';
        }
        if (Number(protectpackagedownloads)) {
            return 'addon.mod_scorm.errornotdownloadable';
        }

        return /^https?:\/\/.+\/pluginfile\.php\//i.test(packageurl ?? '') ? undefined : 'addon.mod_scorm.errorpackagefile';
    }

    /** Where the package lies on the device. It stays packed: that is one file to write, and to replace by a newer one. */
    getPackagePath(moduleUrl: string, siteId: string): Promise<string> {
        return this.filepool.getPackageDirPathByUrl(siteId, moduleUrl);
    }

    /** The address at which an object plays. Fails when the package is not on the device. */
    async getScoSrc({ launch, extradata }: AddonModScormScoRecord, moduleUrl: string, siteId: string): Promise<string> {
        const parameters = extradata?.find(({ element }) => element === 'parameters')?.value.replace(/^\?/, '');
        const address = parameters ? `${launch}${launch.includes('?') ? '&' : '?'}${parameters}` : launch;
        if (/^(?:https?:\/\/|www\.)/i.test(address)) {
            return address.replace(/^www\./i, 'https://$&');
        }
        const entry = await this.files.getFile(await this.getPackagePath(moduleUrl, siteId));

        return `${entry.toURL()}/${address.replace(/^\//, '')}`;
    }

    /** Whether an object is a document, which frames do not show everywhere: it opens elsewhere. */
    isDocument({ launch }: AddonModScormScoRecord): boolean {
        return !/^\w+:/.test(launch) && /\.(?:pdf|docx?|xlsx?|pptx?|od[tsp]|rtf|epub)$/i.test(launch);
    }

    /** Takes a document out of its package, to be opened, and gives its address. */
    async unpackDocument({ launch }: AddonModScormScoRecord, moduleUrl: string, siteId: string): Promise<string> {
        const path = await this.getPackagePath(moduleUrl, siteId);
        const unpack = (name: string) =>
            this.files.unpackFile(path, name, `${CoreFileProvider.TMPFOLDER}/${name.slice(name.lastIndexOf('/') + 1)}`);
        // Some packages write the plain name, others a link: "./more/tide%20table.pdf".
        const entry = await unpack(launch.replace(/^\//, '')).catch(() =>
            unpack(this.textUtils.decodeURIComponent(new URL(launch, 'https://package/').pathname.slice(1))),
        );

        return entry.toURL();
    }

    logLaunchSco(scormid: number, scoid: number, name: string, siteId?: string): Promise<void> {
        return this.records.logView('mod_scorm_launch_sco', { scormid, scoid }, scormid, name, siteId);
    }

    logView(scormid: number, name?: string, siteId?: string): Promise<void> {
        return this.records.logActivityView(scormid, name, siteId);
    }
}

const toMap = (entries: readonly AddonModScormDataEntry[]) =>
    Object.fromEntries(entries.map(({ element, value }) => [element, String(value ?? '')]));

/** What an attempt looks like with what this device knows of it, in the way of the site. */
function enterTracks(data: AddonModScormAttemptData, tracks: readonly AddonModScormTrackRecord[]): AddonModScormAttemptData {
    const bySco = Map.groupBy(tracks, ({ scoid }) => scoid);
    const ids = new Set([...Object.keys(data).map(Number), ...bySco.keys()]);

    return Object.fromEntries(
        [...ids].map((scoid): [number, AddonModScormUserData] => {
            const known = data[scoid] ?? { scoid, userdata: {}, defaultdata: {} };
            const own = Object.fromEntries((bySco.get(scoid) ?? []).map(({ element, value }) => [element, value]));
            const computed = Object.entries(known.userdata).filter(([element]) => !isReported(element));
            // Some sites repeat there what was reported, maybe in an earlier attempt.
            const defaults = Object.entries(known.defaultdata).filter(([element]) => !(element in known.userdata));

            return [
                scoid,
                {
                    scoid,
                    userdata: { ...Object.fromEntries(computed), ...formatInteractions(own) },
                    defaultdata: Object.fromEntries(defaults),
                },
            ];
        }),
    );
}

/** What an attempt looks like with what was reported since then. */
export function enterReported(data: AddonModScormAttemptData, tracks: readonly AddonModScormTrack[]): AddonModScormAttemptData {
    const entered = { ...data };
    for (const { scoid, element, value } of tracks) {
        const known = entered[scoid] ?? { scoid, userdata: {}, defaultdata: {} };
        const userdata = { ...known.userdata, ...formatInteractions({ ...known.userdata, [element]: value }) };
        entered[scoid] = { ...known, userdata };
    }

    return entered;
}

/** Adds what a site works out from what an object has reported. */
export function formatInteractions(reported: Record<string, string>): Record<string, string> {
    const score = parseFloat(reported['cmi.core.score.raw']);

    return {
        ...reported,
        status: (reported['cmi.core.lesson_status'] ?? '').replace('not attempted', 'notattempted'),
        score_raw: isNaN(score) ? '' : String(Math.round(score * 100) / 100),
        total_time: reported['cmi.core.total_time'] || '00:00:00',
        session_time: reported['cmi.core.session_time'] || '00:00:00',
    };
}
