import { CorePluginFileHandler } from '@providers/plugin-file-delegate';

/** Knows the revisions in the addresses of the files that a type of resource consists of. */
export class CoreCourseContentRevisions implements CorePluginFileHandler {
    readonly name: string;
    readonly component: string;

    /** @param type The type's `modname`. */
    constructor(private readonly type: string) {
        this.component = `mod_${type}`;
        this.name = `${this.component}:revisions`;
    }

    isEnabled(): boolean {
        return true;
    }

    getComponentRevisionRegExp([, , area]: string[]): RegExp | undefined {
        return area === 'content' ? new RegExp(`/mod_${this.type}/content/([0-9]+)/`) : undefined;
    }

    getComponentRevisionReplace(): string {
        return `/mod_${this.type}/content/0/`;
    }
}
