import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreError, CoreErrorRecord } from '@classes/error';

import { CoreSyncProvider } from '../sync';
import { CoreTextUtilsProvider } from '../utils/text';
import { CoreUtilsProvider } from '../utils/utils';

/** How often a site must have kept work waiting before people are told: some trouble passes at once. */
const TRIES = 3;

/**
 * Errors that may last for ever, though they say nothing about the work: what sends it is switched off, the site can't store it, or its
 * files don't get through.
 */
const HOLDING_ERRORS = new Set(['functionmissing', 'dmlwriteexception', 'uploadbroken']);

/** Work has to wait until somebody does something on the site, such as opening an activity again. */
export class CoreSyncHeldError extends CoreError {}

/** Where work waits: see `CoreSyncProvider.addNotice`. */
export type CoreHeldWorkPlace = { component: string; itemId: string | number; activityId: string | number };

/** Tells people of work that a site keeps waiting, for as long as it does. The work stays, and is sent when that is possible. */
@Service()
export class CoreHeldWork {
    private readonly sync = inject(CoreSyncProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly utils = inject(CoreUtilsProvider);

    /** How often each item was kept waiting since the app was started, or since any of it went. */
    private readonly tries = new Map<string, number>();

    /** Notes why an item could not be sent. */
    async hold(place: CoreHeldWorkPlace, label: string, error: unknown, siteId: string): Promise<void> {
        if (!this.isHeld(error)) {
            return;
        }
        const key = getKey(place, siteId);
        const tries = (this.tries.get(key) ?? 0) + 1;
        this.tries.set(key, tries);
        // Whoever dismisses it need not hear it again and again.
        if (tries === TRIES) {
            const reason = this.textUtils.getErrorMessageFromError(error);
            await this.tell(place, `${label}: ${this.translate.instant('core.errorsync')} ${reason}`, siteId);
        }
    }

    /** Whether a site has kept something waiting so often that people are told. */
    isStuck(place: CoreHeldWorkPlace, siteId: string): boolean {
        return (this.tries.get(getKey(place, siteId)) ?? 0) >= TRIES;
    }

    /** Tells people at once. What is told of an item already is not said twice. */
    async tell(place: CoreHeldWorkPlace, warning: string, siteId: string): Promise<void> {
        const told = await this.sync.getRefusedWork(place.component, { itemId: place.itemId }, siteId);
        if (!told.some((other) => other.warning === warning)) {
            await this.sync.addNotice({ ...place, warning, isHeld: true }, siteId);
        }
    }

    /** Takes back what was told of an item, once it waits no more. */
    async release(place: CoreHeldWorkPlace, siteId: string): Promise<void> {
        this.tries.delete(getKey(place, siteId));
        const told = await this.sync.getRefusedWork(place.component, { itemId: place.itemId }, siteId);
        for (const work of told.filter(({ isheld }) => isheld)) {
            await this.sync.removeRefusedWork(work, siteId);
        }
    }

    private isHeld(error: unknown): boolean {
        const { errorcode = '' } = (error ?? {}) as Partial<CoreErrorRecord>;

        // What was refused and waits all the same waits for its user to be let in.
        return error instanceof CoreSyncHeldError || HOLDING_ERRORS.has(errorcode) || this.utils.isWebServiceError(error);
    }
}

const getKey = ({ component, itemId }: CoreHeldWorkPlace, siteId: string) => JSON.stringify([siteId, component, itemId]);
