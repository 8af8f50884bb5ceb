import { inject, Service } from '@angular/core';

import {
    CoreAttachment,
    CoreFileUploaderOfflineFiles,
    CoreFileUploaderProvider,
} from '@core/fileuploader/providers/fileuploader';
import { CoreFile } from '@providers/file';
import { CoreSyncBaseProvider, CoreSyncResult } from '@providers/sync/base-sync';
import type { CoreOutboxDraft } from '@providers/sync/outbox';
import { CoreOfflineTable, integer, json, text } from '@providers/sync/offline-table';
import type { CoreWSExternalFile } from '@providers/ws';

/** The one text with files that each user of the demo site has. */
export interface CoreExamplesPage {
    text: string;
    files: CoreAttachment[];
    /** Whether it still waits to be sent. */
    isOffline: boolean;
}

const CACHE_KEY = 'coreExamples:page';

declare module '@providers/events' {
    interface CoreEventsData {
        [CoreExamplesWritingProvider.AUTO_SYNCED]: CoreSyncResult;
    }
}

/** Keeps a text with files on the site, and on the device until the site has it: a feature with an editor, as small as can be. */
@Service()
export class CoreExamplesWritingProvider extends CoreSyncBaseProvider {
    static readonly COMPONENT = 'examples';
    static readonly AUTO_SYNCED = 'core_examples_autom_synced';
    /** There is only one. */
    static readonly PAGE_ID = 1;

    private readonly uploader = inject(CoreFileUploaderProvider);
    private readonly pages = new CoreOfflineTable(
        'examples_page',
        { id: integer, text, files: json<CoreFileUploaderOfflineFiles>() },
        ['id'],
    );

    readonly outbox = this.createOutbox({
        getLabel: () => 'Text',
        table: this.pages,
        getItemId: ({ id }) => id,
        send: async ({ text, files }, { siteId, once }) => {
            const draftid = await once('files', () =>
                this.uploader.uploadStoredFiles(
                    files,
                    this.getFolder(siteId),
                    CoreExamplesWritingProvider.COMPONENT,
                    CoreExamplesWritingProvider.PAGE_ID,
                    siteId,
                ),
            );
            const site = await this.sitesProvider.getSite(siteId);

            await site.write('local_demo_save_page', { text, draftid });
            await site.invalidateWsCacheForKey(CACHE_KEY);
            // Only the site knows the addresses of the new files, and the network may be gone when the page is shown again.
            await this.readPage(siteId).catch(() => undefined);
        },
        cleanUp: (_row, siteId) => this.uploader.removeStoredFiles(this.getFolder(siteId)),
        describe: ({ text }, siteId) => ({ name: 'Writing', text, folder: this.getFolder(siteId) }),
        event: CoreExamplesWritingProvider.AUTO_SYNCED,
    });

    constructor() {
        super('CoreExamplesWritingProvider', CoreExamplesWritingProvider.COMPONENT);
    }

    /** What waits to be sent, or else what the site has. */
    async getPage(siteId: string): Promise<CoreExamplesPage> {
        const [row] = await this.outbox.getItemRows(CoreExamplesWritingProvider.PAGE_ID, siteId);
        if (row) {
            const files = this.uploader.markOfflineFiles(await this.getStoredFiles(row.files, siteId));

            return { text: row.text, files, isOffline: true };
        }

        return { ...(await this.readPage(siteId)), isOffline: false };
    }

    /** Completes with whether the site has it. Fails when the site refuses it. */
    async savePage(text: string, attachments: CoreAttachment[], siteId: string, draft: CoreOutboxDraft): Promise<boolean> {
        const files = await this.uploader.storeFilesToUpload(this.getFolder(siteId), attachments);
        const row = { id: CoreExamplesWritingProvider.PAGE_ID, text, files };
        const { sent } = await this.outbox.submit(row, siteId, undefined, draft);
        this.uploader.clearTmpFiles(attachments);

        return sent;
    }

    private async readPage(siteId: string): Promise<{ text: string; files: CoreWSExternalFile[] }> {
        const site = await this.sitesProvider.getSite(siteId);

        return site.read('local_demo_get_page', {}, { cacheKey: CACHE_KEY });
    }

    private getStoredFiles(files: CoreFileUploaderOfflineFiles, siteId: string): Promise<CoreAttachment[]> {
        return this.uploader.getStoredFilesFromOfflineFilesObject(files, this.getFolder(siteId));
    }

    private getFolder(siteId: string): string {
        return `${CoreFile.instance.getSiteFolder(siteId)}/offlineexamples`;
    }
}
