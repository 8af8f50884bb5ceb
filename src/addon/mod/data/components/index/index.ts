import { ChangeDetectionStrategy, Component, computed, inject, linkedSignal, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreSiteClock } from '@providers/site-clock';

import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreInfiniteLoadingComponent } from '@components/infinite-loading/infinite-loading';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreListPlace, CorePagedList } from '@classes/paged-list';
import { CoreCourseModuleMainActivityComponent } from '@core/activity/classes/module-main-activity-component';
import { CoreCourseActivityComponent } from '@core/activity/components/activity/activity';
import { CoreGroupChoiceComponent } from '@core/activity/components/group-choice/group-choice';
import { CoreCommentsProvider } from '@core/comments/providers/comments';
import { CoreGroupInfo, CoreGroupsProvider } from '@core/course/providers/groups';
import { followRatings } from '@core/rating/classes/follow-ratings';
import { CoreReads } from '@navigation/screen';
import { CoreFormatDatePipe } from '@pipes/format-date';
import { CoreSitesReadingStrategy } from '@providers/sites';
import { toParts } from '@providers/utils/promises';

import type { AddonModDataEntryTemplate } from '../../classes/entry-template';
import { AddonModDataProvider } from '../../providers/data';
import { AddonModDataHelperProvider } from '../../providers/data-helper';
import { AddonModDataOfflineProvider } from '../../providers/data-offline';
import { AddonModDataSyncProvider } from '../../providers/data-sync';
import type {
    AddonModDataAccessInfo,
    AddonModDataDatabase,
    AddonModDataEntry,
    AddonModDataField,
    AddonModDataSearch,
} from '../../providers/records';
import { AddonModDataTemplates } from '../../providers/templates';
import { AddonModDataTemplateComponent } from '../template/template';

/** How many entries stand in one block. Teachers like tables, and a table of thousands of rows would be laid out anew all the time. */
const BLOCK = 100;

const NO_SEARCH: AddonModDataSearch = { text: '', advanced: [], searchingAdvanced: false, sortBy: 0, sortDirection: 'DESC' };

/** A database: its entries as the teacher designed them, those that wait to be sent first. */
@Component({
    selector: 'addon-mod-data-index',
    templateUrl: './index.html',
    styleUrl: './index.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        AddonModDataTemplateComponent,
        CoreCourseActivityComponent,
        CoreEmptyBoxComponent,
        CoreFormatDatePipe,
        CoreGroupChoiceComponent,
        CoreIconComponent,
        CoreInfiniteLoadingComponent,
        CoreLoadingComponent,
        IonButton,
        TranslatePipe,
    ],
})
export class AddonModDataIndexComponent extends CoreCourseModuleMainActivityComponent<AddonModDataDatabase> {
    private readonly comments = inject(CoreCommentsProvider);
    private readonly databases = inject(AddonModDataProvider);
    private readonly groups = inject(CoreGroupsProvider);
    private readonly helper = inject(AddonModDataHelperProvider);
    private readonly offline = inject(AddonModDataOfflineProvider);
    private readonly templates = inject(AddonModDataTemplates);
    protected readonly records = this.databases.records;
    protected readonly offlineWork = inject(AddonModDataSyncProvider);
    protected override readonly rulings = ['mod_data_get_databases_by_courses', 'mod_data_get_data_access_information'];

    protected readonly access = signal<AddonModDataAccessInfo | undefined>(undefined);
    protected readonly fields = signal<AddonModDataField[]>([]);
    protected readonly groupInfo = signal<CoreGroupInfo | undefined>(undefined);
    protected readonly groupId = signal(0);
    protected readonly search = signal(NO_SEARCH);
    protected readonly found = signal<{ count: number; of: number } | undefined>(undefined);
    /** Whether another list is on its way. */
    protected readonly isListing = signal(false);
    protected readonly template = signal<AddonModDataEntryTemplate<AddonModDataEntry> | undefined>(undefined);
    protected readonly isSearching = computed(
        () => !!(this.search().searchingAdvanced ? this.search().advanced : this.search().text).length,
    );
    protected readonly canAdd = computed(
        () => !!this.access()?.timeavailable && this.access()!.canaddentry && this.fields().length > 0,
    );
    protected readonly canSearch = computed(() => !!this.access()?.timeavailable && this.fields().length > 0);
    protected readonly opens = computed(() => this.activity()?.timeavailablefrom ?? 0);
    protected readonly isOpenLater = computed(
        () => this.opens() > CoreSiteClock.instance.getLastSecond(this.siteId, this.opens()),
    );
    protected readonly closes = computed(() => this.activity()?.timeavailableto ?? 0);
    protected readonly isOver = computed(
        () => this.closes() > 0 && this.closes() <= CoreSiteClock.instance.getLastSecond(this.siteId, this.closes()),
    );

