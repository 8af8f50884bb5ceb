import { NgTemplateOutlet } from '@angular/common';
import { ChangeDetectionStrategy, Component, computed, inject, Signal, signal, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';

import { type CoreListPart, type CoreListPlace, CorePagedList } from '@classes/paged-list';
import { CoreChoices } from '@components/choices/choices';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreInfiniteLoadingComponent } from '@components/infinite-loading/infinite-loading';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreLongListComponent } from '@components/long-list/long-list';
import { CoreRefresherComponent } from '@components/refresher/refresher';
import { CoreSplitViewComponent } from '@components/split-view/split-view';
import { CoreCourseModuleMainActivityComponent } from '@core/activity/classes/module-main-activity-component';
import { CoreCourseActivityComponent } from '@core/activity/components/activity/activity';
import { followRatings } from '@core/rating/classes/follow-ratings';
import { CoreSearchBoxComponent } from '@core/search/components/search-box/search-box';
import type { CorePage, CorePageParams } from '@navigation/pages';
import { CoreNamePipe } from '@pipes/name';
import { CoreUnsentPipe } from '@pipes/unsent';
import { CoreFormatTextDirective } from '@directives/format-text';

import { createBrowser } from '../../classes/browse';
import { AddonModGlossarySearch } from '../../classes/search';
import {
    AddonModGlossaryBrowseMode,
    AddonModGlossaryListedEntry,
    BROWSE_BY_LETTER,
    findDividers,
    getBrowseModes,
} from '../../providers/browse-modes';
import { AddonModGlossaryProvider } from '../../providers/glossary';
import { AddonModGlossaryOfflineProvider, AddonModGlossaryWaitingEntry } from '../../providers/glossary-offline';
import { AddonModGlossarySyncProvider } from '../../providers/glossary-sync';
import type { AddonModGlossaryEntry, AddonModGlossaryGlossary } from '../../providers/records';

type Entries = CorePagedList<AddonModGlossaryListedEntry>;

interface Found {
    query: string;
    list: Entries;
    /** Whether the device has answered in place of the site. */
    isStored: Signal<boolean>;
}

/** A glossary: its words in the order that the user likes, those that are looked for, and the one that is read beside them. */
@Component({
    selector: 'addon-mod-glossary-index',
    templateUrl: './index.html',
    styleUrl: './index.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreCourseActivityComponent,
        CoreEmptyBoxComponent,
        CoreFormatTextDirective,
        CoreIconComponent,
        CoreInfiniteLoadingComponent,
        CoreLoadingComponent,
        CoreLongListComponent,
        CoreNamePipe,
        CoreRefresherComponent,
        CoreSearchBoxComponent,
        CoreSplitViewComponent,
        CoreUnsentPipe,
        IonButton,
        IonContent,
        IonItem,
        IonItemDivider,
        IonLabel,
        IonList,
        NgTemplateOutlet,
        TranslatePipe,
    ],
})
export class AddonModGlossaryIndexComponent extends CoreCourseModuleMainActivityComponent<AddonModGlossaryGlossary> {
    /** Its page leaves the scrolling to it, so that an entry can stand beside the list. */
    static readonly bringsContent = true;

    private readonly choices = inject(CoreChoices);
    private readonly glossaries = inject(AddonModGlossaryProvider);
    private readonly offline = inject(AddonModGlossaryOfflineProvider);
    private readonly splitView = viewChild(CoreSplitViewComponent);

    protected readonly records = this.glossaries.records;
    protected readonly offlineWork = inject(AddonModGlossarySyncProvider);
    /** In a course that is only this glossary, the course scrolls and there is no room beside the list. */
    protected readonly isWholeCourse = !!this.courseSectionPage;

    protected readonly waiting = signal<AddonModGlossaryWaitingEntry[]>([]);
    protected readonly mode = signal<AddonModGlossaryBrowseMode>(BROWSE_BY_LETTER);
    protected readonly browsed = signal<Entries>(this.createBrowsed(BROWSE_BY_LETTER));
    protected readonly found = signal<Found | undefined>(undefined);
    /** Whether another way of browsing is on its way. */
    protected readonly isListing = signal(false);
    /** What the open page is about: an entry, or one that waits. A tap changes nothing if the user stays with what they write. */
    protected readonly selected = computed(() => {
        const { entryId, entry: waiting } = this.splitView()?.getDetailsNav().active()?.params ?? {};

        return { id: entryId, timecreated: (waiting as AddonModGlossaryWaitingEntry | undefined)?.timecreated };
    });

    protected readonly list = computed(() => this.found()?.list ?? this.browsed());
    protected readonly canAdd = computed(() => !!this.activity() && this.glossaries.canAddEntries(this.activity()!));
    protected readonly modes = computed(() => getBrowseModes(this.activity()?.browsemodes));
    /** A glossary is opened by alphabet even if it is not meant to be browsed so. */
    protected readonly hasOtherModes = computed(() => this.modes().some((mode) => mode !== this.mode()));
    protected readonly rows = computed(() => this.list().entries());
    /** Each with the entries that stand below the same letter, category or author. */
    protected readonly sections = computed(() => {
        const rows = this.rows();
        const divider = this.found() ? undefined : this.mode().divider;
        const dividers = findDividers(rows, divider, this.translate.getCurrentLang() ?? undefined);
        const starts = dividers.flatMap((text, index) => (text || !index ? [index] : []));

        return starts.map((start, place) => ({ divider: dividers[start], rows: rows.slice(start, starts[place + 1]) }));
    });
    protected readonly getKey = getKey;

