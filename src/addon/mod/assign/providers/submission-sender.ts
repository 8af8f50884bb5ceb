import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { getPath, getTakenNames, takeName, toSiteName } from '@core/fileuploader/classes/file-list';
import { type CoreFileUploaderOfflineFiles } from '@core/fileuploader/providers/fileuploader';
import { CoreSitePluginsWait } from '@core/siteplugins/providers/plugin-wait';
import { CoreFileProvider } from '@providers/file';
import { CoreSitesReadingStrategy } from '@providers/sites';
import { CoreActivityWSOptions } from '@providers/sites/records';
import { askSite, hasSameLinks } from '@providers/sync/arrival';
import { CoreOutboxSending } from '@providers/sync/outbox';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreWSError } from '@providers/ws';

import { AddonModAssignProvider } from './assign';
import { AddonModAssignHelperProvider } from './assign-helper';
import { AddonModAssignOfflineProvider, AddonModAssignOfflineSubmissionEntry } from './assign-offline';
import { AddonModAssignOriginalTexts } from './original-texts';
import type {
    AddonModAssignAssign,
    AddonModAssignPlugin,
    AddonModAssignPluginData,
    AddonModAssignSubmission,
    AddonModAssignSubmissionStatus,
} from './records';
import { getSubmissionObjectFromAttempt, SubmissionStatus } from './statuses';
import { AddonModAssignSubmissionDelegate } from './submission-delegate';

type Row = AddonModAssignOfflineSubmissionEntry;

/**
 * Takes submissions that wait to the site: first the content, then the word that it is final. It may have been stopped after any of
 * these steps, and goes on from there.
 */
@Service()
export class AddonModAssignSubmissionSender {
    private readonly assignments = inject(AddonModAssignProvider);
    private readonly files = inject(CoreFileProvider);
    private readonly helper = inject(AddonModAssignHelperProvider);
    private readonly offline = inject(AddonModAssignOfflineProvider);
    private readonly originals = inject(AddonModAssignOriginalTexts);
    private readonly plugins = inject(AddonModAssignSubmissionDelegate);
    private readonly pluginWait = inject(CoreSitePluginsWait);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly translate = inject(TranslateService);

    async send(row: Row, sending: CoreOutboxSending<Row>): Promise<void> {
        const { siteId, fresh } = sending;
        const assign = await this.assignments.getAssignmentById(row.courseid, row.assignid, { siteId });
        const status = await this.readStatus(assign, row, fresh);
        const mustBeSubmitted = this.mustBeSubmitted(assign, status, row);
        const getTime = ({ lastattempt }: AddonModAssignSubmissionStatus) =>
            getSubmissionObjectFromAttempt(assign, lastattempt)?.timemodified ?? 0;
        const isSeen = isSameWork(row.seen, getSubmissionObjectFromAttempt(assign, status.lastattempt));

        let isFirstTry = false;
        const savedTime = await sending.once('saved', async () => {
            isFirstTry = true;
            if (await this.isSaved(assign, row, isSeen || getTime(status) === row.onlinetimemodified, sending)) {
                return getTime(status);
            }
            await this.save(assign, status, row, sending);

            // A draft may be submitted while it is on its way.
            return assign.submissiondrafts ? this.readStatus(assign, row, fresh).then(getTime, () => undefined) : undefined;
        });

        if (mustBeSubmitted) {
            const isSaved = isSeen || (hasContent(row) && this.isOnSite(assign, status, row, true));
            if (!isFirstTry && savedTime !== undefined && savedTime !== getTime(status) && !isSaved) {
                // Somebody else has gone on with it since it was saved.
                throw this.createConflict();
            }
            await this.assignments.submitForGradingOnline(assign.id, !!row.submissionstatement, siteId);
        }
    }

    /** Reads how a submission stands: as it is shown, and its texts as they were written, since people write on. */
    async readBack(row: Row, siteId: string): Promise<void> {
        const assign = await this.assignments.getAssignmentById(row.courseid, row.assignid, { siteId });
        const fresh = { siteId, readingStrategy: CoreSitesReadingStrategy.OnlyNetwork };
        await Promise.all([
            this.readStatus(assign, row, fresh),
            Object.values(row.plugindata).some(isText) && this.originals.read(assign, siteId),
        ]);
    }

