import { inject, Service } from '@angular/core';

import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWSError } from '@providers/ws';

import { AddonNotesProvider } from './notes';
import type { AddonNotesPublishState } from './records';

/** What scripts of sites find in `AddonNotesProvider` besides its own operations. */
@Service()
export class AddonNotesProviderForScripts {
    private readonly service = inject(AddonNotesProvider);
    private readonly utils = inject(CoreUtilsProvider);

    async addNoteOnline(
        userid: number,
        courseid: number,
        publishstate: AddonNotesPublishState,
        text: string,
        siteId?: string,
    ): Promise<void> {
        const [created] = await this.service.addNotesOnline([{ userid, courseid, publishstate, text, format: 1 }], siteId);
        if (Number(created?.noteid) === -1) {
            throw CoreWSError.refused(created.errormessage);
        }
        await this.utils.ignoreErrors(this.service.invalidateNotes(courseid, undefined, siteId));
    }
}
