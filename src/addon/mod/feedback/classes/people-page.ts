import { Directive, inject, input, linkedSignal, OnInit, signal } from '@angular/core';

import { CoreListPlace, CorePagedList } from '@classes/paged-list';
import { CoreGroupInfo, CoreGroupsProvider } from '@core/course/providers/groups';
import type { CoreCourseModuleData } from '@core/course/providers/records';
import { CorePageContent } from '@navigation/page-content';
import { CoreScreen } from '@navigation/screen';
import { CoreSitesProvider } from '@providers/sites';

import { AddonModFeedbackProvider } from '../providers/feedback';
import { AddonModFeedbackHelperProvider } from '../providers/feedback-helper';
import type { AddonModFeedbackGroupOptions } from '../providers/records';

/** Some of the people in a list, and how many it has. */
export interface AddonModFeedbackPeople<Entry> {
    people: Entry[];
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
    readonly group = input<number>();

    protected readonly list = signal<CorePagedList<Entry> | undefined>(undefined);
    private listedGroup?: number;
    protected readonly selectedGroup = linkedSignal(() => this.group() ?? 0);
    /** By the id of the user. Nobody waits for them to read names. */
    protected readonly pictures = signal<ReadonlyMap<number, string>>(new Map());
    protected readonly content = new CorePageContent<CoreGroupInfo>(
        () => this.read(),
        'core.course.errorgetmodule',
        () => this.invalidate(),
    );

    protected readonly feedbacks = inject(AddonModFeedbackProvider);
    private readonly groups = inject(CoreGroupsProvider);
    private readonly helper = inject(AddonModFeedbackHelperProvider);
    private readonly screen = new CoreScreen();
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
    }

    protected async chooseGroup(group: number): Promise<void> {
        const before = this.selectedGroup();
        this.selectedGroup.set(group);
        try {
            await this.loadGroup(group);
        } catch (error) {
            if (this.selectedGroup() === group) {
                this.selectedGroup.set(before);
                this.screen.showError(error, 'core.course.errorgetmodule');
            }
        }
    }

    protected getFeedbackId(): number {
        return Number(this.module().instance);
    }

    private async read(): Promise<CoreGroupInfo> {
        const info = await this.groups.getActivityGroupInfo(this.module().id, false, undefined, this.siteId);
        this.selectedGroup.set(this.groups.validateGroupId(this.selectedGroup(), info));
        await this.loadGroup(this.selectedGroup());

        return info;
    }

    /** What was shown before stays until the others are there. */
    private async loadGroup(group: number): Promise<void> {
        const shown = this.listedGroup === group ? this.list() : undefined;
        const list = shown ?? new CorePagedList<Entry>((place) => this.readPart(place, group), this.getId);
        await list.load();
        if (this.selectedGroup() === group) {
            this.listedGroup = group;
            this.list.set(list);
        }
    }

    private async readPart({ page, from }: CoreListPlace, groupId: number) {
        const options = { cmId: this.module().id, groupId, page, siteId: this.siteId };
        const { people, total } = await this.readPeople(this.getFeedbackId(), options);
        void this.addPictures(people);

        return { entries: people, canLoadMore: from + people.length < total };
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
