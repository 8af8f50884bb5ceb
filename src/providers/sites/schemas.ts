import { inject, Service } from '@angular/core';

import { CoreSiteSchema, getSchemaVersions, installSchema, schemaVersionsTable, SQLiteDBTableSchema } from '@classes/schemas';
import { isDeviceFull } from '@device/databases';
import { CoreSite } from '../site';
import { CoreLoggerProvider } from '@providers/logger';

const SCHEMA_VERSIONS_TABLE = 'schema_versions';

/** One account whose database has all tables that were registered so far. */
interface PreparedSite {
    site: CoreSite;
    /** Which version of each schema its database holds. */
    versions: Map<string, number>;
    /** Completes when schemas that were registered since are in place too. Never fails. */
    pending?: Promise<unknown>;
}

/**
 * Keeps the tables of all features, and puts them into the accounts' databases: into those of loaded accounts at once, into the
 * others when they are loaded.
 */
@Service()
export class CoreSiteSchemas {
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreSitesProvider');
    private readonly siteSchemas = new Map<string, CoreSiteSchema>();
    /** Tables without a version. The table of versions comes first. */
    private readonly siteTablesSchemas: SQLiteDBTableSchema[] = [schemaVersionsTable(SCHEMA_VERSIONS_TABLE)];
    private readonly siteSchemasMigration = new Map<string, Promise<void>>();
    private readonly prepared = new Map<string, PreparedSite>();

    /** A schema for the current account only is ignored while there is none. */
    async register(schema: CoreSiteSchema, currentSite?: CoreSite): Promise<void> {
        if (schema.onlyCurrentSite) {
            if (!currentSite) {
                return;
            }
            schema = { ...schema, siteId: currentSite.getId() };
        }

        this.siteSchemas.set(schema.name, schema);
        await settleAll([...this.prepared.values()].map((account) => this.prepareFor(account, this.apply(account, schema))));
    }

    addTables(tables: SQLiteDBTableSchema[]): void {
        this.siteTablesSchemas.push(...tables);
        for (const account of this.prepared.values()) {
            this.prepareFor(account, account.site.getDb().createTablesFromSchema(tables)).catch((error) =>
                this.logger.error('Tables could not be added', error),
            );
        }
    }

    /** Puts all tables into an account's database. Callers at the same time share one run. */
    migrate(site: CoreSite): Promise<void> {
        const siteId = site.getId();
        const running = this.siteSchemasMigration.get(siteId);
        if (running) {
            return running;
        }

        this.logger.debug(`Migrating all schemas of ${siteId}`);
        const run = this.migrateAll(site).finally(() => this.siteSchemasMigration.delete(siteId));
        this.siteSchemasMigration.set(siteId, run);

        return run;
    }

    /** Completes when schemas that were registered a moment ago are in the account's database. */
    whenReady(siteId: string): Promise<unknown> | undefined {
        return this.prepared.get(siteId)?.pending;
    }

    /** To be called when an account's database is deleted. */
    forget(siteId: string): void {
        this.prepared.delete(siteId);
    }

    getTablesToClear(site: CoreSite): string[] {
        return [...this.siteSchemas.values()]
            .filter((schema) => !schema.siteId || schema.siteId === site.getId())
            .flatMap((schema) => schema.canBeCleared ?? []);
    }

    private async migrateAll(site: CoreSite): Promise<void> {
        const db = site.getDb();
        await db.createTableFromSchema(this.siteTablesSchemas[0]);

        const account: PreparedSite = { site, versions: await getSchemaVersions(db, SCHEMA_VERSIONS_TABLE) };
        const applied = new Set<CoreSiteSchema>();
        let tableCount = 1;
        // Features may add more while this runs.
        for (;;) {
            const tables = this.siteTablesSchemas.slice(tableCount);
            const schemas = [...this.siteSchemas.values()].filter((schema) => !applied.has(schema));
            if (!tables.length && !schemas.length) {
                break;
            }
            // Whatever is wrong with one of them is found when each is applied by itself.
            await this.applyTogether(account, schemas).catch(() => undefined);
            await settleAll([
                db.createTablesFromSchema(tables),
                ...schemas.map((schema) => this.apply(account, schema).catch((error) => this.goWithout(schema, account, error))),
            ]);
            tableCount += tables.length;
            schemas.forEach((schema) => applied.add(schema));
        }

        this.prepared.set(site.getId(), account);
    }

    private isApplied({ site, versions }: PreparedSite, schema: CoreSiteSchema): boolean {
        return (versions.get(schema.name) ?? 0) >= schema.version || (!!schema.siteId && schema.siteId !== site.getId());
    }

    /** A new account lacks all tables, and the device writes far less for all at once than for one feature after the other. */
    private async applyTogether(account: PreparedSite, schemas: CoreSiteSchema[]): Promise<void> {
        const missing = schemas.filter((schema) => !schema.migrate && !this.isApplied(account, schema));
        if (missing.length) {
            const db = account.site.getDb();
            await db.createTablesFromSchema(missing.flatMap(({ tables = [] }) => tables));
            await db.insertRecords(
                SCHEMA_VERSIONS_TABLE,
                missing.map(({ name, version }) => ({ name, version })),
            );
            missing.forEach(({ name, version }) => account.versions.set(name, version));
        }
    }

    private async apply(account: PreparedSite, schema: CoreSiteSchema): Promise<void> {
        if (this.isApplied(account, schema)) {
            return;
        }
        const { site, versions } = account;
        const siteId = site.getId();
        const oldVersion = versions.get(schema.name) ?? 0;

        this.logger.debug(`Migrating schema '${schema.name}' of ${siteId} from version ${oldVersion} to ${schema.version}`);
        const db = site.getDb();
        await installSchema(db, SCHEMA_VERSIONS_TABLE, schema, () => schema.migrate?.(db, oldVersion, siteId));
        versions.set(schema.name, schema.version);
    }

    /**
     * Leaves one feature off whose tables could not be brought up to date: that is no reason to lock people out of all others. What
     * it would write into tables of an older form might be lost when they are brought up to date at a later start.
     */
    private goWithout(schema: CoreSiteSchema, { site, versions }: PreparedSite, error: unknown): void {
        if (!versions.size && isDeviceFull(error)) {
            // A new account, which cannot be stored at all.
            throw error;
        }
        const reason = `The tables of '${schema.name}' could not be brought up to date, so what needs them is off`;
        this.logger.error(`${reason} in ${site.getId()}.`, error);
        site.getDb().refuseTables(schema.tables?.map(({ name }) => name) ?? [], `${reason}.`);
    }

    /** Makes whoever asks for the account's database meanwhile wait. */
    private prepareFor<T>(account: PreparedSite, work: Promise<T>): Promise<T> {
        const pending = Promise.allSettled([account.pending, work]).then(() => {
            if (account.pending === pending) {
                account.pending = undefined;
            }
        });
        account.pending = pending;

        return work;
    }
}

/** Waits for all, then fails with the first failure: nothing may still be at work in a database when its next try starts. */
async function settleAll(work: Promise<unknown>[]): Promise<void> {
    const failure = (await Promise.allSettled(work)).find((result) => result.status === 'rejected');
    if (failure) {
        throw failure.reason;
    }
}
