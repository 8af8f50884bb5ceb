import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreFileHelperProvider } from '@providers/file-helper';
import { CoreSitesProvider } from '@providers/sites';
import { isOnlyShown, mergeShownText } from '@providers/sites/read-original';
import { askSite } from '@providers/sync/arrival';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreWSError } from '@providers/ws';
import type { CoreWSExternalFile } from '@providers/ws/records';

import type {
    AddonModAssignInputData,
    AddonModAssignSubmissionHandler,
    AddonModAssignWaitingSubmission,
} from '../../../classes/submission-handler';
import { AddonModAssignProvider } from '../../../providers/assign';
import { AddonModAssignHelperProvider } from '../../../providers/assign-helper';
import type {
    AddonModAssignAssign,
    AddonModAssignPlugin,
    AddonModAssignPluginData,
    AddonModAssignSubmission,
} from '../../../providers/records';
import { AddonModAssignWaitingData } from '../../../providers/waiting-data';
import { getWordLimit } from '../word-limit';

type Once = Parameters<NonNullable<AddonModAssignSubmissionHandler['prepareSyncData']>>[6];

/** A text as the site takes it. */
interface TextData {
    /** HTML, with placeholders for the addresses of the files in it. */
    text: string;
    format: 1;
    /** Of the draft area with these files; 0 if there are none. */
    itemid: number;
}

/** While it waits, the text keeps the site's records of its files: they go into a draft area when it is sent. */
type WaitingText = TextData & {
    files?: CoreWSExternalFile[];
    /** The text with which the student began, if that may lack languages. */
    shown?: string;
};

const PLACEHOLDER = '@@PLUGINFILE@@';

/** Texts that students write in the editor. */
@Service()
export class AddonModAssignSubmissionOnlineTextHandler implements AddonModAssignSubmissionHandler {
    readonly name = 'AddonModAssignSubmissionOnlineTextHandler';
    readonly type = 'onlinetext';

