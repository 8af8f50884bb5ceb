import { computed, Directive, inject, input, linkedSignal, OnInit, signal } from '@angular/core';

import { CoreGroupInfo, CoreGroupsProvider } from '@core/course/providers/groups';
import type { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreScreen } from '@navigation/screen';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonModFeedbackProvider } from '../providers/feedback';
import { AddonModFeedbackHelperProvider } from '../providers/feedback-helper';
import type { AddonModFeedbackGroupOptions } from '../providers/records';

/** People who stand together in a list, and how many there are. */
export interface AddonModFeedbackPeople<Entry> {
    entries: Entry[];
    total: number;
}

/** Base of the pages that list people by group, as many at a time as the site gives. */
@Directive()
export abstract class AddonModFeedbackPeoplePage<
    Entry extends { userid?: number; courseid: number; profileimageurl?: string },
> implements OnInit {
    readonly module = input.required<Pick<CoreCourseModuleData, 'id' | 'instance'>>();
    readonly courseId = input.required<number>();
    /** The group that is shown first; 0 for all. */
    readonly group = input(0);

    protected readonly lists = signal<AddonModFeedbackPeople<Entry>[]>([]);
    protected readonly groupInfo = signal<CoreGroupInfo | undefined>(undefined);
    protected readonly selectedGroup = linkedSignal(() => this.group());
    protected readonly feedbackLoaded = signal(false);
    /** Whether the last part of the list could not be loaded. */
    protected readonly hasFailed = signal(false);
    protected readonly canLoadMore = computed(
        () => !this.isExhausted() && this.lists().some(({ entries, total }) => entries.length < total),
    );

    protected readonly feedbacks = inject(AddonModFeedbackProvider);
    protected readonly screen = new CoreScreen();
    protected readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly groups = inject(CoreGroupsProvider);
    private readonly helper = inject(AddonModFeedbackHelperProvider);
    private readonly utils = inject(CoreUtilsProvider);

    /** The next page to read, counted from 0. */
    private nextPage = 0;
    /** Whether the site has no more, whatever it announced. */
    private readonly isExhausted = signal(false);
    /** Counts lists that were begun: what comes late for an older one is dropped. */
    private lastList = 0;

    /** Reads one page of the lists. */
    protected abstract readPage(
        feedbackId: number,
        options: AddonModFeedbackGroupOptions,
    ): Promise<AddonModFeedbackPeople<Entry>[]>;

    async ngOnInit(): Promise<void> {
        await this.fetchData();
    }

    /** Never fails: an error is shown. */
    protected async fetchData(): Promise<void> {
        try {
            const info = await this.groups.getActivityGroupInfo(this.module().id, false, undefined, this.siteId);
            const group = this.groups.validateGroupId(this.selectedGroup(), info);
            await this.loadGroup(group);
            this.groupInfo.set(info);
        } catch (error) {
            this.screen.showLoadError(error, 'core.course.errorgetmodule', this.lists().length > 0);
        }
        this.feedbackLoaded.set(true);
    }

    protected async refreshFeedback(): Promise<void> {
        await this.utils.ignoreErrors(
            Promise.all([
                this.feedbacks.records.invalidateAnswers(this.getFeedbackId(), this.siteId),
                this.groups.invalidateActivityGroupInfo(this.module().id, undefined, this.siteId),
            ]),
        );
        await this.fetchData();
    }

    protected async chooseGroup(group: number): Promise<void> {
        const before = this.selectedGroup();
        this.selectedGroup.set(group);
        try {
            await this.loadGroup(group);
        } catch (error) {
            this.selectedGroup.set(before);
            this.screen.showError(error, 'core.course.errorgetmodule');
        }
    }

    protected async loadMore(done: () => void): Promise<void> {
        const list = this.lastList;
        try {
            const page = await this.read(this.nextPage, this.selectedGroup());
            if (list === this.lastList) {
                this.nextPage++;
                this.isExhausted.set(!page.some(({ entries }) => entries.length));
                this.lists.update((lists) =>
                    lists.map(({ entries }, index) => ({
                        // A list that is complete gets nothing more, whatever the site repeats.
                        entries: entries.length < page[index].total ? [...entries, ...page[index].entries] : entries,
                        total: page[index].total,
                    })),
                );
                void this.addPictures(page);
            }
            this.hasFailed.set(false);
        } catch {
            this.hasFailed.set(true);
        } finally {
            done();
        }
    }

    protected getFeedbackId(): number {
        return Number(this.module().instance);
    }

    private async loadGroup(group: number): Promise<void> {
        const list = ++this.lastList;
        const lists = await this.read(0, group);
        if (list === this.lastList) {
            this.nextPage = 1;
            this.selectedGroup.set(group);
            this.isExhausted.set(false);
            this.hasFailed.set(false);
            this.lists.set(lists);
            this.screen.loadError.set('');
            void this.addPictures(lists);
        }
    }

    private read(page: number, groupId: number): Promise<AddonModFeedbackPeople<Entry>[]> {
        return this.readPage(this.getFeedbackId(), { cmId: this.module().id, groupId, page, siteId: this.siteId });
    }

    /** Nobody waits for pictures to read names. */
    private async addPictures(page: AddonModFeedbackPeople<Entry>[]): Promise<void> {
        const people = page.flatMap(({ entries }) => entries);
        const withPictures = await this.helper.addImageProfileToAttempts(people, this.courseId(), this.siteId);
        const pictures = new Map(people.map((entry, index) => [entry, withPictures[index]]));
        this.lists.update((lists) =>
            lists.map(({ entries, total }) => ({ entries: entries.map((entry) => pictures.get(entry) ?? entry), total })),
        );
    }
}
