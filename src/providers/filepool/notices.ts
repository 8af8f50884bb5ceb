import { inject, Service } from '@angular/core';

import { CoreEventsProvider } from '@providers/events';

import {
    CoreFilepoolComponentFileEventData,
    CoreFilepoolComponentLink,
    CoreFilepoolFileActions,
    CoreFilepoolFileEventData,
    CoreFilepoolFileEventName,
} from './records';

/** Tells those who show a file, and those whose file it is, what happens to it. */
@Service()
export class CoreFilepoolNotices {
    private readonly events = inject(CoreEventsProvider);

    getFileEventName(siteId: string, fileId: string): CoreFilepoolFileEventName {
        return `CoreFilepoolFile:${siteId}:${fileId}`;
    }

    notifyFileDownloading(siteId: string, fileId: string, links: CoreFilepoolComponentLink[]): void {
        this.notify(siteId, { fileId, action: CoreFilepoolFileActions.DOWNLOADING }, links);
    }

    notifyFileDownloaded(siteId: string, fileId: string, links: CoreFilepoolComponentLink[]): void {
        this.notify(siteId, { fileId, action: CoreFilepoolFileActions.DOWNLOAD, success: true }, links);
    }

    notifyFileDownloadError(siteId: string, fileId: string, links: CoreFilepoolComponentLink[]): void {
        this.notify(siteId, { fileId, action: CoreFilepoolFileActions.DOWNLOAD, success: false }, links);
    }

    notifyFileDeleted(siteId: string, fileId: string, links: CoreFilepoolComponentLink[]): void {
        this.notify(siteId, { fileId, action: CoreFilepoolFileActions.DELETED }, links);
    }

    notifyFileActionToComponents(siteId: string, eventData: CoreFilepoolFileEventData, links: CoreFilepoolComponentLink[]): void {
        for (const { component, componentId } of links) {
            const data: Omit<CoreFilepoolComponentFileEventData, 'siteId'> = { ...eventData, component, componentId };
            this.events.trigger(CoreEventsProvider.COMPONENT_FILE_ACTION, data, siteId);
        }
    }

    isFileEventDownloadedOrDeleted({ action, success }: CoreFilepoolFileEventData): boolean {
        return action === CoreFilepoolFileActions.DELETED || (action === CoreFilepoolFileActions.DOWNLOAD && !!success);
    }

    private notify(siteId: string, data: CoreFilepoolFileEventData, links: CoreFilepoolComponentLink[]): void {
        this.events.trigger(this.getFileEventName(siteId, data.fileId), data);
        this.notifyFileActionToComponents(siteId, data, links);
    }
}
