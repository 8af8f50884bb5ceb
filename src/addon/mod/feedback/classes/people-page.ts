import { computed, Directive, inject, input, linkedSignal, OnInit, Signal, signal } from '@angular/core';

import { CorePagedList } from '@classes/paged-list';
import { CoreGroupInfo, CoreGroupsProvider } from '@core/course/providers/groups';
import type { CoreCourseModuleData } from '@core/course/providers/records';
import { CorePageContent } from '@navigation/page-content';
import { CoreSitesProvider } from '@providers/sites';

import { AddonModFeedbackProvider } from '../providers/feedback';
import { AddonModFeedbackHelperProvider } from '../providers/feedback-helper';
import type { AddonModFeedbackGroupOptions } from '../providers/records';

/** Some of the people in a list, and how many it has. */
export interface AddonModFeedbackPeople<Entry> {
    people: Entry[];
    total: number;
    /** How many of them have no name. */
    anonymous?: number;
}

/** The people of one group. */
interface GroupList<Entry> {
    groupId: number;
    list: CorePagedList<Entry>;
    /** What the site said last of them. */
    answer: Signal<AddonModFeedbackPeople<Entry> | undefined>;
}

/** Base of the pages that list people by group, as many at a time as the site gives. */
@Directive()
export abstract class AddonModFeedbackPeoplePage<
    Entry extends { userid?: number; courseid: number; profileimageurl?: string },
> implements OnInit {
    readonly module = input.required<Pick<CoreCourseModuleData, 'id' | 'instance'>>();
    readonly courseId = input.required<number>();
    /** The group that is shown first; 0 for all. */
    readonly group = input<number>();

    protected readonly selectedGroup = linkedSignal(() => this.group() ?? 0);
    /** By the id of the user. Nobody waits for them to read names. */
    protected readonly pictures = signal<ReadonlyMap<number, string>>(new Map());
    protected readonly content = new CorePageContent<GroupList<Entry> & { groups: CoreGroupInfo }>(
        () => this.read(),
        'core.course.errorgetmodule',
        () => this.invalidate(),
    );
    protected readonly list = computed(() => this.content.value()?.list);
    protected readonly total = computed(() => this.content.value()?.answer()?.total ?? 0);

    protected readonly feedbacks = inject(AddonModFeedbackProvider);
    private readonly groups = inject(CoreGroupsProvider);
    private readonly helper = inject(AddonModFeedbackHelperProvider);
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();

    /** Reads one page of the list. */
    protected abstract readPeople(
        feedbackId: number,
        options: AddonModFeedbackGroupOptions,
    ): Promise<AddonModFeedbackPeople<Entry>>;

    /** Tells people apart. */
    protected abstract readonly getId: (entry: Entry) => number;

    async ngOnInit(): Promise<void> {
        await this.content.load();
        // Teachers look again and again while a class answers.
        await this.content.renewOld(['mod_feedback_get_responses_analysis', 'mod_feedback_get_non_respondents']);
    }

    protected async chooseGroup(group: number): Promise<void> {
        this.selectedGroup.set(group);
        await this.content.load();
        const shown = this.content.value();
        if (shown && this.selectedGroup() === group) {
            // If it could not be read, what was listed before still is.
            this.selectedGroup.set(shown.groupId);
        }
    }

    protected getFeedbackId(): number {
        return Number(this.module().instance);
    }

    /** What was shown before stays until the others are there. */
    private async read(): Promise<GroupList<Entry> & { groups: CoreGroupInfo }> {
        const groups = await this.groups.getActivityGroupInfo(this.module().id, false, undefined, this.siteId);
        const groupId = this.groups.validateGroupId(this.selectedGroup(), groups);
        this.selectedGroup.set(groupId);
        const shown = this.content.value();
        const people = shown?.groupId === groupId ? shown : this.createList(groupId);
        await people.list.load();

        return { ...people, groups };
    }

    private createList(groupId: number): GroupList<Entry> {
        const answer = signal<AddonModFeedbackPeople<Entry> | undefined>(undefined);
        const list = new CorePagedList<Entry>(async ({ page, from }) => {
            const options = { cmId: this.module().id, groupId, page, siteId: this.siteId };
            const found = await this.readPeople(this.getFeedbackId(), options);
            answer.set(found);
            void this.addPictures(found.people);

            return { entries: found.people, canLoadMore: from + found.people.length < found.total };
        }, this.getId);

        return { groupId, list, answer };
    }

    private async addPictures(people: Entry[]): Promise<void> {
        const entries = await this.helper.addImageProfileToAttempts(people, this.courseId(), this.siteId);
        const found = entries.flatMap(({ userid, profileimageurl }): [number, string][] =>
            userid && profileimageurl ? [[userid, profileimageurl]] : [],
        );
        this.pictures.update((pictures) => new Map([...pictures, ...found]));
    }

    private async invalidate(): Promise<void> {
        this.list()?.startOver();
        await Promise.all([
            this.feedbacks.records.invalidateAnswers(this.getFeedbackId(), this.siteId),
            this.groups.invalidateActivityGroupInfo(this.module().id, undefined, this.siteId),
        ]);
    }
}
