import { inject, Service } from '@angular/core';

import { CoreGroupsProvider } from '@core/course/providers/groups';
import {
    CoreAttachment,
    CoreFileUploaderOfflineFiles,
    CoreFileUploaderProvider,
    CoreLocalAttachment,
} from '@core/fileuploader/providers/fileuploader';
import { CoreAppProvider } from '@providers/app';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import { CoreActivityWSOptions } from '@providers/sites/records';
import { sum } from '@singletons/array';
import { makeSingleton } from '@singletons/core.singletons';

import type { AddonModAssignPluginSources } from '../classes/submission-handler';
import { AddonModAssignProvider, withoutShown } from './assign';
import { AddonModAssignOfflineGradeEntry, AddonModAssignOfflineProvider } from './assign-offline';
import { AddonModAssignFeedbackDelegate } from './feedback-delegate';
import type {
    AddonModAssignAssign,
    AddonModAssignFeedback,
    AddonModAssignListedSubmission,
    AddonModAssignParticipant,
    AddonModAssignPlugin,
    AddonModAssignPluginData,
    AddonModAssignSubmission,
} from './records';
import { getOwner, getStudentKey, isBlindMarking, SubmissionStatus } from './statuses';
import { AddonModAssignSubmissionDelegate } from './submission-delegate';

/** What the controls of a form hold, by name. */
type InputData = Record<string, unknown>;

