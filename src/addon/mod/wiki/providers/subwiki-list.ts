import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreGroupsProvider } from '@core/course/providers/groups';
import { CoreUserProvider } from '@core/user/providers/user';

import type { AddonModWikiSubwiki, AddonModWikiWiki } from './records';
import { AddonModWikiSubwikiGrouping, groupSubwikis } from './subwikis';

/** Makes the list from which people choose whose wiki to read. */
@Service()
export class AddonModWikiSubwikiList {
    private readonly groups = inject(CoreGroupsProvider);
    private readonly translate = inject(TranslateService);
    private readonly users = inject(CoreUserProvider);

    async load(
        { coursemodule }: AddonModWikiWiki,
        subwikis: AddonModWikiSubwiki[],
        courseId: number,
        siteId: string,
    ): Promise<AddonModWikiSubwikiGrouping[]> {
        const [{ groups }, users] = await Promise.all([
            this.groups.getActivityGroupInfo(coursemodule, undefined, undefined, siteId),
            this.loadNames(subwikis, courseId, siteId),
        ]);

        return groupSubwikis(subwikis, {
            groups: new Map(groups.map(({ id, name }) => [Number(id), name])),
            users,
            all: this.translate.instant('core.allparticipants'),
            noGroup: this.translate.instant('addon.mod_wiki.notingroup'),
            myGroups: this.translate.instant('core.mygroups'),
            otherGroups: this.translate.instant('core.othergroups'),
        });
    }

    /** The names of those who have a wiki of their own. A name that cannot be read keeps nobody from the wiki. */
    async loadNames(subwikis: AddonModWikiSubwiki[], courseId: number, siteId: string): Promise<Map<number, string>> {
        const ids = subwikis.flatMap(({ userid }) => userid || []);
        const people = await this.users.getNamesAndPictures(ids, courseId, siteId);

        return new Map(ids.map((id) => [id, people.get(id)?.fullname || this.translate.instant('addon.mod_wiki.unknownname')]));
    }
}
