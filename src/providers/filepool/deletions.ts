import { Service } from '@angular/core';
import { Subject } from 'rxjs';

import { CoreCanceledError } from '@classes/canceled-error';
import { AsyncVariable } from '@singletons/async-context';

import { fixComponentId } from './identity';
import type { CoreFilepoolComponentId } from './records';

/** Whose files they are. */
interface Owner {
    component: string;
    componentId?: CoreFilepoolComponentId;
}

/**
 * Ends the downloads of what is deleted. Some of their work goes on all the same, such as a question to a silent site: of what comes of it
 * nothing is kept any more, while what is asked for anew comes.
 */
@Service()
export class CoreFilepoolDeletions {
    /** What was deleted since the app was started, in that order: accounts, and components in them. */
    private readonly deleted: string[] = [];
    private readonly deletions = new Subject<string>();
    /** How many deletions there were when the running download began. */
    private readonly start = new AsyncVariable<number>();

    /** @param owner The component whose files are deleted; without it, all of the account. */
    note(siteId: string, owner?: Owner): void {
        const key = getKey(siteId, owner);
        this.deleted.push(key);
        this.deletions.next(key);
    }

    /** Does a download, or a part of one, and fails as soon as its owner is deleted. */
    async untilDeleted<T>(siteId: string, owner: Owner, download: () => Promise<T>): Promise<T> {
        const deletion = Promise.withResolvers<never>();
        const keys = [siteId, getKey(siteId, owner)];
        const watch = this.deletions.subscribe((key) => keys.includes(key) && deletion.reject(new CoreCanceledError()));
        try {
            // A part is as old as the whole: its turn may come after the deletion.
            return await this.start.run(this.start.get() ?? this.deleted.length, () => {
                this.check(siteId, owner);

                return Promise.race([download(), deletion.promise]);
            });
        } finally {
            watch.unsubscribe();
        }
    }

    /** Goes on with a download that an earlier run of the app began: nothing that was deleted since comes again. */
    resume<T>(download: () => Promise<T>): Promise<T> {
        return this.start.run(0, download);
    }

    /** Whether the running download is one of something that was deleted since it began. */
    isDeleted(siteId: string, owner: Owner): boolean {
        const start = this.start.get() ?? this.deleted.length;

        return [siteId, getKey(siteId, owner)].some((key) => this.deleted.includes(key, start));
    }

    /** Fails if it is. */
    check(siteId: string, owner: Owner): void {
        if (this.isDeleted(siteId, owner)) {
            throw new CoreCanceledError();
        }
    }
}

function getKey(siteId: string, owner?: Owner): string {
    return owner ? `${siteId}/${owner.component}#${fixComponentId(owner.componentId)}` : siteId;
}
