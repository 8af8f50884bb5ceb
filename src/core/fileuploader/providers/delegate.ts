import { Service } from '@angular/core';

import type { FileEntry } from '@device/files';
import { CoreDelegate, CoreDelegateHandler } from '@providers/delegate';
import type { CoreWSUploadFileResult } from '@providers/ws';

/** A file that was added: its copy in the app's temporary folder, or what the site said when it was uploaded at once. */
export type CoreFileUploaderFlowResult = FileEntry | CoreWSUploadFileResult;

/** What became of a tap on a source. */
export type CoreFileUploaderHandlerResult =
    | { treated: true; result: CoreFileUploaderFlowResult }
    | {
          treated: false;
          fileEntry?: FileEntry;
          /** Relative to the app's folder, or an address. */
          path?: string;
          /** Whether the source's own file may be removed. */
          delete?: boolean;
      };

type CoreFileUploaderSourceArguments = [maxSize: number, upload: boolean, allowOffline: boolean, mimetypes: string[] | undefined];

/** How a source is shown, and what it does. */
export interface CoreFileUploaderHandlerData {
    /** Key of its text. */
    title: string;
    class?: string;
    icon?: string;
    action?(...args: CoreFileUploaderSourceArguments): Promise<CoreFileUploaderHandlerResult>;
    /** Called once its button is on screen. */
    afterRender?(...args: CoreFileUploaderSourceArguments): void;
}

export interface CoreFileUploaderHandlerDataToReturn extends CoreFileUploaderHandlerData {
    priority: number;
    /** The accepted types that the source can give; absent when all are taken. */
    mimetypes?: string[];
}

/** A way to get a file into the app. */
export interface CoreFileUploaderHandler extends CoreDelegateHandler {
    /** Sources are listed from the highest to the lowest. */
    priority?: number;
    /** Which of these types the source can give. Without it, the source is only offered where all types are taken. */
    getSupportedMimetypes?(mimetypes: string[]): string[];
    getData(): CoreFileUploaderHandlerData;
}

/** Knows the ways in which files get into the app. */
@Service()
export class CoreFileUploaderDelegate extends CoreDelegate<CoreFileUploaderHandler> {
    constructor() {
        super('CoreFileUploaderDelegate');
        this.eventsProvider.on('logout', () => this.clearSiteHandlers());
    }

    clearSiteHandlers(): void {
        Object.keys(this.enabledHandlers).forEach((name) => delete this.enabledHandlers[name]);
    }

    /** @param mimetypes The types that are taken. An empty list takes none, and so leaves no source. */
    getHandlers(mimetypes?: string[]): CoreFileUploaderHandlerDataToReturn[] {
        return Object.values(this.enabledHandlers).flatMap((handler) => {
            const supported = mimetypes && (handler.getSupportedMimetypes?.(mimetypes) ?? []);

            return supported?.length === 0
                ? []
                : [{ ...handler.getData(), priority: handler.priority ?? 0, mimetypes: supported }];
        });
    }
}
