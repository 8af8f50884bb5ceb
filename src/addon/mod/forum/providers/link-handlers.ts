import { inject, Service } from '@angular/core';

import { CoreContentLinksHandlerBase } from '@core/contentlinks/classes/base-handler';
import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
import { CoreContentLinksAction } from '@core/contentlinks/providers/delegate';
import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { toId } from '@singletons/to-id';

/** Where an address, and what came with it, leads in a discussion. */
export function readDiscussionParams(params: Record<string, string>, data: Record<string, unknown> = {}, courseId?: unknown) {
    return {
        courseId: toId(courseId) ?? toId(params['courseid']) ?? toId(params['cid']),
        discussionId: toId(params['d']) ?? toId(data['discussionid']) ?? 0,
        cmId: toId(data['cmid']),
        forumId: toId(data['instance']),
        postId: toId(data['postid']) ?? toId(params['urlHash']?.replace('p', '')),
        parent: toId(params['parent']),
    };
}

/** Opens links to a discussion, and to a post in it. */
@Service()
export class AddonModForumDiscussionLinkHandler extends CoreContentLinksHandlerBase {
    override name = 'AddonModForumDiscussionLinkHandler';
    override featureName = 'CoreCourseModuleDelegate_AddonModForum';
    override pattern = /\/mod\/forum\/discuss\.php.*([?&]d=\d+)/;

    private readonly links = inject(CoreContentLinksHelperProvider);

    override getActions(
        _siteIds: string[],
        _url: string,
        params: Record<string, string>,
        courseId?: number,
        data?: unknown,
    ): CoreContentLinksAction[] {
        const pageParams = readDiscussionParams(params, (data ?? {}) as Record<string, unknown>, courseId);

        return [{ action: (siteId, nav) => this.links.goInSite(nav, 'AddonModForumDiscussionPage', pageParams, siteId) }];
    }
}

/** Opens links to the form that starts a discussion. */
@Service()
export class AddonModForumPostLinkHandler extends CoreContentLinksHandlerBase {
    override name = 'AddonModForumPostLinkHandler';
    override featureName = 'CoreCourseModuleDelegate_AddonModForum';
    override pattern = /\/mod\/forum\/post\.php.*([?&]forum=\d+)/;

    private readonly courses = inject(CoreCourseProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly links = inject(CoreContentLinksHelperProvider);

    override getActions(_siteIds: string[], _url: string, params: Record<string, string>): CoreContentLinksAction[] {
        return [
            {
                action: async (siteId, nav) => {
                    const loading = this.domUtils.showModalLoading();
                    try {
                        const forumId = parseInt(params['forum'], 10);
                        const { id, course } = await loading.orCancel(
                            this.courses.getModuleBasicInfoByInstance(forumId, 'forum', siteId),
                        );
                        const pageParams = { courseId: course, cmId: id, forumId, timeCreated: 0 };
                        await this.links.goInSite(nav, 'AddonModForumNewDiscussionPage', pageParams, siteId);
                    } catch (error) {
                        void this.domUtils.showErrorModalDefault(error, 'addon.mod_forum.errorgetforum', true);
                    } finally {
                        loading.dismiss();
                    }
                },
            },
        ];
    }

    override isEnabled(_siteId: string, _url: string, params: Record<string, string>): boolean {
        return params['forum'] !== undefined;
    }
}
