import { ChangeDetectionStrategy, Component, computed, inject, input, OnInit, signal } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CorePageComponent } from '@components/page/page';
import { CoreUserAvatarComponent } from '@components/user-avatar/user-avatar';
import { CoreCourseShownChoice } from '@core/activity/classes/shown-choice';
import { CoreGroupsProvider } from '@core/course/providers/groups';
import { CoreUserProvider } from '@core/user/providers/user';
import { CoreFormatTextDirective } from '@directives/format-text';
import { toPageState } from '@navigation/page-content';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreTimeUtilsProvider } from '@providers/utils/time';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWSError } from '@providers/ws';

import { isSet } from '../../classes/flag';
import { AddonModLessonReportAnswer, answerPageIsQuestion, listStudents, readAnswer } from '../../classes/report';
import { AddonModLessonProvider } from '../../providers/lesson';
import type {
    AddonModLessonAttemptsOverviewRetake,
    AddonModLessonAttemptsOverviewStudent,
    AddonModLessonLessonRecord,
    AddonModLessonUserRetakePageRecord,
} from '../../providers/records';

interface Student {
    id: number;
    fullname: string;
    bestgrade?: string;
    /** Whether they have any score, as far as is known. */
    isScored: boolean;
    picture?: string;
    retakes: { try: number; label: string }[];
}

interface ReportPage extends AddonModLessonUserRetakePageRecord {
    isQuestion: boolean;
    answers: { answer: AddonModLessonReportAnswer; statistic: string }[];
}

/** What somebody did in a lesson, one retake at a time. */
@Component({
    selector: 'page-addon-mod-lesson-user-retake',
    templateUrl: './user-retake.html',
    styleUrl: './user-retake.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreFormatTextDirective, CorePageComponent, CoreUserAvatarComponent, IonAvatar, TranslatePipe],
})
export class AddonModLessonUserRetakePage implements OnInit {
    readonly lessonId = input.required({ transform: Number });
    readonly courseId = input.required({ transform: Number });
    /** The current user if absent. */
    readonly userId = input<number>();
    /** The group in whose reports the user was found; 0 for all participants. */
    readonly group = input<number>();
    /** Counted from 0; the last one if absent. */
    readonly retake = input<number>();

    protected readonly component = AddonModLessonProvider.COMPONENT;
    private readonly screen = new CoreContentScreen(() => this.fetchData());
    protected readonly loaded = signal(false);
    protected readonly lesson = signal<AddonModLessonLessonRecord | undefined>(undefined);
    protected readonly student = signal<Student | undefined>(undefined);
    protected readonly selectedRetake = signal<number | undefined>(undefined);
    protected readonly pages = signal<ReportPage[]>([]);
    private readonly shownRetake = new CoreCourseShownChoice(this.screen, this.selectedRetake);
    /** Whether another retake is on its way. */
    private readonly isChanging = computed(() => !!this.student() && this.selectedRetake() !== this.shownRetake.shown());
    protected readonly content = toPageState(
        this.screen,
        () => this.loaded() && !this.isChanging(),
        () => this.refreshData(),
    );
    /** What the retake came to, if it was finished. */
    protected readonly facts = signal<string[]>([]);