    protected readonly list = new CorePagedList<AddonModDataEntry>(
        (place) => this.readPage(place),
        ({ id }) => id,
    );
    protected readonly blocks = linkedSignal<readonly AddonModDataEntry[], (readonly AddonModDataEntry[])[]>({
        source: this.list.entries,
        computation: (entries, before) =>
            toParts(entries, BLOCK).map((block, index) => {
                const old = before?.value[index];

                // What did not change needs no look.
                return old?.length === block.length && block.every((entry, place) => entry === old[place]) ? old : block;
            }),
    });

    /** What `template` was made of. */
    private templateSource = '';
    /** The record of a load that is not shown yet. */
    private database!: AddonModDataDatabase;
    private offlineCount = 0;
    /** Tells the latest choice of a list from those before it. */
    private wantedList?: object;
    /** What was listed before the user chose what is on its way. */
    private shownBefore?: { search: AddonModDataSearch; groupId: number };

    override async ngOnInit(): Promise<void> {
        const siteId = this.sitesProvider.getCurrentSiteId();
        this.groupId.set(this.group() ?? 0);
        const isThis = (id: unknown) => Number(id) === Number(this.module()?.instance);
        this.screen.on(
            AddonModDataProvider.ENTRY_CHANGED,
            ({ dataId, entryId, deleted }) => {
                if (isThis(dataId)) {
                    void this.showChange(entryId, deleted);
                    void this.loadContent();
                }
            },
            siteId,
        );
        this.screen.on(
            AddonModDataSyncProvider.AUTO_SYNCED,
            ({ dataId, entryId, offlineEntryId = entryId, deleted, warnings }) =>
                isThis(dataId) && offlineEntryId && void this.showChange(offlineEntryId, deleted && !warnings.length),
            siteId,
        );
        followRatings(
            this.screen,
            () => ({ component: AddonModDataSyncProvider.RATED.component, instanceId: this.module()?.id }),
            () => void this.findOfflineWork(),
            siteId,
        );
        await super.ngOnInit();
    }

    /** That all entries were synchronised is told after each of them. */
    protected override isRefreshSyncNeeded(syncEventData: object): boolean {
        return 'entryId' in syncEventData && super.isRefreshSyncNeeded(syncEventData);
    }

    protected async loadActivity(database: AddonModDataDatabase): Promise<void> {
        const options = this.readOptions;
        const opens = this.getOpening(database) ?? 0;
        const isOpenLater = opens > CoreSiteClock.instance.getLastSecond(this.siteId, opens);
        // Until then a download holds nothing of it but its date, and that is what people want to know.
        const read = <T>(reading: Promise<T>, nothing: T) => (isOpenLater ? reading.catch(() => nothing) : reading);
        const [groupInfo, fields] = await Promise.all([
            this.groups.getActivityGroupInfo(database.coursemodule, true, undefined, this.siteId),
            read(this.databases.getFields(database.id, options), []),
        ]);
        const findGroup = () => Number(this.groups.validateGroupId(this.groupId(), groupInfo));
        let groupId: number;
        let access: AddonModDataAccessInfo;
        do {
            groupId = findGroup();
            access = await read(this.databases.getDatabaseAccessInformation(database.id, { groupId, ...options }), {
                timeavailable: false,
                canaddentry: false,
                canapprove: false,
            });
            // Another one may have been chosen meanwhile.
        } while (groupId !== findGroup());
        this.database = database;
        this.groupId.set(groupId);
        this.fields.set(fields);
        await Promise.all([read(this.list.load(), undefined), this.loadTemplate(access)]);
        this.groupInfo.set(access.timeavailable ? groupInfo : undefined);
        if (groupId === this.groupId()) {
            this.access.set(access);
        }
    }

    protected override startOver(): void {
        this.list.startOver();
    }

    protected override getOpening({ timeavailablefrom }: AddonModDataDatabase): number | undefined {
        return timeavailablefrom;
    }

    protected override async invalidateContent(): Promise<void> {
        await super.invalidateContent();
        if (this.activity()?.comments) {
            await this.comments.refreshCounters({ contextLevel: 'module', instanceId: this.module()!.id }, this.siteId);
        }
    }

    protected override logActivityView(id: number, name: string): Promise<void> {
        return this.databases.logView(id, name, this.siteId);
    }

    protected async openSearch(): Promise<void> {
        const search = await this.modals.open('AddonModDataSearchPage', {
            search: this.search(),
            fields: this.fields(),
            database: this.activity()!,
        });
        if (search) {
            await this.showList({ search });
        }
    }

