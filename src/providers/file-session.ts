import { Service } from '@angular/core';

import { FileEntry } from '@device/files';
import { CoreSites } from '@providers/sites';
import { CoreWSExternalFile } from '@providers/ws/records';
import { makeSingleton } from '@singletons/core.singletons';

/** A file of a form: a record of the site for one that is there already, or an entry of the device. */
export type CoreFileSessionFile = FileEntry | CoreWSExternalFile;

/**
 * Keeps the files that are attached to a form while it is edited, one list for each file area. Lists are shared with
 * whoever gives or takes them, so that each sees what the other adds.
 */
@Service()
export class CoreFileSessionProvider {
    private readonly files = new Map<string, CoreFileSessionFile[]>();

    addFile(component: string, id: string | number, file: CoreFileSessionFile, siteId?: string): void {
        const key = this.getKey(component, id, siteId);
        this.files.set(key, this.files.get(key) ?? []);
        this.files.get(key)!.push(file);
    }

    /** Lists that were handed out keep their files. */
    clearFiles(component: string, id: string | number, siteId?: string): void {
        const key = this.getKey(component, id, siteId);
        if (this.files.has(key)) {
            this.files.set(key, []);
        }
    }

    getFiles<T extends CoreFileSessionFile = CoreFileSessionFile>(component: string, id: string | number, siteId?: string): T[] {
        return (this.files.get(this.getKey(component, id, siteId)) as T[] | undefined) ?? [];
    }

    initFileArea(component: string, id: string | number, siteId: string): void {
        const key = this.getKey(component, id, siteId);
        if (!this.files.has(key)) {
            this.files.set(key, []);
        }
    }

    removeFileByIndex(component: string, id: string | number, index: number, siteId?: string): void {
        const files = this.getFiles(component, id, siteId);
        if (index >= 0 && index < files.length) {
            files.splice(index, 1);
        }
    }

    setFiles(component: string, id: string | number, newFiles: CoreFileSessionFile[], siteId?: string): void {
        this.files.set(this.getKey(component, id, siteId), newFiles);
    }

    private getKey(component: string, id: string | number, siteId?: string): string {
        return JSON.stringify([siteId || CoreSites.instance.getCurrentSiteId(), component, String(id)]);
    }
}

export class CoreFileSession extends makeSingleton(CoreFileSessionProvider) {}
