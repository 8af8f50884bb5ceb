import { EnvironmentInjector, inject, runInInjectionContext, Service } from '@angular/core';

import { SQLiteDB } from '@classes/sqlitedb';
import { DeviceSQLiteDB } from '@classes/device-sqlitedb';
import { DeviceDatabases } from '@device/databases';
import { DeviceInformation } from '@device/information';
import { makeSingleton } from '@singletons/core.singletons';

/** Hands out the named databases: one object for each, shared by everybody who asks. */
@Service()
export class CoreDbProvider {
    private readonly databases = inject(DeviceDatabases);
    private readonly device = inject(DeviceInformation);
    private readonly injector = inject(EnvironmentInjector);
    private readonly dbInstances = new Map<string, SQLiteDB>();

    /** @param forceNew Whether to make a new object, which takes the place of the known one. */
    getDB(name: string, forceNew = false): SQLiteDB {
        let db = this.dbInstances.get(name);
        if (!db || forceNew) {
            db = this.createDB(name);
            this.dbInstances.set(name, db);
        }

        return db;
    }

    /** Removes a database with all it holds. Asking for the same name later gives a new, empty one. */
    async deleteDB(name: string): Promise<void> {
        const db = this.dbInstances.get(name);
        await db?.close();
        this.dbInstances.delete(name);
        if (db) {
            // Whoever still holds the object must not bring the database back by writing to it.
            db.promise = Promise.reject(new Error(`The database '${name}' was deleted.`));
            db.promise.catch(() => undefined);
        }

        await this.databases.delete(name);
    }

    private createDB(name: string): SQLiteDB {
        if (this.device.shell === 'phone') {
            return new SQLiteDB(name, this.databases);
        }

        return runInInjectionContext(this.injector, () => new DeviceSQLiteDB(name));
    }
}

export class CoreDB extends makeSingleton(CoreDbProvider) {}