    private readonly groups = inject(CoreGroupsProvider);
    private readonly lessons = inject(AddonModLessonProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly siteId = this.sites.getCurrentSiteId();
    private readonly texts = inject(CoreTextUtilsProvider);
    private readonly time = inject(CoreTimeUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly users = inject(CoreUserProvider);
    private readonly utils = inject(CoreUtilsProvider);

    ngOnInit(): void {
        void this.fetchData();
    }

    protected async refreshData(): Promise<void> {
        const id = this.lesson()?.id;
        await this.utils
            .allPromises([
                this.lessons.records.invalidate(this.courseId(), this.siteId),
                id && this.lessons.records.invalidateAnswers(id, this.siteId),
            ])
            .catch(() => undefined);
        await this.fetchData();
    }

    @CoreReads()
    protected async fetchData(): Promise<void> {
        try {
            const lesson = await this.lessons.getLessonById(this.courseId(), this.lessonId(), { siteId: this.siteId });
            const student = await this.readStudent(lesson);
            const wanted = this.selectedRetake() ?? this.retake();
            const isThere = student.retakes.some((retake) => retake.try === wanted);
            this.selectedRetake.set(isThere ? wanted : student.retakes.at(-1)!.try);
            await this.loadRetake(lesson, student);
            this.lesson.set(lesson);
            this.student.set(student);
            this.screen.loadError.set('');
        } catch (error) {
            this.screen.showLoadError(error, 'Error getting data.', !!this.student());
        } finally {
            this.loaded.set(true);
        }
    }

    protected async changeRetake(select: HTMLSelectElement): Promise<void> {
        this.selectedRetake.set(Number(select.value));
        try {
            await this.loadRetake(this.lesson()!, this.student()!);
        } catch (error) {
            select.value = String(this.selectedRetake());
            const isAnswer = this.utils.isWebServiceError(error);
            this.screen.showError(
                isAnswer ? error : this.utils.addDataNotDownloadedError(error as Error),
                'Error getting attempt.',
            );
        }
    }

    private loadRetake(lesson: AddonModLessonLessonRecord, student: Student): Promise<void> {
        const options = {
            cmId: lesson.coursemodule,
            siteId: this.siteId,
            userId: student.id,
            // What stands below a new score must be new too.
            readingStrategy: CoreSitesReadingStrategy.PreferNetwork,
        };

        return this.shownRetake.load(
            (number) => this.lessons.getUserRetake(lesson.id, number!, options),
            ({ answerpages, completed, userstats }) => {
                const grade = this.write(userstats.grade ?? 0);
                const facts = [
                    // Here too, sites give 0 where there is none.
                    ...(userstats.grade || student.isScored
                        ? [this.translate.instant('addon.mod_lesson.gradeis', { $a: grade })]
                        : []),
                    this.translate.instant('addon.mod_lesson.timetaken', { $a: this.time.formatTime(userstats.timetotake ?? 0) }),
                ];
                this.facts.set(completed === -1 ? [] : facts);
                this.pages.set(
                    answerpages.map((page) => ({
                        ...page,
                        isQuestion: answerPageIsQuestion(page),
                        answers: (page.answerdata?.answers ?? []).map(([answer, statistic]) => ({
                            answer: readAnswer(answer ?? ''),
                            statistic: statistic ?? '',
                        })),
                    })),
                );
            },
        );
    }

    private async readStudent({ coursemodule: cmId, id }: AddonModLessonLessonRecord): Promise<Student> {
        const own = (await this.sites.getSite(this.siteId)).getUserId();
        const userId = this.userId() || own;
        const options = { cmId, siteId: this.siteId };
        const access = await this.lessons.getAccessInformation(id, options);
        if (!isSet(access.canviewreports) && userId === own) {
            return this.describeOwn(access.attemptscount);
        }
        const student = await this.findStudent(id, userId, options);
        if (!student?.attempts.length) {
            const name = student ? 'cannotfindattempt' : 'cannotfinduser';
            throw CoreWSError.refused(this.translate.instant(`addon.mod_lesson.${name}`));
        }
        const profile = await this.users.getProfile(student.id, this.courseId(), true, this.siteId).catch(() => undefined);
        const isScored = student.bestgrade !== undefined;

        return {
            id: student.id,
            fullname: student.fullname,
            bestgrade: isScored ? this.write(student.bestgrade!) : undefined,
            isScored,
            picture: profile?.profileimageurl,
            retakes: student.attempts.map((retake) => ({ try: retake.try, label: this.getRetakeLabel(retake) })),
        };
    }

    /** Teachers who see only some groups are told of one at a time, and links do not say which one it is. */
    private async findStudent(
        id: number,
        userId: number,
        options: { cmId: number; siteId: string },
    ): Promise<AddonModLessonAttemptsOverviewStudent | undefined> {
        const find = async (groupId?: number) => {
            const overview = await this.lessons.getRetakesOverview(id, { ...options, groupId });

            return listStudents(overview).find((entry) => Number(entry.id) === Number(userId));
        };
        const student = await find(this.group());
        if (student || this.group()) {
            return student;
        }
        const { defaultGroupId, groups } = await this.groups.getActivityGroupInfo(options.cmId, false, undefined, options.siteId);
        for (const group of defaultGroupId ? groups : []) {
            const found = await find(group.id);
            if (found) {
                return found;
            }
        }

        return undefined;
    }

    /** Learners may see what they did, but no list of retakes. */
    private async describeOwn(attemptscount: number): Promise<Student> {
        if (!attemptscount) {
            throw CoreWSError.refused(this.translate.instant('addon.mod_lesson.cannotfindattempt'));
        }
        const { fullname = '', userid = 0, userpictureurl } = (await this.sites.getSite(this.siteId)).getInfo() ?? {};
        const retakes = Array.from({ length: attemptscount }, (_, index) => ({ try: index, label: String(index + 1) }));

        return { id: userid, fullname, picture: userpictureurl, isScored: true, retakes };
    }

    private write(grade: number): string {
        return this.utils.formatFloat(this.texts.roundToDecimals(grade));
    }

    /** A lesson without questions ends without a grade. */
    private getRetakeLabel({ end, grade, timestart, ...retake }: AddonModLessonAttemptsOverviewRetake): string {
        const hasGrade = grade !== null && grade !== undefined;
        const percent = hasGrade ? this.utils.formatPercentage(grade) : '';
        const isOpen = !hasGrade && !isSet(end);

        return this.translate.instant('addon.mod_lesson.retakelabelshort', {
            $a: {
                retake: retake.try + 1,
                grade: isOpen ? this.translate.instant('addon.mod_lesson.notcompleted') : percent,
                timestart: timestart ? this.time.userDate(timestart * 1000, 'core.strftimedatetimeshort') : '',
            },
        });
    }
}