    /**
     * Whether the site has a row although its answer got lost: "partly" if it is saved, and not yet said to be final, or if an earlier
     * version may be all that is there.
     */
    async hasArrived(row: Row, siteId: string, wasTaken: boolean): Promise<boolean | 'partly'> {
        const assign = await this.assignments.getAssignmentById(row.courseid, row.assignid, { siteId });
        const status = await this.readStatus(assign, row, askSite(siteId));
        const { timemodified = 0 } = getSubmissionObjectFromAttempt(assign, status.lastattempt) ?? {};
        // A corrected file may be as long as the one before it, and a text with a corrected link has the same words.
        const isOld = hasContent(row) && timemodified === row.onlinetimemodified;
        // Only what was saved last becomes final.
        const isFinal = !!assign.submissiondrafts && !!row.submitted && !this.mustBeSubmitted(assign, status, row);
        const isThere = !isOld && this.isOnSite(assign, status, row, wasTaken && !isFinal);
        if (!this.mustBeSubmitted(assign, status, row)) {
            return isThere && wasTaken && hasFiles(row) && !isFinal ? 'partly' : isThere;
        }

        return isThere && hasContent(row) && 'partly';
    }

    /** Removes the files that waited with a submission. */
    async cleanUp(row: Row, siteId: string): Promise<void> {
        const assign = await this.assignments.getAssignmentById(row.courseid, row.assignid, { siteId }).catch(() => undefined);
        if (assign) {
            const submission = this.helper.createEmptySubmission();
            await Promise.allSettled(
                this.helper
                    .getSubmissionPlugins(assign)
                    .map((plugin) => this.plugins.deletePluginOfflineData(assign, submission, plugin, row, siteId)),
            );
        }
        const folder = await this.offline.getSubmissionFolder(row.assignid, row.userid, siteId);
        await this.files.removeDir(folder).catch(() => undefined);
    }

    /** Whether a plug-in on the site has the text that waits for it, with its links and pictures. */
    hasLinkedText(plugin: AddonModAssignPlugin, data: unknown): boolean {
        return (
            this.hasText(plugin, data) &&
            hasSameLinks(this.getText({ plugindata: { data } }), this.assignments.getSubmissionPluginText(plugin))
        );
    }

    private hasText(plugin: AddonModAssignPlugin, data: unknown, isExact = false): boolean {
        const text = this.assignments.getSubmissionPluginText(plugin);

        if (isText(data) && data.text === data.shown) {
            // Nobody has changed it, and it may be shown otherwise.
            return true;
        }

        return isText(data) && (isExact ? text === data.text : this.getWords(text) === this.getWords(data.text));
    }

    /** What the user wrote, to be read again when the site refuses it. */
    getText({ plugindata }: Pick<Row, 'plugindata'>): string {
        return Object.values(plugindata)
            .filter(isText)
            .map(({ text }) => text)
            .join('');
    }

    private mustBeSubmitted(assign: AddonModAssignAssign, { lastattempt }: AddonModAssignSubmissionStatus, row: Row): boolean {
        // The group's work may wait for the others, after the student's own word.
        const own = [lastattempt?.submission, lastattempt?.teamsubmission];
        const isSubmitted = own.some((submission) => submission?.status === SubmissionStatus.submitted);

        return !!assign.submissiondrafts && !!row.submitted && !isSubmitted;
    }

    /** Whether there is nothing to save. Fails if somebody else has changed the submission since the student saw it. */
    private async isSaved(
        assign: AddonModAssignAssign,
        row: Row,
        isSeen: boolean,
        { siteId, wasTaken }: CoreOutboxSending<Row>,
    ): Promise<boolean> {
        if (isSeen) {
            return !hasContent(row);
        }
        if (wasTaken && hasFiles(row)) {
            // What is there may be an earlier version with files of the same names and sizes.
            return false;
        }
        // After a break the newer version may be the student's own.
        const written = hasContent(row) && (await this.readStatus(assign, row, askSite(siteId)));
        if (written && this.isOnSite(assign, written, row, wasTaken)) {
            // The same words may lack a correction.
            return wasTaken || this.isOnSite(assign, written, row, true);
        }
        if (wasTaken) {
            return !hasContent(row);
        }
        throw this.createConflict();
    }

