import { NgTemplateOutlet } from '@angular/common';
import { ChangeDetectionStrategy, Component, computed, inject, input, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreError } from '@classes/error';
import { CoreContextMenuComponent } from '@components/context-menu/context-menu';
import { CoreContextMenuItemComponent } from '@components/context-menu/context-menu-item';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreNavBarButtonsComponent } from '@components/navbar-buttons/navbar-buttons';
import { CoreCourseModuleMainActivityComponent } from '@core/activity/classes/module-main-activity-component';
import { CoreCourseActivityComponent } from '@core/activity/components/activity/activity';
import { CoreTagListComponent } from '@core/tag/components/list/list';
import { CoreTagItem, CoreTagProvider } from '@core/tag/providers/tag';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreNamePipe } from '@pipes/name';
import { CoreUnsentPipe } from '@pipes/unsent';
import type { CoreSyncResult } from '@providers/sync/base-sync';

import { completeLinks, isTitled } from '../../providers/page-text';
import type {
    AddonModWikiListedPage,
    AddonModWikiPageContents,
    AddonModWikiSubwiki,
    AddonModWikiSubwikiPage,
    AddonModWikiWiki,
} from '../../providers/records';
import { AddonModWikiSubwikiGrouping, chooseSubwiki } from '../../providers/subwikis';
import { AddonModWikiSubwikiList } from '../../providers/subwiki-list';
import { AddonModWikiProvider, getPlaceId } from '../../providers/wiki';
import { AddonModWikiNewPage, AddonModWikiOfflineProvider } from '../../providers/wiki-offline';
import { AddonModWikiSyncProvider } from '../../providers/wiki-sync';

/** A page as it is shown. */
interface ShownPage {
    /** Absent while it waits to be sent. */
    id?: number;
    title: string;
    html: string;
    canEdit: boolean;
    tags?: CoreTagItem[];
}

/** One page of a wiki. Each further one opens on a screen of its own, so the way back is the way people came. */
@Component({
    selector: 'addon-mod-wiki-index',
    templateUrl: './index.html',
    styleUrl: './index.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreContextMenuComponent,
        CoreContextMenuItemComponent,
        CoreCourseActivityComponent,
        CoreEmptyBoxComponent,
        CoreFormatTextDirective,
        CoreIconComponent,
        CoreNamePipe,
        CoreNavBarButtonsComponent,
        CoreTagListComponent,
        CoreUnsentPipe,
        IonButton,
        NgTemplateOutlet,
        TranslatePipe,
    ],
})
export class AddonModWikiIndexComponent extends CoreCourseModuleMainActivityComponent<AddonModWikiWiki> {
    /** "map" shows the list of pages at once. */
    readonly action = input<string>();
    /** The page to show; without it and a title, the first one of the subwiki. */
    readonly pageId = input<number>();
    /** Finds a page that had no id yet when the screen was opened. */
    readonly pageTitle = input<string>();
    readonly subwikiId = input<number>();
    readonly userId = input<number>();
    readonly groupId = input<number>();

    private readonly offline = inject(AddonModWikiOfflineProvider);
    private readonly subwikiList = inject(AddonModWikiSubwikiList);
    private readonly wikis = inject(AddonModWikiProvider);
    protected readonly records = this.wikis.records;
    protected readonly offlineWork = inject(AddonModWikiSyncProvider);

    /** What was loaded last. There is no page in a subwiki that nobody has begun, or once the wanted one is gone. */
    protected readonly shown = signal<{ subwiki: AddonModWikiSubwiki; page?: ShownPage } | undefined>(undefined);
    /** All of the subwiki, also those that wait to be sent. */
    protected readonly pages = signal<AddonModWikiListedPage[]>([]);
    /** Empty if there is nothing to choose. */
    protected readonly groupings = signal<AddonModWikiSubwikiGrouping[]>([]);
    protected readonly isHome = computed(() => !this.pageId() && !this.pageTitle());
    protected readonly canEdit = computed(() => this.shown()?.page?.canEdit ?? !!this.shown()?.subwiki.canedit);
    protected readonly canCreate = signal(false);
    protected readonly hasTags = inject(CoreTagProvider).areTagsAvailableInSite();
    protected readonly getId = getPlaceId;
    protected readonly subwikisId = `addon-mod-wiki-subwikis-${this.utils.getUniqueId('AddonModWikiIndexComponent')}`;

