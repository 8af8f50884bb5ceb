import { CorePluginFileHandler } from '@providers/plugin-file-delegate';

/** Knows the revisions in the addresses of the files that a type of resource consists of. */
export class CoreCourseContentRevisions implements CorePluginFileHandler {
    readonly name: string;
    readonly component: string;

    /**
     * @param type The type's `modname`.
     * @param areas Where such files lie.
     */
    constructor(
        private readonly type: string,
        private readonly areas = ['content'],
    ) {
        this.component = `mod_${type}`;
        this.name = `${this.component}:revisions`;
    }

    isEnabled(): boolean {
        return true;
    }

    getComponentRevisionRegExp([, , area]: string[]): RegExp | undefined {
        return this.areas.includes(area) ? new RegExp(`/mod_${this.type}/${area}/([0-9]+)/`) : undefined;
    }

    getComponentRevisionReplace([, , area]: string[]): string {
        return `/mod_${this.type}/${area}/0/`;
    }
}