    private async save(
        assign: AddonModAssignAssign,
        status: AddonModAssignSubmissionStatus,
        row: Row,
        { siteId, once, wasTaken }: CoreOutboxSending<Row>,
    ): Promise<void> {
        const submission = getSubmissionObjectFromAttempt(assign, status.lastattempt) ?? this.helper.createEmptySubmission();
        const data: AddonModAssignPluginData = {};
        const plugins = this.helper.getSubmissionPlugins(assign, submission);
        const { sources } = row;
        const isReadable = ({ type }: AddonModAssignPlugin) => !sources[type]?.length || this.plugins.hasHandler(type);
        if (!plugins.every(isReadable)) {
            // The plug-ins of the site are still on their way, or belong to another account than the one on screen.
            throw this.pluginWait.createError(siteId);
        }
        const isLeftOut = ([type, names]: [string, string[] | undefined]) =>
            !plugins.some((plugin) => plugin.type === type) && names?.some((name) => isWork(row.plugindata[name]));
        if (Object.entries(sources).some(isLeftOut)) {
            // The teacher has switched off files, or texts, meanwhile. Only all of it together is the work.
            throw CoreWSError.refused(this.translate.instant('addon.mod_assign.nomoresubmissionsaccepted'));
        }
        const waiting = { ...row, wasTaken };
        await Promise.all(
            plugins.map((plugin) => this.plugins.preparePluginSyncData(assign, submission, plugin, waiting, data, siteId, once)),
        );
        if (!Object.keys(data).length) {
            // The app cannot read what it stored: it may lack a plug-in of the site just now.
            throw this.pluginWait.createError(siteId);
        }
        await this.assignments.saveSubmissionOnline(assign.id, data, siteId);
    }

    private readStatus(assign: AddonModAssignAssign, { userid }: Row, options: CoreActivityWSOptions) {
        return this.assignments.getSubmissionStatus(assign.id, { ...options, userId: userid, cmId: assign.cmid });
    }

    private createConflict(): CoreWSError {
        return CoreWSError.refused(this.translate.instant('addon.mod_assign.warningsubmissionmodified'));
    }

    /**
     * Whether the site holds the very content that waits. Of what nobody can compare that is not certain.
     *
     * @param isExact Whether the same words are not enough, since an earlier version may have them.
     */
    private isOnSite(assign: AddonModAssignAssign, status: AddonModAssignSubmissionStatus, row: Row, isExact: boolean): boolean {
        const plugins = getSubmissionObjectFromAttempt(assign, status.lastattempt)?.plugins ?? [];

        return Object.entries(row.plugindata).every(([name, data]) => {
            const plugin = plugins.find(({ type }) => name.startsWith(type));

            return !!plugin && (isFiles(data) ? this.hasFiles(plugin, data) : this.hasText(plugin, data, isExact));
        });
    }

    private hasFiles(plugin: AddonModAssignPlugin, { online, stored = [] }: CoreFileUploaderOfflineFiles): boolean {
        // As they were called on their way.
        const taken = getTakenNames(online);
        const waiting = stored.map(({ filename, filesize }) => `${toSiteName(takeName(taken, filename))} ${filesize}`);
        const onSite = this.assignments.getSubmissionPluginAttachments(plugin);
        const kept = new Set(online.map(getPath));
        const others = onSite.filter((file) => !kept.has(getPath(file)));

        return (
            onSite.length === online.length + waiting.length &&
            others.every(({ filename, filesize }) => waiting.includes(`${toSiteName(filename ?? '')} ${filesize}`))
        );
    }

    /** Sites tidy up what they store, so only the words count, and what is shown beside them. */
    private getWords(html: string): string {
        const pictures = html.match(/<(img|video|audio|iframe)\b/gi) ?? [];

        return this.textUtils.cleanTags(html).replace(/\s+/g, '') + pictures.join('').toLowerCase();
    }
}

/** Where all of a group have to submit their work, the word of each makes it newer, though nobody has changed it. */
const isSameWork = (one: AddonModAssignSubmission | null, other?: AddonModAssignSubmission): boolean =>
    !!one?.plugins && one.id === other?.id && JSON.stringify(one.plugins) === JSON.stringify(other.plugins);

const isRecord = (data: unknown): data is Record<string, unknown> => !!data && typeof data === 'object';
export const isText = (data: unknown): data is { text: string; shown?: string } =>
    isRecord(data) && typeof data.text === 'string';
const isFiles = (data: unknown): data is CoreFileUploaderOfflineFiles => isRecord(data) && Array.isArray(data.online);
const hasContent = ({ plugindata }: Row) => Object.keys(plugindata).length > 0;
const isOwnFiles = (data: unknown) => isFiles(data) && data.offline > 0;
const hasFiles = ({ plugindata }: Row) => Object.values(plugindata).some(isOwnFiles);
const isWork = (data: unknown) => isOwnFiles(data) || (isText(data) && !!data.text);