/** What the screens of assignments ask of all plug-ins of a submission together, and of all participants. */
@Service()
export class AddonModAssignHelperProvider {
    private readonly app = inject(CoreAppProvider);
    private readonly assignments = inject(AddonModAssignProvider);
    private readonly feedbackPlugins = inject(AddonModAssignFeedbackDelegate);
    private readonly groups = inject(CoreGroupsProvider);
    private readonly offline = inject(AddonModAssignOfflineProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly submissionPlugins = inject(AddonModAssignSubmissionDelegate);
    private readonly uploader = inject(CoreFileUploaderProvider);

    /** A new attempt can always be begun; what is there already, only if each plug-in can do it. */
    async canEditSubmissionOffline(assign: AddonModAssignAssign, submission?: AddonModAssignSubmission): Promise<boolean> {
        if (!submission) {
            return false;
        }
        const isNew = submission.status === SubmissionStatus.new || submission.status === SubmissionStatus.reopened;

        return (
            isNew ||
            (await ofAll(submission, (plugin) => this.submissionPlugins.canPluginEditOffline(assign, submission, plugin))).every(
                Boolean,
            )
        );
    }

    /** Drops what plug-ins kept for the form only. */
    async clearSubmissionPluginTmpData(
        assign: AddonModAssignAssign,
        submission: AddonModAssignSubmission,
        inputData: InputData,
    ): Promise<void> {
        await ofAll(submission, (plugin) =>
            this.submissionPlugins.clearPluginTmpData(assign, submission, plugin, inputData).catch(() => undefined),
        );
    }

    /** Begins a new attempt with what an earlier one held. */
    async copyPreviousAttempt(
        assign: AddonModAssignAssign,
        previous: AddonModAssignSubmission,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<void> {
        const data: AddonModAssignPluginData = {};
        await ofAll(previous, (plugin) =>
            this.submissionPlugins.copyPluginSubmissionData(assign, plugin, data, undefined, siteId),
        );
        if (Object.keys(data).length) {
            // Another account may have been opened while the files went up.
            await this.assignments.saveSubmissionOnline(assign.id, data, siteId);
        }
    }

    /** One that is not on the site. */
    createEmptySubmission(): AddonModAssignListedSubmission {
        return { id: 0, attemptnumber: 0, timemodified: 0, status: SubmissionStatus.new };
    }

    /**
     * Who takes part. Those who may see no list of all get what their groups list.
     *
     * @param wantedId Of somebody whose own group is enough: without a connection the others may be missing.
     */
    async getParticipants(
        assign: AddonModAssignAssign,
        groupId = 0,
        options: CoreActivityWSOptions = {},
        wantedId?: number,
    ): Promise<AddonModAssignParticipant[]> {
        const all = { cmId: assign.cmid, ...options, siteId: options.siteId ?? this.sites.getCurrentSiteId() };
        const listing = this.assignments.listParticipants(assign.id, groupId, all);
        // Without a connection they have no list of all either.
        if (groupId || (await listing.catch(() => [])).length) {
            return listing;
        }
        const { groups } = await this.groups.getActivityGroupInfo(assign.cmid, false, undefined, all.siteId);
        if (!groups.length) {
            return listing;
        }
        const reading = groups.map(({ id }) => this.assignments.listParticipants(assign.id, id, all));
        const known = (await Promise.all(reading.map((list) => list.catch(() => [])))).flat();
        const found = known.some(({ id }) => id === wantedId) ? known : (await Promise.all(reading)).flat();
        const byId = new Map(found.map((participant) => [participant.id, participant]));

        return [...byId.values()].sort((a, b) => a.id - b.id);
    }

    /** Who else gets the grade that a student's whole group is given, as `getStudentKey` gives them. */
    async findTeamMates(
        { assignid, courseid, userid }: Pick<AddonModAssignOfflineGradeEntry, 'assignid' | 'courseid' | 'userid'>,
        siteId: string,
    ): Promise<number[]> {
        const assign = await this.assignments.getAssignmentById(courseid, assignid, { siteId });
        const stored = { siteId, readingStrategy: CoreSitesReadingStrategy.PreferCache };
        if (userid < 0 && !isBlindMarking(assign)) {
            // They have other ids by now.
            return [];
        }
        const submitId = Math.abs(userid);
        const participants = await this.getParticipants(assign, 0, stored, submitId);
        const own = participants.find(({ id }) => id === submitId);
        const mates = participants.filter((other) => own && other !== own && getTeam(other) === getTeam(own));

        return mates.map(({ id }) => id * Math.sign(userid));
    }

    /** The grades that wait on this device, by what `getStudentKey` gives. What a whole group was given waits for each of its members. */
    async getWaitingGrades(
        assignId: number,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<ReadonlyMap<number, AddonModAssignOfflineGradeEntry>> {
        const rows = await this.offline.getAssignSubmissionsGrade(assignId, siteId).catch(() => []);
        const grades = new Map<number, AddonModAssignOfflineGradeEntry>();
        for (const row of rows.sort((a, b) => a.timemodified - b.timemodified)) {
            const mates = row.applytoall ? await this.findTeamMates(row, siteId).catch(() => []) : [];
            for (const userid of mates) {
                const own = grades.get(userid);
                grades.set(userid, {
                    ...row,
                    userid,
                    // What a member is given from here on is for that one alone, and only one of them begins a new attempt.
                    addattempt: 0,
                    applytoall: 0,
                    outcomes: own?.outcomes ?? {},
                    plugindata: { ...own?.plugindata, ...withoutShown(row.plugindata) },
                });
            }
            grades.set(row.userid, row);
        }

        return grades;
    }

    /** The settings of a plug-in, by name. */
    getPluginConfig({ configs }: AddonModAssignAssign, subtype: string, type: string): Record<string, string> {
        const own = configs.filter((config) => config.subtype === subtype && config.plugin === type);

        return Object.fromEntries(own.map(({ name, value }) => [name, value]));
    }

    /** The types of the plug-ins that an assignment uses. */
    getPluginsEnabled({ configs }: AddonModAssignAssign, subtype: string): { type: string }[] {
        return configs
            .filter((config) => config.subtype === subtype && config.name === 'enabled' && parseInt(config.value, 10) === 1)
            .map(({ plugin }) => ({ type: plugin }));
    }

    /** The plug-ins of a submission. Before the first word is written some sites name none: then those that it will have. */
    getSubmissionPlugins(assign: AddonModAssignAssign, submission?: AddonModAssignSubmission): AddonModAssignPlugin[] {
        return submission?.plugins?.length
            ? submission.plugins
            : this.getPluginsEnabled(assign, 'assignsubmission').map(({ type }) => ({ type, name: type }));
    }

    /** In bytes. */
    async getSubmissionSizeForCopy(assign: AddonModAssignAssign, previous: AddonModAssignSubmission): Promise<number> {
        return sum(await ofAll(previous, (plugin) => this.submissionPlugins.getPluginSizeForCopy(assign, plugin)));
    }

    /** In bytes. */
    async getSubmissionSizeForEdit(
        assign: AddonModAssignAssign,
        submission: AddonModAssignSubmission,
        inputData: InputData,
    ): Promise<number> {
        return sum(
            await ofAll(submission, (plugin) =>
                this.submissionPlugins.getPluginSizeForEdit(assign, submission, plugin, inputData),
            ),
        );
    }

    /**
     * Who takes part in a group, each with a submission: those of the list first, then an empty one for everybody else. Nobody learns
     * a name where marking is blind.
     */
    async getSubmissionsUserData(
        assign: AddonModAssignAssign,
        submissions: AddonModAssignSubmission[] = [],
        groupId?: number,
        options: CoreActivityWSOptions = {},
    ): Promise<AddonModAssignListedSubmission[]> {
        const all = { cmId: assign.cmid, ...options };
        const participants = new Map((await this.getParticipants(assign, groupId, all)).map((entry) => [entry.id, entry]));
        const isBlind = isBlindMarking(assign);

        const listed = submissions.map(async (submission): Promise<AddonModAssignListedSubmission | undefined> => {
            const { userid = 0 } = submission;
            const submitid = getOwner(submission);
            const participant = participants.get(submitid);
            if (submitid <= 0 || !participant) {
                return undefined;
            }
            participants.delete(submitid);
            const row: AddonModAssignListedSubmission = {
                ...submission,
                submitid,
                ...describeGroups(participant),
                ...(isBlind ? {} : describePerson(participant)),
            };
            if (isBlind && userid > 0) {
                // The site does not hide who it is.
                delete row.userid;
                row.blindid = await this.assignments.getAssignmentUserMappings(assign.id, submitid, all);
            }

            return row.userfullname || row.blindid ? row : undefined;
        });
        const rows = (await Promise.all(listed)).filter((row) => !!row);

        const ofTeams = new Map(
            assign.teamsubmission
                ? submissions.filter(({ userid, blindid }) => !userid && !blindid).map((entry) => [entry.groupid ?? 0, entry])
                : [],
        );
        const others = [...participants.values()]
            .sort((a, b) => a.id - b.id)
            .map((participant) => ({
                ...this.createEmptySubmission(),
                status: participant.submitted ? SubmissionStatus.submitted : SubmissionStatus.new,
                ...findOfTeam(ofTeams, participant),
                submitid: participant.id,
                ...describeGroups(participant),
                ...(isBlind ? { blindid: participant.id } : { userid: participant.id, ...describePerson(participant) }),
            }));

        return [...rows, ...others];
    }

    /** A plug-in that cannot tell counts as changed: nothing that was written must get lost. */
    async hasSubmissionDataChanged(
        assign: AddonModAssignAssign,
        submission: AddonModAssignSubmission,
        inputData: InputData,
    ): Promise<boolean> {
        const changes = await ofAll(submission, (plugin) =>
            this.submissionPlugins.hasPluginDataChanged(assign, submission, plugin, inputData).catch(() => true),
        );

        return changes.some(Boolean);
    }

    /** The same for what a grader wrote. */
    async hasFeedbackDataChanged(
        assign: AddonModAssignAssign,
        submission: AddonModAssignSubmission | undefined,
        feedback: AddonModAssignFeedback,
        userId: number,
    ): Promise<boolean> {
        try {
            const data = await this.prepareFeedbackPluginData(assign.id, getStudentKey(assign, userId), feedback);
            const changes = await ofAll(feedback, (plugin) =>
                this.feedbackPlugins.hasPluginDataChanged(
                    assign,
                    submission ?? this.createEmptySubmission(),
                    plugin,
                    data,
                    userId,
                ),
            );

            return changes.some(Boolean);
        } catch {
            return true;
        }
    }

    /** What goes with a grade. @param studentKey What `getStudentKey` gives. */
    async prepareFeedbackPluginData(
        assignId: number,
        studentKey: number,
        feedback: AddonModAssignFeedback,
        siteId?: string,
    ): Promise<AddonModAssignPluginData> {
        const data: AddonModAssignPluginData = {};
        await ofAll(feedback, (plugin) =>
            this.feedbackPlugins.preparePluginFeedbackData(assignId, studentKey, plugin, data, siteId),
        );

        return data;
    }

    /**
     * What the form holds, as it is sent or, if `offline` is set, stored. Fails with a text for the user.
     *
     * @param sources Learns what comes from which plug-in.
     */
    async prepareSubmissionPluginData(
        assign: AddonModAssignAssign,
        submission: AddonModAssignSubmission,
        inputData: InputData,
        offline?: boolean,
        userId?: number,
        siteId?: string,
        sources: AddonModAssignPluginSources = {},
    ): Promise<AddonModAssignPluginData> {
        const data: AddonModAssignPluginData = {};
        const prepareOne = async (plugin: AddonModAssignPlugin, isStored = offline) => {
            const part: AddonModAssignPluginData = {};
            await this.submissionPlugins.preparePluginSubmissionData(
                assign,
                submission,
                plugin,
                inputData,
                part,
                isStored,
                userId,
                siteId,
            );
            Object.assign(data, part);
            sources[plugin.type] = Object.keys(part);
        };
        const prepare = (isWanted: (plugin: AddonModAssignPlugin) => boolean) =>
            ofAll({ plugins: submission.plugins?.filter(isWanted) }, (plugin) =>
                offline && this.app.isOnline() && this.submissionPlugins.isSentAsStored(plugin.type)
                    ? prepareOne(plugin, false).catch((error) => {
                          // A text is what the plug-in says to the user.
                          if (typeof error === 'string') {
                              throw error;
                          }

                          return prepareOne(plugin);
                      })
                    : prepareOne(plugin),
            );
        await prepare(({ type }) => !this.submissionPlugins.keepsFiles(type));
        await prepare(({ type }) => this.submissionPlugins.keepsFiles(type));

        return data;
    }

    /** The files that wait with a submission in one of its folders. Fails when there is no folder. */
    async getStoredSubmissionFiles(
        assignId: number,
        folderName: string,
        userId?: number,
        siteId?: string,
    ): Promise<CoreLocalAttachment[]> {
        return this.uploader.getStoredFiles(await this.getPluginFolder(assignId, folderName, userId, siteId));
    }

    /** Where a plug-in keeps the files that wait with a submission. */
    async getPluginFolder(assignId: number, folderName: string, userId?: number, siteId?: string): Promise<string> {
        return `${await this.offline.getSubmissionFolder(assignId, userId, siteId)}/${folderName}`;
    }

    /** Uploads all files into a new draft area, and gives its id. */
    uploadFiles(assignId: number, files: CoreAttachment[], siteId?: string): Promise<number> {
        return this.uploader.uploadOrReuploadFiles(files, AddonModAssignProvider.COMPONENT, assignId, siteId);
    }

    uploadOrStoreFiles(
        assignId: number,
        folderName: string,
        files: CoreAttachment[],
        offline: true,
        userId?: number,
        siteId?: string,
    ): Promise<CoreFileUploaderOfflineFiles>;
    uploadOrStoreFiles(
        assignId: number,
        folderName: string,
        files: CoreAttachment[],
        offline?: boolean,
        userId?: number,
        siteId?: string,
    ): Promise<CoreFileUploaderOfflineFiles | number>;
    /** Stores the files of a form for later, or uploads them at once. */
    async uploadOrStoreFiles(
        assignId: number,
        folderName: string,
        files: CoreAttachment[],
        offline?: boolean,
        userId?: number,
        siteId?: string,
    ): Promise<CoreFileUploaderOfflineFiles | number> {
        return offline
            ? this.uploader.storeFilesToUpload(await this.getPluginFolder(assignId, folderName, userId, siteId), files)
            : this.uploadFiles(assignId, files, siteId);
    }
}

export class AddonModAssignHelper extends makeSingleton(AddonModAssignHelperProvider) {}

/** Asks something of all plug-ins at once. */
function ofAll<T>(
    { plugins = [] }: { plugins?: AddonModAssignPlugin[] },
    ask: (plugin: AddonModAssignPlugin) => Promise<T>,
): Promise<T[]> {
    return Promise.all(plugins.map(ask));
}

const describePerson = ({ fullname, profileimageurl }: AddonModAssignParticipant) => ({
    userfullname: fullname,
    userprofileimageurl: profileimageurl,
});

/** The group with which somebody hands in. Who belongs to none, or to several, does so with all others like them: that is 0. */
export const getTeam = ({ groupid, groups = [] }: AddonModAssignParticipant): number =>
    groupid ?? (groups.length === 1 ? groups[0].id : 0);

/** What a participant's group has handed in, where sites list that once and not for each member. */
function findOfTeam(
    ofTeams: ReadonlyMap<number, AddonModAssignSubmission>,
    participant: AddonModAssignParticipant,
): AddonModAssignListedSubmission | undefined {
    const found = ofTeams.get(getTeam(participant));

    // Members are graded one by one.
    return found && { ...found, gradingstatus: undefined, isOfTeam: true };
}

const describeGroups = ({ groups, groupid, groupname }: AddonModAssignParticipant) => ({
    manyGroups: !!groups && groups.length > 1,
    noGroups: !!groups && !groups.length,
    ...(groupname ? { groupid, groupname } : {}),
});
