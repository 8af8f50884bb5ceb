import { Service } from '@angular/core';

import { CorePluginFileHandler } from '@providers/plugin-file-delegate';

/** Knows the revisions of the files of pages. */
@Service()
export class AddonModPagePluginFileHandler implements CorePluginFileHandler {
    readonly name = 'AddonModPagePluginFileHandler';
    readonly component = 'mod_page';

    isEnabled(): boolean {
        return true;
    }

    getComponentRevisionRegExp([, , area]: string[]): RegExp | undefined {
        return area === 'content' ? /\/mod_page\/content\/([0-9]+)\// : undefined;
    }

    getComponentRevisionReplace(): string {
        return '/mod_page/content/0/';
    }
}