    override async ngOnInit(): Promise<void> {
        const title = this.pageTitle();
        if (title) {
            this.dataRetrieved.emit({ name: this.pageId() ? title : this.textUtils.escapeHTML(title) });
        }
        this.screen.on(
            AddonModWikiSyncProvider.MANUAL_SYNCED,
            ({ wikiId, sender }) => sender !== this && wikiId === Number(this.module()?.instance) && void this.loadWhenSeen(),
            this.sitesProvider.getCurrentSiteId(),
        );
        await super.ngOnInit();
        if (this.action() === 'map' && !this.isDestroyed) {
            await this.openMap();
        }
    }

    protected override async fetchContent(...args: [refresh?: boolean, sync?: boolean, showErrors?: boolean]): Promise<void> {
        await super.fetchContent(...args);
        const { page } = this.shown() ?? {};
        const typed = page ? !page.id && page.title : !this.pageId() && this.pageTitle();
        // Sites name their pages in HTML, people do not.
        const name = typed ? this.textUtils.escapeHTML(typed) : (page?.title ?? this.pageTitle() ?? this.activity()?.name);
        this.dataRetrieved.emit({ name });
    }

    protected async loadActivity(wiki: AddonModWikiWiki, refresh: boolean): Promise<void> {
        const options = this.readOptions;
        const site = await this.sitesProvider.getSite(this.siteId);
        const subwikis = await this.wikis.getSubwikis(wiki.id, options);
        const wanted = { subwikiId: this.subwikiId(), userId: this.userId(), groupId: this.groupId() };
        const before = this.shown()?.subwiki;
        const subwiki =
            (before && subwikis.find((entry) => getPlaceId(entry) === getPlaceId(before))) ??
            chooseSubwiki(subwikis, wanted, site.getUserId());
        if (!subwiki) {
            throw new CoreError(this.translate.instant('addon.mod_wiki.errornowikiavailable'));
        }

        const [pages, waiting] = await Promise.all([
            this.wikis.getSubwikiPages(subwiki, options),
            this.offline.getPages(subwiki, this.siteId),
        ]);
        const found = this.findPage(wiki, pages, waiting);
        if (!found && this.pageTitle() && !refresh) {
            // It may have been sent since the list was read.
            throw new CoreError();
        }
        const page = found && ('id' in found ? await this.wikis.getPageContents(found.id, options) : found);
        this.pages.set([...pages, ...waiting.map(({ title }) => ({ title }))]);
        this.shown.set({ subwiki, page: page && this.describePage(page, site.getURL()) });
        const canCreate = this.canEdit() && wiki.cancreatepages !== false;
        this.canCreate.set(canCreate);
        this.wikis.noteShown({ subwiki, module: this.module()!, courseId: this.courseId(), canCreate }, this.siteId);
        if (subwikis.length > 1) {
            // Their names are not worth waiting for.
            void this.subwikiList
                .load(wiki, subwikis, this.courseId(), this.siteId)
                .then((groupings) => this.groupings.set(groupings))
                .catch((error) => this.logger.error('The list of subwikis could not be loaded', error));
        }
    }

    protected override async invalidateContent(): Promise<void> {
        const pageId = this.shown()?.page?.id ?? this.pageId();
        await Promise.all([super.invalidateContent(), pageId && this.wikis.invalidatePage(pageId, this.siteId)]);
    }

    protected override logActivityView(id: number, name: string): Promise<void> {
        const pageId = this.pageId();

        return pageId ? this.wikis.logPageView(pageId, id, name, this.siteId) : this.wikis.logView(id, name, this.siteId);
    }

    /** Other screens of the wiki lie below this one. */
    protected override async sync(): Promise<CoreSyncResult> {
        const wikiId = Number(this.module()!.instance);
        const result = await this.offlineWork.syncActivity(wikiId, this.siteId);
        if (result.updated) {
            const data = { ...result, wikiId, sender: this };
            this.eventsProvider.trigger(AddonModWikiSyncProvider.MANUAL_SYNCED, data, this.siteId);
        }

        return result;
    }