    private readonly assignments = inject(AddonModAssignProvider);
    private readonly fileHelper = inject(CoreFileHelperProvider);
    private readonly helper = inject(AddonModAssignHelperProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly waiting = inject(AddonModAssignWaitingData);

    isEnabled(): boolean {
        return true;
    }

    /** Older sites take no HTML. */
    isEnabledForEdit(): boolean {
        const site = this.sites.getCurrentSite();

        return !!site && (site.isVersionGreaterEqualThan('3.1.1') || site.checkIfAppUsesLocalMobile());
    }

    /**
     * A text that was stored only to be shown has gone through the filters of the site. What they add has attributes, so a text without
     * any is still the student's own. Another one would come back to the site with links and pictures in it that nobody wrote.
     */
    async canEditOffline(
        assign: AddonModAssignAssign,
        submission: AddonModAssignSubmission,
        plugin: AddonModAssignPlugin,
    ): Promise<boolean> {
        const isWaiting = !!(await this.getWaiting(assign, submission));
        const text = this.assignments.getSubmissionPluginText(plugin, true);

        return isWaiting || !isOnlyShown(plugin) || !/<[a-z][^<>]*=/i.test(text);
    }

    getComponent() {
        return import('../components/onlinetext').then((m) => m.AddonModAssignSubmissionOnlineTextComponent);
    }

    getPluginFiles(
        _assign: AddonModAssignAssign,
        _submission: AddonModAssignSubmission,
        plugin: AddonModAssignPlugin,
    ): CoreWSExternalFile[] {
        return this.assignments.getSubmissionPluginAttachments(plugin);
    }

    async copySubmissionData(
        assign: AddonModAssignAssign,
        plugin: AddonModAssignPlugin,
        pluginData: AddonModAssignPluginData,
        _userId?: number,
        siteId?: string,
    ): Promise<void> {
        const text = this.assignments.getSubmissionPluginText(plugin, true);
        const files = this.assignments.getSubmissionPluginAttachments(plugin);
        const itemid = files.length ? await this.helper.uploadFiles(assign.id, files, siteId) : 0;
        pluginData.onlinetext_editor = { text, format: 1, itemid } satisfies TextData;
    }

    async getSizeForCopy(_assign: AddonModAssignAssign, plugin: AddonModAssignPlugin): Promise<number> {
        const files = this.assignments.getSubmissionPluginAttachments(plugin);

        return this.assignments.getSubmissionPluginText(plugin, true).length + (await this.fileHelper.getTotalFilesSize(files));
    }

    /** The text itself is too small to ask about. */
    getSizeForEdit(
        _assign: AddonModAssignAssign,
        _submission: AddonModAssignSubmission,
        plugin: AddonModAssignPlugin,
        inputData: AddonModAssignInputData,
    ): Promise<number> {
        return this.fileHelper.getTotalFilesSize(this.getFilesOf(this.getTextToSubmit(plugin, inputData), plugin));
    }

    async hasDataChanged(
        assign: AddonModAssignAssign,
        submission: AddonModAssignSubmission,
        plugin: AddonModAssignPlugin,
        inputData: AddonModAssignInputData,
    ): Promise<boolean> {
        const waiting = await this.getWaiting(assign, submission);
        const initial = waiting?.text ?? plugin.editorfields?.[0]?.text ?? '';

        const before = this.toFormText(initial, plugin);

        // In some browsers the form has no paragraph around a single line.
        return this.textUtils.formatChangedLines(this.getTextToSubmit(plugin, inputData), before) !== before;
    }

    isEmpty(_assign: AddonModAssignAssign, plugin: AddonModAssignPlugin): boolean {
        return this.textUtils.htmlIsBlank(this.assignments.getSubmissionPluginText(plugin, true));
    }

    /** Fails with a text for the user if there are too many words. */
    async prepareSubmissionData(
        assign: AddonModAssignAssign,
        submission: AddonModAssignSubmission,
        plugin: AddonModAssignPlugin,
        inputData: AddonModAssignInputData,
        pluginData: AddonModAssignPluginData,
        offline?: boolean,
        userId?: number,
        siteId?: string,
    ): Promise<void> {
        const written = this.getTextToSubmit(plugin, inputData);
        const limit = getWordLimit(this.helper.getPluginConfig(assign, 'assignsubmission', plugin.type));
        const count = this.textUtils.countWords(written);
        if (limit !== undefined && count > limit) {
            const params = { $a: { count, limit } };
            throw this.translate.instant('addon.mod_assign_submission_onlinetext.wordlimitexceeded', params);
        }

        // Whoever adds a file leaves the text as it is.
        const before = this.toFormText(plugin.editorfields?.[0]?.text ?? '', plugin);
        const text = this.textUtils.formatChangedLines(written, before);
        const waiting: WaitingText = { text, format: 1, itemid: 0 };
        const files = this.getFilesOf(written, plugin);
        if (files.length) {
            waiting.files = files;
        }
        const earlier = await this.getWaiting(assign, submission);
        const shown = earlier ? earlier.shown : isOnlyShown(plugin) ? before : undefined;
        if (shown !== undefined) {
            waiting.shown = shown;
        }
        pluginData.onlinetext_editor = offline
            ? waiting
            : await this.toSend(assign, await this.mergeShown(assign, waiting, userId, siteId), siteId);
    }

    async prepareSyncData(
        assign: AddonModAssignAssign,
        _submission: AddonModAssignSubmission,
        _plugin: AddonModAssignPlugin,
        { plugindata, userid, wasTaken }: AddonModAssignWaitingSubmission,
        pluginData: AddonModAssignPluginData,
        siteId?: string,
        once?: Once,
    ): Promise<void> {
        if (plugindata.onlinetext_editor) {
            const waiting = plugindata.onlinetext_editor as WaitingText;
            const text = wasTaken ? waiting : await this.mergeShown(assign, waiting, userid, siteId);
            pluginData.onlinetext_editor = await this.toSend(assign, text, siteId, once);
        }
    }

    /** What the form holds, with placeholders for the addresses of its files, as the site stores it. */
    getTextToSubmit(plugin: AddonModAssignPlugin, { onlinetext_editor_text: text }: AddonModAssignInputData): string {
        return this.toPlaceholders(typeof text === 'string' ? text : '', plugin);
    }

    /** Fails if the site has more of the text, such as other languages, than the student could see. */
    private async mergeShown(
        assign: AddonModAssignAssign,
        waiting: WaitingText,
        userId?: number,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<WaitingText> {
        if (waiting.shown === undefined) {
            return waiting;
        }
        const options = { ...askSite(siteId), userId, cmId: assign.cmid };
        const { lastattempt } = await this.assignments.getSubmissionStatus(assign.id, options);
        const { plugins = [] } = this.assignments.getSubmissionObjectFromAttempt(assign, lastattempt) ?? {};
        const plugin = plugins.find(({ type }) => type === this.type);
        const original = plugin ? this.assignments.getSubmissionPluginText(plugin, true) : '';
        const text = mergeShownText(waiting.text, waiting.shown, original);
        if (text === undefined) {
            throw CoreWSError.refused(this.translate.instant('addon.mod_assign.warningsubmissionmodified'));
        }

        return { ...waiting, text, files: plugin ? this.getFilesOf(text, plugin) : [] };
    }

    /** Without its files in a draft area the site would lose them. */
    private async toSend(
        { id }: AddonModAssignAssign,
        { text, format, itemid, files = [] }: WaitingText,
        siteId?: string,
        once: Once = (_name, upload) => upload(),
    ): Promise<TextData> {
        const draftId = files.length
            ? await once('onlinetext', () => this.helper.uploadFiles(id, structuredClone(files), siteId))
            : (itemid ?? 0);

        return { text, format, itemid: draftId };
    }

    private getFilesOf(text: string, plugin: AddonModAssignPlugin): CoreWSExternalFile[] {
        return text.includes(PLACEHOLDER) ? this.assignments.getSubmissionPluginAttachments(plugin) : [];
    }

    /** A stored text as the form gives it when nobody touches it: with line breaks of one kind only. */
    private toFormText(text: string, plugin: AddonModAssignPlugin): string {
        return this.toPlaceholders(text, plugin).replace(/\r\n?/g, '\n');
    }

    private toPlaceholders(text: string, { fileareas }: AddonModAssignPlugin): string {
        return this.textUtils.restorePluginfileUrls(text, fileareas?.[0]?.files);
    }

    private async getWaiting(
        assign: AddonModAssignAssign,
        submission: AddonModAssignSubmission,
    ): Promise<WaitingText | undefined> {
        return (await this.waiting.read(assign, submission)).onlinetext_editor as WaitingText | undefined;
    }
}