    /** What the user looks for, which may be ahead of what is found. */
    private query = '';
    /** What is being looked for. */
    private searching?: Found;
    private search?: AddonModGlossarySearch;

    override async ngOnInit(): Promise<void> {
        const siteId = this.sitesProvider.getCurrentSiteId();
        followRatings(
            this.screen,
            () => ({ component: AddonModGlossarySyncProvider.RATED.component, instanceId: this.module()?.id }),
            () => void this.findOfflineWork(),
            siteId,
        );
        this.screen.on(
            AddonModGlossaryProvider.ADD_ENTRY_EVENT,
            ({ glossaryId }) => Number(glossaryId) === Number(this.module()?.instance) && void this.loadWhenSeen(),
            siteId,
        );
        await super.ngOnInit();
    }

    protected override startOver(): void {
        this.browsed().startOver();
        this.found()?.list.startOver();
    }

    protected async loadActivity({ id }: AddonModGlossaryGlossary): Promise<void> {
        this.search = undefined;
        const waiting = await this.offline.getGlossaryNewEntries(id, this.siteId);
        this.waiting.set(waiting);
        try {
            await Promise.all([this.browsed().load(), this.found()?.list.load(), this.searching?.list.load()]);
        } catch (error) {
            // Who wrote something sees it, even if nothing else can be shown.
            if (!waiting.length) {
                throw error;
            }
        }
    }

    protected override logActivityView(id: number, name: string): Promise<void> {
        return this.glossaries.logView(id, this.mode().viewMode, name, this.siteId);
    }

    protected async chooseMode(event: Event): Promise<void> {
        const current = this.mode();
        const mode = await this.choices.choose(
            event,
            this.modes().map((value) => ({
                value,
                text: this.translate.instant(value.label),
                isCurrent: value === current,
            })),
        );
        if (!mode || mode === current) {
            return;
        }
        const list = this.createBrowsed(mode);
        this.isListing.set(true);
        try {
            await list.load();
            this.mode.set(mode);
            this.browsed.set(list);
            const { id, name } = this.activity()!;
            void this.utils.ignoreErrors(this.logActivityView(id, name!));
        } catch (error) {
            this.screen.showError(error, 'addon.mod_glossary.errorloadingentries');
        }
        this.isListing.set(false);
    }

    /** Looks for what is typed, while it is typed. One search at a time: what came up meanwhile is looked for next. */
    protected async lookFor(text: string): Promise<void> {
        this.query = text.trim();
        if (!this.query) {
            this.found.set(undefined);
        }
        if (this.searching) {
            return;
        }
        while (this.query && this.query !== this.found()?.query) {
            const { query } = this;
            const found = (this.searching = this.createFound(query));
            try {
                await found.list.load();
            } catch (error) {
                this.screen.showError(error, 'addon.mod_glossary.errorloadingentries');
                break;
            }
            if (this.query) {
                this.found.set(found);
            }
        }
        this.searching = undefined;
    }

    /** Whoever asks for it in so many words has the site asked again where only the device has answered. */
    protected async submitSearch(text: string): Promise<void> {
        const found = this.found();
        if (found?.isStored() && found.query === text) {
            await found.list.load().catch((error) => this.screen.showError(error, 'addon.mod_glossary.errorloadingentries'));
        } else {
            await this.lookFor(text);
        }
    }

    protected openEntry(entry: AddonModGlossaryEntry): void {
        this.open('AddonModGlossaryEntryPage', {
            courseId: this.courseId(),
            entryId: entry.id,
            known: { entry, glossary: this.activity()! },
        });
    }

    /** @param waiting The one to change; nothing for a new one. */
    protected edit(waiting?: AddonModGlossaryWaitingEntry): void {
        this.open('AddonModGlossaryEditPage', { courseId: this.courseId(), cmId: this.module()!.id, entry: waiting });
    }

    private open<Page extends CorePage>(page: Page, params: CorePageParams<Page>): void {
        const splitView = this.splitView();
        void (splitView ? splitView.push(page, params) : this.navCtrl?.push(page, params));
    }

    private createBrowsed(mode: AddonModGlossaryBrowseMode): Entries {
        return this.createList(
            createBrowser(mode, async (listing, page) => {
                const { id, instance } = this.module()!;
                const options = { cmId: id, siteId: this.siteId };
                const answer = await this.glossaries.getEntries(Number(instance), listing, page, options);
                if (listing === mode.rest) {
                    const categoryname: string = this.translate.instant('addon.mod_glossary.nocategory');
                    answer.entries.forEach((entry) => (entry.categoryname = categoryname));
                }

                return answer;
            }),
        );
    }

    private createFound(query: string): Found {
        const { id, instance } = this.module()!;
        this.search ??= new AddonModGlossarySearch(this.glossaries, Number(instance), { cmId: id, siteId: this.siteId });

        const read = this.search.createReader(query);
        const isStored = signal(false);
        const list = this.createList(async (place) => {
            const part = await read(place);
            isStored.set(part.isStored);

            return part;
        });

        return { query, list, isStored };
    }

    private createList(read: (place: CoreListPlace) => Promise<CoreListPart<AddonModGlossaryEntry>>): Entries {
        return new CorePagedList(async (place) => {
            const { entries, canLoadMore } = await this.screen.reader.read(() => read(place));

            return { entries: entries.map((entry) => this.glossaries.summarize(entry)), canLoadMore };
        }, getKey);
    }
}

/** An entry is listed in each of its categories. */
function getKey({ entry }: AddonModGlossaryListedEntry): string {
    return `${entry.id}#${entry.categoryname ?? ''}`;
}
