import { ChangeDetectionStrategy, Component, computed, inject, input, linkedSignal, OnInit, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreHeaderComponent } from '@components/header/header';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreRefresherComponent } from '@components/refresher/refresher';
import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
import { CoreSearchBoxComponent } from '@core/search/components/search-box/search-box';
import { NavController } from '@navigation/nav-controller';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreNamePipe } from '@pipes/name';
import { CoreAppProvider } from '@providers/app';
import { CoreTextUtilsProvider } from '@providers/utils/text';

import { CoreTagCloud, CoreTagCloudTag, CoreTagCollection, CoreTagProvider } from '../../providers/tag';

/** The tags of a site, the more used the larger. */
@Component({
    selector: 'page-core-tag-search',
    templateUrl: './search.html',
    styleUrl: './search.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreEmptyBoxComponent,
        CoreHeaderComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreNamePipe,
        CoreRefresherComponent,
        CoreSearchBoxComponent,
        IonContent,
        TranslatePipe,
    ],
})
export class CoreTagSearchPage implements OnInit {
    readonly collectionId = input<number>();
    readonly query = input<string>();

    protected readonly chosenCollection = linkedSignal(() => this.collectionId() || 0);
    protected readonly searched = linkedSignal(() => this.query() ?? '');
    protected readonly collections = signal<CoreTagCollection[]>([]);
    protected readonly cloud = signal<CoreTagCloud | undefined>(undefined);
    /** What stands in place of an empty cloud. */
    protected readonly emptyMessage = computed(() => (this.searched() ? 'core.tag.notagsfound' : 'core.tag.notags'));
    protected readonly loaded = signal(false);
    protected readonly searching = signal(false);

    private readonly app = inject(CoreAppProvider);
    private readonly linkHelper = inject(CoreContentLinksHelperProvider);
    private readonly nav = inject(NavController);
    protected readonly screen = new CoreContentScreen(() => this.fetchData());
    private readonly tags = inject(CoreTagProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly translate = inject(TranslateService);
    /** Changes with each question for tags, so that answers to the one before are dropped. */
    private cloudNumber = 0;

    async ngOnInit(): Promise<void> {
        await this.fetchData();
        this.loaded.set(true);
    }

    async refreshData(): Promise<void> {
        await Promise.allSettled([
            this.tags.invalidateTagCollections(),
            this.tags.invalidateTagCloud(this.chosenCollection(), undefined, undefined, this.searched()),
        ]);
        await this.fetchData();
    }

    async searchTags(query: string): Promise<void> {
        this.searching.set(true);
        this.searched.set(query);
        this.cloud.set(undefined);
        this.app.closeKeyboard();
        await this.fetchTags().catch((error: unknown) => this.showLoadError(error));
    }

    protected chooseCollection(event: Event): void {
        this.chosenCollection.set(Number((event.target as HTMLSelectElement).value));
        void this.searchTags(this.searched());
    }

    protected openTag({ viewurl }: CoreTagCloudTag): void {
        void this.linkHelper.handleLink(this.textUtils.decodeURI(viewurl), undefined, this.nav);
    }

    @CoreReads()
    private async fetchData(): Promise<void> {
        try {
            await Promise.all([this.fetchCollections(), this.fetchTags()]);
        } catch (error) {
            this.showLoadError(error);
        }
    }

    private showLoadError(error: unknown): void {
        this.screen.showLoadError(error, 'core.tag.errorloadtags', !!this.cloud()?.tags.length);
    }

    private async fetchCollections(): Promise<void> {
        const collections = await this.tags.getTagCollections();
        this.collections.set(
            collections.map((collection) =>
                !collection.name && collection.isdefault
                    ? { ...collection, name: this.translate.instant('core.tag.defaulttagcoll') }
                    : collection,
            ),
        );
    }

    @CoreReads()
    private async fetchTags(): Promise<void> {
        const cloudNumber = ++this.cloudNumber;
        const isLatest = () => cloudNumber === this.cloudNumber;
        try {
            const cloud = await this.tags.getTagCloud(this.chosenCollection(), undefined, undefined, this.searched());
            if (isLatest()) {
                this.cloud.set(cloud);
                this.screen.loadError.set('');
            }
        } catch (error) {
            if (isLatest()) {
                throw error;
            }
        } finally {
            if (isLatest()) {
                this.searching.set(false);
            }
        }
    }
}
