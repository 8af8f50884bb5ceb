import { inject, Service } from '@angular/core';

import { CoreContentLinksHandlerBase } from '@core/contentlinks/classes/base-handler';
import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
import { CoreContentLinksAction } from '@core/contentlinks/providers/delegate';
import { CoreCourseProvider } from '@core/course/providers/course';
import type { NavController } from '@navigation/nav-controller';
import type { CorePage, CorePageParams } from '@navigation/pages';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { toId } from '@singletons/to-id';

import { AddonModDataHelperProvider } from './data-helper';

type Params = Record<string, string>;

const FEATURE_NAME = 'CoreCourseModuleDelegate_AddonModData';

/** Base of what opens a page of a database. Gives whether it could. */
abstract class PageLinkHandler extends CoreContentLinksHandlerBase {
    override featureName = FEATURE_NAME;

    private readonly courses = inject(CoreCourseProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly links = inject(CoreContentLinksHelperProvider);

    protected async openPage<Page extends CorePage>(
        page: Page,
        params: Params,
        pageParams: object,
        siteId?: string,
        nav?: NavController,
    ): Promise<boolean> {
        const loading = this.domUtils.showModalLoading();
        try {
            const { id, course } = await loading.orCancel(
                this.courses.getModuleBasicInfoByInstance(toId(params['d'])!, 'data', siteId),
            );
            const all = { cmId: id, courseId: course, ...pageParams } as CorePageParams<Page>;
            await this.links.goInSite(nav, page, all, siteId);

            return true;
        } catch (error) {
            void this.domUtils.showErrorModalDefault(error, 'core.course.errorgetmodule', true);

            return false;
        } finally {
            loading.dismiss();
        }
    }
}

/** Opens links to one entry. */
@Service()
export class AddonModDataShowLinkHandler extends PageLinkHandler {
    override name = 'AddonModDataShowLinkHandler';
    override priority = 50;
    override pattern = /\/mod\/data\/view\.php.*([?&](d|rid|page|group|mode)=\d+)/;

    override getActions(_siteIds: string[], _url: string, params: Params): CoreContentLinksAction[] {
        const place = params['mode'] === 'single' ? { offset: toId(params['page']) ?? 0 } : { entryId: toId(params['rid']) };
        const pageParams = { group: toId(params['group']), ...place };

        return [
            {
                action: async (siteId, nav) =>
                    void (await this.openPage('AddonModDataEntryPage', params, pageParams, siteId, nav)),
            },
        ];
    }

    override isEnabled(_siteId: string, _url: string, params: Params): boolean {
        return !!toId(params['d']) && (params['mode'] === 'single' || params['rid'] !== undefined);
    }
}

/** Opens links to the form for an entry. */
@Service()
export class AddonModDataEditLinkHandler extends PageLinkHandler {
    override name = 'AddonModDataEditLinkHandler';
    override pattern = /\/mod\/data\/edit\.php.*([?&](d|rid)=\d+)/;

    override getActions(_siteIds: string[], _url: string, params: Params): CoreContentLinksAction[] {
        const pageParams = { entryId: toId(params['rid']) };

        return [
            {
                action: async (siteId, nav) =>
                    void (await this.openPage('AddonModDataEditPage', params, pageParams, siteId, nav)),
            },
        ];
    }

    override isEnabled(_siteId: string, _url: string, params: Params): boolean {
        return !!toId(params['d']);
    }
}

/** Approves an entry, or takes that back. Anybody may write such a link, so it shows the entry, and asks. */
@Service()
export class AddonModDataApproveLinkHandler extends PageLinkHandler {
    override name = 'AddonModDataApproveLinkHandler';
    override priority = 50;
    override featureName = FEATURE_NAME;
    override pattern = /\/mod\/data\/view\.php.*([?&](d|approve|disapprove)=\d+)/;

    private readonly helper = inject(AddonModDataHelperProvider);

    override getActions(_siteIds: string[], _url: string, params: Params, courseId?: number): CoreContentLinksAction[] {
        const approve = toId(params['approve']);
        const entryId = approve ?? toId(params['disapprove'])!;

        return [
            {
                action: async (siteId, nav) => {
                    if (await this.openPage('AddonModDataEntryPage', params, { entryId }, siteId, nav)) {
                        await this.helper.askToApprove(toId(params['d'])!, entryId, !!approve, courseId, siteId);
                    }
                },
            },
        ];
    }

    override isEnabled(_siteId: string, _url: string, params: Params): boolean {
        return !!toId(params['d']) && !!(toId(params['approve']) ?? toId(params['disapprove']));
    }
}

/** Deletes an entry, after showing it and asking. */
@Service()
export class AddonModDataDeleteLinkHandler extends PageLinkHandler {
    override name = 'AddonModDataDeleteLinkHandler';
    override priority = 50;
    override featureName = FEATURE_NAME;
    override pattern = /\/mod\/data\/view\.php.*([?&](d|delete)=\d+)/;

    private readonly helper = inject(AddonModDataHelperProvider);

    override getActions(_siteIds: string[], _url: string, params: Params, courseId?: number): CoreContentLinksAction[] {
        const [dataId, entryId] = [toId(params['d'])!, toId(params['delete'])!];

        return [
            {
                action: async (siteId, nav) => {
                    if (await this.openPage('AddonModDataEntryPage', params, { entryId }, siteId, nav)) {
                        await this.helper.showDeleteEntryModal(dataId, entryId, courseId, siteId);
                    }
                },
            },
        ];
    }

    override isEnabled(_siteId: string, _url: string, params: Params): boolean {
        return !!toId(params['d']) && !!toId(params['delete']);
    }
}