    protected goToEditPage(): void {
        const { id: pageId, title: pageTitle } = this.shown()!.page!;
        void this.navCtrl?.push('AddonModWikiEditPage', { ...this.getPlaceParams(), pageId, pageTitle });
    }

    protected goToNewPage(): void {
        if (this.shown()?.page || this.pages().length) {
            void this.navCtrl?.push('AddonModWikiEditPage', this.getPlaceParams());
        } else {
            this.goToCreateFirstPage();
        }
    }

    protected goToCreateFirstPage(): void {
        const pageTitle = this.activity()!.firstpagetitle;
        void this.navCtrl?.push('AddonModWikiEditPage', { ...this.getPlaceParams(), pageTitle });
    }

    protected goToSubwiki(event: Event): void {
        const select = event.target as HTMLSelectElement;
        const current = this.shown()!.subwiki;
        const all = this.groupings().flatMap(({ entries }) => entries);
        const subwiki = all.find((entry) => getPlaceId(entry.subwiki) === select.value)?.subwiki;
        // This screen stays as it is below the new one.
        select.value = getPlaceId(current);
        if (subwiki && getPlaceId(subwiki) !== getPlaceId(current)) {
            void this.navCtrl?.push('AddonModWikiIndexPage', this.getPlaceParams(subwiki));
        }
    }

    protected async openMap(): Promise<void> {
        const home = this.findHomeView();
        const target = await this.modals.open(
            'AddonModWikiMapPage',
            {
                pages: this.pages(),
                selected: this.shown()?.page?.id,
                hasHome: !!home,
                moduleId: this.componentId,
                courseId: this.courseId(),
            },
            { lateral: true },
        );
        if (target === 'home') {
            await this.navCtrl?.popTo(home!);
        } else if (target) {
            await this.goToPage(target);
        }
    }

    private async goToPage({ id: pageId, title: pageTitle }: AddonModWikiListedPage): Promise<void> {
        const page = this.shown()?.page;
        if (page && page.id === pageId && page.title === pageTitle) {
            return;
        }
        const params = { ...this.getPlaceParams(), pageId, pageTitle };
        await this.navCtrl?.push('AddonModWikiIndexPage', params);
    }

    /** The screen with which the user came into this wiki, if it is not the one on top. */
    private findHomeView() {
        const pages = this.navCtrl?.pages() ?? [];
        const below = pages.slice(0, this.page ? pages.indexOf(this.page) : 0);
        const isOther = ({ name, params }: (typeof pages)[number]) =>
            name !== 'AddonModWikiIndexPage' ||
            Number((params['module'] as { instance?: unknown } | undefined)?.instance) !== Number(this.module()!.instance);

        return below[below.findLastIndex(isOther) + 1];
    }

    private getPlaceParams(subwiki = this.shown()!.subwiki) {
        return {
            module: this.module()!,
            courseId: this.courseId(),
            wikiId: subwiki.wikiid,
            subwikiId: subwiki.id,
            userId: subwiki.userid,
            groupId: subwiki.groupid,
        };
    }

    private findPage(
        { firstpagetitle }: AddonModWikiWiki,
        pages: AddonModWikiSubwikiPage[],
        waiting: AddonModWikiNewPage[],
    ): { id: number } | AddonModWikiNewPage | undefined {
        const id = this.pageId();
        if (id) {
            return { id };
        }
        const title = this.pageTitle() ?? firstpagetitle;
        const isIt = (page: { title: string }) => isTitled(page.title, title);

        return this.pageTitle()
            ? (waiting.find(isIt) ?? pages.find(isIt))
            : (pages.find(({ firstpage }) => firstpage) ?? waiting.find(isIt));
    }

    private describePage(page: AddonModWikiPageContents | AddonModWikiNewPage, siteUrl: string): ShownPage {
        const { title, cachedcontent } = page;

        return 'id' in page
            ? { id: page.id, title, html: completeLinks(cachedcontent, siteUrl), canEdit: page.caneditpage, tags: page.tags }
            : { title, html: cachedcontent, canEdit: true };
    }
}
