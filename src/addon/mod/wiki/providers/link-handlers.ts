import { inject, Service } from '@angular/core';

import { CoreContentLinksHandlerBase } from '@core/contentlinks/classes/base-handler';
import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
import { CoreContentLinksAction } from '@core/contentlinks/providers/delegate';
import { CoreCourseProvider } from '@core/course/providers/course';
import type { NavController } from '@navigation/nav-controller';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { toId } from '@singletons/to-id';

import { isTitled } from './page-text';
import { AddonModWikiProvider } from './wiki';

type Params = Record<string, string>;

const FEATURE_NAME = 'CoreCourseModuleDelegate_AddonModWiki';

/** A text from an address, in which a plus stands for a space. In the parameters it can't be told from a real plus any more. */
function readText(url: string, name: string): string {
    const value = new RegExp(`[?&]${name}=([^&#]*)`).exec(url)?.[1].replaceAll('+', ' ') ?? '';
    try {
        return decodeURIComponent(value);
    } catch {
        return value;
    }
}

/** Opens links to a page, or to the list of all. */
@Service()
export class AddonModWikiPageOrMapLinkHandler extends CoreContentLinksHandlerBase {
    override name = 'AddonModWikiPageOrMapLinkHandler';
    override featureName = FEATURE_NAME;
    override pattern = /\/mod\/wiki\/(view|map)\.php.*[?&]pageid=\d+/;

    private readonly courses = inject(CoreCourseProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly links = inject(CoreContentLinksHelperProvider);
    private readonly wikis = inject(AddonModWikiProvider);

    override getActions(_siteIds: string[], url: string, params: Params): CoreContentLinksAction[] {
        const action = isMap(url) ? 'map' : 'page';

        return [{ action: (siteId, nav) => this.open(toId(params['pageid'])!, action, siteId, nav) }];
    }

    /** With the id of the activity it is a link to that. Of the maps, only the list of pages is there. */
    override isEnabled(_siteId: string, url: string, params: Params): boolean {
        return isMap(url) ? params['option'] === undefined || params['option'] === '5' : params['id'] === undefined;
    }

    private async open(pageId: number, action: string, siteId?: string, nav?: NavController): Promise<void> {
        const loading = this.domUtils.showModalLoading();
        try {
            const { id, title, wikiid, subwikiid, groupid, userid } = await loading.orCancel(
                this.wikis.getPageContents(pageId, { siteId }),
            );
            const { id: cmId, course } = await loading.orCancel(
                this.courses.getModuleBasicInfoByInstance(wikiid, 'wiki', siteId),
            );
            const params = {
                module: await loading.orCancel(this.courses.getModuleToOpen(cmId, course, siteId!, 'wiki')),
                courseId: course,
                pageId: id,
                pageTitle: title,
                wikiId: wikiid,
                subwikiId: subwikiid,
                groupId: groupid,
                userId: userid,
                action,
            };
            await this.links.goInSite(nav, 'AddonModWikiIndexPage', params, siteId);
        } catch (error) {
            void this.domUtils.showErrorModalDefault(error, 'addon.mod_wiki.errorloadingpage', true);
        } finally {
            loading.dismiss();
        }
    }
}

const isMap = (url: string): boolean => url.includes('/mod/wiki/map.php');

/** Opens links to the editor of a page, or of a section of it. */
@Service()
export class AddonModWikiEditLinkHandler extends CoreContentLinksHandlerBase {
    override name = 'AddonModWikiEditLinkHandler';
    override featureName = FEATURE_NAME;
    override pattern = /\/mod\/wiki\/edit\.php.*[?&]pageid=\d+/;

    private readonly links = inject(CoreContentLinksHelperProvider);

    override getActions(_siteIds: string[], url: string, params: Params): CoreContentLinksAction[] {
        const pageParams = { pageId: toId(params['pageid']), section: readText(url, 'section') };

        return [{ action: (siteId, nav) => this.links.goInSite(nav, 'AddonModWikiEditPage', pageParams, siteId) }];
    }
}

/** Opens links to a page that nobody has written yet. They stand in the wiki's other pages. */
@Service()
export class AddonModWikiCreateLinkHandler extends CoreContentLinksHandlerBase {
    override name = 'AddonModWikiCreateLinkHandler';
    override featureName = FEATURE_NAME;
    override pattern = /\/mod\/wiki\/create\.php.*[?&]swid=\d+/;

    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly links = inject(CoreContentLinksHelperProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly wikis = inject(AddonModWikiProvider);

    override getActions(_siteIds: string[], url: string, params: Params): CoreContentLinksAction[] {
        return [{ action: (siteId, nav) => this.open(url, toId(params['swid'])!, siteId!, nav) }];
    }

    private async open(url: string, subwikiId: number, siteId: string, nav?: NavController): Promise<void> {
        const shown = this.wikis.getShown(subwikiId, siteId);
        if (!shown) {
            // The address does not tell which wiki it belongs to.
            const site = await this.sites.getSite(siteId);
            await site.openInBrowserWithAutoLogin(url);

            return;
        }
        const { subwiki, module, courseId, canCreate } = shown;
        const title = readText(url, 'title').trim();
        const pages = await this.wikis.getSubwikiPages(subwiki, { cmId: module.id, siteId }).catch(() => []);
        // Somebody may have written it since the page with the link was read.
        const written = title ? pages.find((page) => isTitled(page.title, title)) : undefined;
        if (!written && !canCreate) {
            void this.domUtils.showErrorModal('addon.mod_wiki.cannoteditpage', true);

            return;
        }
        const params = {
            module,
            courseId,
            pageId: written?.id,
            pageTitle: title || undefined,
            wikiId: subwiki.wikiid,
            subwikiId,
            userId: subwiki.userid,
            groupId: subwiki.groupid,
        };
        await this.links.goInSite(nav, written ? 'AddonModWikiIndexPage' : 'AddonModWikiEditPage', params, siteId);
    }
}
