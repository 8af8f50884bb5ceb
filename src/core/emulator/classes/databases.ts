import { DatabaseResult, DatabaseStatement, DeviceDatabases } from '@device/databases';

export class BrowserDatabases extends DeviceDatabases {
    open(_name: string): Promise<void> {
        throw new Error('to do');
    }

    run(_name: string, _statements: readonly DatabaseStatement[]): Promise<DatabaseResult[]> {
        throw new Error('to do');
    }

    async close(): Promise<void> {}

    delete(_name: string): Promise<void> {
        throw new Error('to do');
    }
}
