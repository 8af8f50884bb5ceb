import {
    ChangeDetectionStrategy,
    Component,
    computed,
    effect,
    ElementRef,
    inject,
    input,
    linkedSignal,
    signal,
    untracked,
} from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonNote } from '@ionic/angular/ion-note';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreLongListComponent } from '@components/long-list/long-list';
import { CoreUserAvatarComponent } from '@components/user-avatar/user-avatar';
import { CoreCourseShownChoice } from '@core/activity/classes/shown-choice';
import { CoreGroupChoiceComponent } from '@core/activity/components/group-choice/group-choice';
import { CoreGroupInfo, CoreGroupsProvider } from '@core/course/providers/groups';
import type { CoreUserBasicData } from '@core/user/providers/records';
import { CoreUserProvider } from '@core/user/providers/user';
import { NavController } from '@navigation/nav-controller';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreSitesProvider } from '@providers/sites';
import { CoreTimeUtilsProvider } from '@providers/utils/time';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { isSet } from '../../classes/flag';
import { listStudents } from '../../classes/report';
import { AddonModLessonProvider } from '../../providers/lesson';
import type { AddonModLessonAttemptsOverview, AddonModLessonLessonRecord } from '../../providers/records';

/** What the learners of a group did in a lesson. */
@Component({
    selector: 'addon-mod-lesson-reports',
    templateUrl: './reports.html',
    styleUrl: './reports.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreGroupChoiceComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreLongListComponent,
        CoreUserAvatarComponent,
        IonAvatar,
        IonItem,
        IonLabel,
        IonNote,
        TranslatePipe,
    ],
})
export class AddonModLessonReportsComponent {
    /** The record as it was read last: with another one, the reports are read anew. */
    readonly lesson = input.required<AddonModLessonLessonRecord>();
    readonly courseId = input.required<number>();
    readonly group = input<number>();
    /** Whether the user came for the reports. */
    readonly isWanted = input(false);

    protected readonly loaded = signal(false);
    protected readonly screen = new CoreContentScreen(() => this.fetch());
    protected readonly groupInfo = signal<CoreGroupInfo | undefined>(undefined);
    protected readonly groupId = linkedSignal(() => this.group() ?? 0);
    protected readonly overview = signal<AddonModLessonAttemptsOverview | undefined>(undefined);
    protected readonly students = computed(() => listStudents(this.overview()));
    /** By their ids. Nobody waits for pictures to read names. */
    protected readonly people = signal<ReadonlyMap<number, CoreUserBasicData>>(new Map());
    protected readonly facts = computed(() => this.describe(this.overview()));

    private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly groups = inject(CoreGroupsProvider);
    private readonly lessons = inject(AddonModLessonProvider);
    private readonly nav = inject(NavController, { optional: true });
    private readonly shownGroup = new CoreCourseShownChoice(this.screen, this.groupId);
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly time = inject(CoreTimeUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly users = inject(CoreUserProvider);
    private readonly utils = inject(CoreUtilsProvider);

    constructor() {
        effect(() => {
            this.lesson();
            untracked(() => void this.open());
        });
    }

    private async open(): Promise<void> {
        const isFirst = !this.loaded();
        await this.fetch();
        if (isFirst) {
            void this.screen.renewOld(['mod_lesson_get_attempts_overview']);
        }
        if (isFirst && this.isWanted()) {
            this.element.scrollIntoView();
        }
    }

    @CoreReads()
    protected async fetch(): Promise<void> {
        const { coursemodule } = this.lesson();
        try {
            const info = await this.groups.getActivityGroupInfo(coursemodule, false, undefined, this.siteId);
            this.groupInfo.set(info);
            this.groupId.update((groupId) => this.groups.validateGroupId(groupId, info));
            await this.updateOverview();
            this.screen.loadError.set('');
        } catch (error) {
            this.screen.showLoadError(error, 'core.course.errorgetmodule', this.loaded());
        } finally {
            this.loaded.set(true);
        }
    }

    protected async setGroup(groupId: number): Promise<void> {
        this.groupId.set(groupId);
        try {
            await this.updateOverview();
        } catch (error) {
            this.screen.showError(error, 'core.course.errorgetmodule');
        }
    }

    protected openRetakes(userId: number): void {
        const params = { lessonId: this.lesson().id, courseId: this.courseId(), userId, group: this.groupId() };
        void this.nav?.push('AddonModLessonUserRetakePage', params);
    }

    private updateOverview(): Promise<void> {
        const { coursemodule: cmId, id } = this.lesson();

        return this.shownGroup.load(
            (groupId) => this.lessons.getRetakesOverview(id, { cmId, groupId, siteId: this.siteId }),
            (overview) => {
                this.overview.set(overview);
                void this.readPeople();
            },
        );
    }

    private async readPeople(): Promise<void> {
        const ids = this.students().map(({ id }) => id);
        const found = await this.users.getNamesAndPictures(ids, this.courseId(), this.siteId);
        this.people.update((people) => new Map([...people, ...found]));
    }

    protected toPercent(grade: number): string {
        return this.utils.formatPercentage(grade);
    }

    private describe(overview?: AddonModLessonAttemptsOverview): { name: string; value: string }[] {
        const { avescore, avetime, highscore, hightime, lessonscored, lowscore, lowtime, numofattempts = 0 } = overview ?? {};
        const isThere = (value?: number | null): value is number => value !== null && value !== undefined;
        const scores = isSet(lessonscored) ? { averagescore: avescore, highscore, lowscore } : {};
        const times = {
            averagetime: isThere(avetime) && numofattempts ? Math.floor(avetime / numofattempts) : undefined,
            hightime,
            lowtime,
        };

        return [
            ...Object.entries(scores).map(([name, value]) => ({ name, value: isThere(value) ? this.toPercent(value) : '' })),
            ...Object.entries(times).map(([name, value]) => ({ name, value: isThere(value) ? this.time.formatTime(value) : '' })),
        ].filter(({ value }) => value);
    }
}
