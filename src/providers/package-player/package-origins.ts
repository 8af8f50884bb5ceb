import { inject, Service } from '@angular/core';

import type { CoreAppSchema } from '@classes/schemas';
import { CoreTurns } from '@classes/turns';
import { CoreAppProvider } from '@providers/app';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSitesProvider } from '@providers/sites';

import { removeCookies } from './cookies';
import { CorePlayedPackage, runHiddenPlayer } from './played-package';

/** Where a package plays, and for which account. */
export interface CorePackageOrigin {
    origin: string;
    /** The package, or the last one that played there. */
    name: string;
    siteid: string;
}

interface StoredPackageOrigin extends CorePackageOrigin {
    /** Whether what was stored there must go before anything plays there again. */
    isleft: number;
    /** Whether a player is there without a network. Nothing where nobody has asked for that. */
    isready?: number | null;
}

/** How long it takes until what could not be removed is looked at again, in milliseconds. */
const NEXT_TRY = 5000;

/**
 * Knows the origins on which packages have played. What a package stores by itself lies there, out of reach of the app, and would
 * outlive its account.
 */
@Service()
export class CorePackageOrigins {
    private static readonly TABLE = 'package_origins';
    private static readonly SCHEMA: CoreAppSchema = {
        name: 'CorePackageOrigins',
        version: 1,
        tables: [
            {
                name: CorePackageOrigins.TABLE,
                columns: [
                    { name: 'origin', type: 'TEXT', primaryKey: true },
                    { name: 'name', type: 'TEXT', notNull: true },
                    { name: 'siteid', type: 'TEXT', notNull: true },
                    { name: 'isleft', type: 'INTEGER', notNull: true },
                    { name: 'isready', type: 'INTEGER' },
                ],
            },
        ],
    };

    private readonly app = inject(CoreAppProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CorePackageOrigins');
    private readonly db = this.app.getDB();
    private readonly dbReady = this.app.createTablesFromSchema(CorePackageOrigins.SCHEMA).catch(() => undefined);
    private readonly played = new Set<CorePlayedPackage>();
    private readonly turns = new CoreTurns();

    /** Notes that a player is to be there without a network. To be awaited before it gets ready. Never fails. */
    add(next: CorePackageOrigin): Promise<void> {
        return this.inTurn(async () => {
            const known = await this.find(next.origin);
            if (typeof known?.isready !== 'number') {
                await this.store({ ...(known ?? { ...next, isleft: 0 }), isready: 0 });
            }
        });
    }

    noteReady({ origin }: CorePackageOrigin): Promise<void> {
        return this.inTurn(() => this.db.updateRecords(CorePackageOrigins.TABLE, { isready: 1 }, { origin }));
    }

    /** Where a player is still missing. Never fails. */
    async findUnready(): Promise<CorePackageOrigin[]> {
        let unready: CorePackageOrigin[] = [];
        await this.inTurn(async () => {
            const siteIds = await this.sites.getSitesIds();
            const found = await this.db.getRecords<StoredPackageOrigin>(CorePackageOrigins.TABLE, { isready: 0 });
            unready = found.filter(({ siteid }) => siteIds.includes(siteid));
        });

        return unready;
    }

    /**
     * Has a package play there alone: others on the same origin end, and it finds nothing that they have stored.
     *
     * @param isAlone Whether other frames of the same package end too, in place of playing side by side with it.
     */
    async enter(next: CorePackageOrigin, start: () => Promise<CorePlayedPackage>, isAlone = false): Promise<CorePlayedPackage> {
        let playing: Promise<CorePlayedPackage> | undefined;
        const begin = () =>
            (playing ??= start().then((played) => {
                this.played.add(played);

                return played;
            }));
        await this.inTurn(async () => {
            const others = this.findPlayed(next.origin).filter(({ name }) => isAlone || name !== next.name);
            await Promise.all(others.map((other) => other.giveWay()));
            const known = await this.find(next.origin);
            let isLeft = false;
            if (known && (known.isleft || known.name !== next.name)) {
                isLeft = this.findPlayed(next.origin).length > 0 || !(await this.clear(known, 'stored'));
            }
            await this.store({ ...next, isleft: isLeft ? 1 : 0, isready: known?.isready });
            await begin();
        });

        return begin();
    }

    /** Removes what the packages of an account have stored. What they did and the app has not got yet stays. */
    async leave(siteId: string): Promise<void> {
        await this.inTurn(() => this.db.updateRecords(CorePackageOrigins.TABLE, { isleft: 1 }, { siteid: siteId }));
        await this.clearLeft();
    }

    /**
     * Removes what is left of deleted accounts, and what could not be removed before. Never fails: it tries again by itself, after a
     * package that still plays, and ever more seldom when the player does not answer.
     */
    async clearLeft(wait = NEXT_TRY): Promise<void> {
        if (removeCookies()) {
            // They may have kept the next build of the app from coming.
            void navigator.serviceWorker
                ?.getRegistration()
                .then((registration) => registration?.update())
                .catch(() => undefined);
        }
        let nextWait = 0;
        await this.inTurn(async () => {
            const siteIds = await this.sites.getSitesIds();
            for (const known of await this.db.getAllRecords<StoredPackageOrigin>(CorePackageOrigins.TABLE)) {
                const isDeleted = !siteIds.includes(known.siteid);
                if (!isDeleted && !known.isleft) {
                    continue;
                }
                if (this.findPlayed(known.origin).length) {
                    nextWait ||= wait;
                } else if (await this.clear(known, isDeleted ? 'all' : 'stored')) {
                    await (isDeleted
                        ? this.db.deleteRecords(CorePackageOrigins.TABLE, { origin: known.origin })
                        : this.store({ ...known, isleft: 0 }));
                } else {
                    nextWait = wait * 2;
                }
            }
        });
        if (nextWait) {
            setTimeout(() => void this.clearLeft(nextWait), wait);
        }
    }

    private findPlayed(origin: string): CorePlayedPackage[] {
        this.played.forEach((played) => played.isOver && this.played.delete(played));

        return [...this.played].filter((played) => played.origin === origin);
    }

    private async clear({ origin, name }: CorePackageOrigin, clear: 'all' | 'stored'): Promise<boolean> {
        try {
            await runHiddenPlayer(origin, { name, clear });

            return true;
        } catch (error) {
            this.logger.warn(`What packages have stored at ${origin} is still there.`, error);

            return false;
        }
    }

    private async find(origin: string): Promise<StoredPackageOrigin | undefined> {
        return (await this.db.getRecords<StoredPackageOrigin>(CorePackageOrigins.TABLE, { origin }))[0];
    }

    private store(known: StoredPackageOrigin): Promise<unknown> {
        return this.db.insertRecord(CorePackageOrigins.TABLE, { ...known });
    }

    /** One after the other, so that nothing is removed where a package has just begun. */
    private inTurn(work: () => Promise<unknown>): Promise<void> {
        return this.turns.run('', async () => {
            try {
                await this.dbReady;
                await work();
            } catch (error) {
                this.logger.error('The origins of packages could not be looked after.', error);
            }
        });
    }
}