    protected endSearch(): Promise<void> {
        const { sortBy, sortDirection } = this.search();

        return this.showList({ search: { ...NO_SEARCH, sortBy, sortDirection } });
    }

    protected setGroup(groupId: number): Promise<void> {
        return this.showList({ groupId });
    }

    protected add(): void {
        void this.navCtrl?.push('AddonModDataEditPage', {
            cmId: this.module()!.id,
            courseId: this.courseId(),
            group: this.groupId(),
        });
    }

    /** Shows what is looked for, or another group. If that does not come, all stays as it was. */
    @CoreReads()
    private async showList({ search = this.search(), groupId = this.groupId() }): Promise<void> {
        if (!this.isListing()) {
            this.shownBefore = { search: this.search(), groupId: this.groupId() };
        }
        const wanted = (this.wantedList = {});
        this.isListing.set(true);
        this.search.set(search);
        this.groupId.set(groupId);
        this.list.reset();
        try {
            const { id, name, coursemodule: cmId } = this.activity()!;
            const [access] = await Promise.all([
                this.databases.getDatabaseAccessInformation(id, { groupId, cmId, siteId: this.siteId }),
                this.list.load(),
            ]);
            if (wanted === this.wantedList) {
                this.access.set(access);
                await this.loadTemplate(access);
            }
            void this.utils.ignoreErrors(this.logActivityView(id, name));
        } catch (error) {
            if (wanted === this.wantedList) {
                this.screen.showError(error, this.fetchContentDefaultError);
                this.search.set(this.shownBefore!.search);
                this.groupId.set(this.shownBefore!.groupId);
                await this.loadContent();
            }
        }
        // Whoever chose another list meanwhile waits for that one.
        if (wanted === this.wantedList) {
            this.isListing.set(false);
        }
    }

    /** Wherever in the list the entry stands: only its beginning is read anew. */
    private async showChange(id: number, isDeleted = false): Promise<void> {
        const isIt = (entry: AddonModDataEntry) => entry.id === id;
        if (!this.list.entries().some(isIt)) {
            return;
        }
        // One whose deletion waits is still there.
        if (isDeleted && !(await this.offline.getEntryActions(this.database.id, id, this.siteId)).length) {
            this.list.remove(isIt);

            return;
        }
        const changed = await this.utils.ignoreErrors(this.helper.fetchEntry(this.database, this.fields(), id, this.siteId));
        if (changed) {
            this.list.entries.update((entries) => entries.map((entry) => (isIt(entry) ? changed.entry : entry)));
        }
    }

    private async readPage({ isMoved, page }: CoreListPlace) {
        const search = this.search();
        const { entries, totalcount, maxcount, offlineCount } = await this.helper.fetchEntries(this.database, this.fields(), {
            groupId: this.groupId(),
            search,
            sort: search.sortBy,
            order: search.sortDirection,
            page,
            cmId: this.database.coursemodule,
            siteId: this.siteId,
            // With the next part from the site, one from the device would pass entries over.
            ...(isMoved && this.isOnline() && { readingStrategy: CoreSitesReadingStrategy.OnlyNetwork }),
        });
        if (!page && search === this.search()) {
            this.offlineCount = offlineCount;
            this.found.set(maxcount === undefined ? undefined : { count: totalcount, of: maxcount });
        }

        return { entries, canLoadMore: (page + 1) * AddonModDataProvider.PER_PAGE < totalcount };
    }

    private async loadTemplate(access: AddonModDataAccessInfo): Promise<void> {
        const { database } = this;
        const fields = this.fields();
        const source = JSON.stringify([database, fields, access.canapprove]);
        if (source !== this.templateSource) {
            const open = (entry: AddonModDataEntry) => this.openEntry(entry);
            const context = { database, fields, access, courseId: this.courseId(), open };
            this.template.set(await this.templates.forEntries('list', context));
            this.templateSource = source;
        }
    }

    private openEntry({ id }: AddonModDataEntry): void {
        const { sortBy, sortDirection } = this.search();
        // Only there are its neighbours those that people see here.
        const hasNeighbours = !this.isSearching() && !sortBy && sortDirection === 'DESC';
        const index = this.list.entries().findIndex((entry) => entry.id === id);
        void this.navCtrl?.push('AddonModDataEntryPage', {
            cmId: this.module()!.id,
            courseId: this.courseId(),
            entryId: id,
            group: this.groupId(),
            offset: hasNeighbours && index >= 0 ? index - this.offlineCount : undefined,
        });
    }
}
