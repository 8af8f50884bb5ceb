import { ChangeDetectionStrategy, Component, computed, inject, input, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreCourseModuleMainActivityComponent } from '@core/activity/classes/module-main-activity-component';
import { CoreCourseActivityComponent } from '@core/activity/components/activity/activity';
import { CoreNamePipe } from '@pipes/name';
import type { CoreSyncResult } from '@providers/sync/base-sync';
import { CoreConstants } from '@singletons/constants';

import { isSet } from '../../classes/flag';
import { LessonJump } from '../../constants';
import { AddonModLessonProvider } from '../../providers/lesson';
import { AddonModLessonEngine } from '../../providers/lesson-engine';
import { AddonModLessonOfflineProvider } from '../../providers/lesson-offline';
import { AddonModLessonSyncProvider } from '../../providers/lesson-sync';
import type { AddonModLessonAccessInfo, AddonModLessonLessonRecord } from '../../providers/records';
import { AddonModLessonPasswordComponent } from '../password/password';
import { AddonModLessonReportsComponent } from '../reports/reports';

/** A lesson: what it is about, and the way into it. Teachers see what their learners did. */
@Component({
    selector: 'addon-mod-lesson-index',
    templateUrl: './index.html',
    styleUrl: './index.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        AddonModLessonPasswordComponent,
        AddonModLessonReportsComponent,
        CoreCourseActivityComponent,
        CoreNamePipe,
        IonButton,
        IonSpinner,
        TranslatePipe,
    ],
})
export class AddonModLessonIndexComponent extends CoreCourseModuleMainActivityComponent<AddonModLessonLessonRecord> {
    /** "report" leads to what the learners did. */
    readonly action = input<string>();
    /** The password that a link brought. */
    readonly userpassword = input<string>();

    private readonly engine = inject(AddonModLessonEngine);
    private readonly lessons = inject(AddonModLessonProvider);
    private readonly offline = inject(AddonModLessonOfflineProvider);
    protected readonly records = this.lessons.records;
    protected readonly offlineWork = inject(AddonModLessonSyncProvider);
    protected override readonly rulings = ['mod_lesson_get_lessons_by_courses', 'mod_lesson_get_lesson_access_information'];

    /** All that the site tells of the lesson, once its password is known. */
    protected readonly lesson = signal<AddonModLessonLessonRecord | undefined>(undefined);
    protected readonly accessInfo = signal<AddonModLessonAccessInfo | undefined>(undefined);
    /** The password that the site took. */
    protected readonly password = signal<string | undefined>(undefined);
    protected readonly isPasswordWanted = signal(false);
    /** Why the learner cannot enter, in the words of the site. */
    protected readonly preventMessage = signal('');
    /** Whether the learner has come to the end without a connection. */
    protected readonly isFinishedOffline = signal(false);
    /** The page from which the last retake can be looked at. */
    protected readonly reviewPageId = signal(0);
    protected readonly isDownloading = signal(false);
    protected readonly needsConnection = computed(
        () => !!this.lesson() && this.isOutOfReach(this.lessons.isLessonOffline(this.lesson()!)),
    );
    protected readonly canViewReports = computed(() => isSet(this.accessInfo()?.canviewreports));
    /** The page from which an unfinished retake goes on. */
    protected readonly lastPageId = signal(0);

    private hasPlayed = false;
    /** Whether the site has got anything from the player since the downloaded copy was brought up to date. */
    private wasDataSent = false;

    override async ngOnInit(): Promise<void> {
        void this.pageRegistry.loadAhead('AddonModLessonPlayerPage');
        this.screen.on(
            AddonModLessonProvider.DATA_SENT_EVENT,
            ({ lessonId, type }) => {
                this.wasDataSent ||= type !== 'launch' && lessonId === Number(this.module()?.instance);
            },
            this.sitesProvider.getCurrentSiteId(),
        );
        await super.ngOnInit();
    }

    override ionViewDidEnter(): void {
        super.ionViewDidEnter();
        if (this.hasPlayed) {
            this.hasPlayed = false;
            void this.showLoadingAndRefresh(true);
        }
    }

    protected override async sync(): Promise<CoreSyncResult> {
        const module = this.module()!;
        // Once there is something to see, the user can be asked.
        const result = await this.offlineWork.syncLesson(Number(module.instance), !!this.activity(), this.siteId);
        if (this.wasDataSent) {
            this.wasDataSent = false;
            this.courseProvider.checkModuleCompletion(this.courseId(), module.completiondata, this.siteId);
            if (!result.updated && this.isPrefetched()) {
                void this.utils.ignoreErrors(
                    this.offlineWork.prefetchAfterUpdate(module, this.courseId(), undefined, this.siteId),
                );
            }
        }

        return result;
    }

    protected async loadActivity(record: AddonModLessonLessonRecord): Promise<void> {
        const { id } = record;
        const options = this.readOptions;
        const accessInfo = await this.lessons.getAccessInformation(id, options);
        const first = this.lessons.getPreventAccessReason(accessInfo);
        const isProtected = first?.reason === 'passwordprotectedlesson';
        const isPasswordWanted = isProtected && !(await this.tryPasswords(id));
        const reason = isPasswordWanted ? first : this.lessons.getPreventAccessReason(accessInfo, this.password() !== undefined);
        if (!isProtected || isPasswordWanted) {
            this.lesson.set(record);
        }
        const retake = accessInfo.attemptscount;
        const [isFinished, lastPageId, finished] = await Promise.all([
            this.offline.hasFinishedRetake(id, this.siteId),
            this.engine.getLastPageSeen(record, retake, this.siteId),
            this.offlineWork.getRetakeFinishedInSync(id, this.siteId),
            this.keepRetake(record, retake),
        ]);
        const isLast = finished?.retake === retake - 1;
        if (finished && !isLast) {
            void this.offlineWork.deleteRetakeFinishedInSync(id, this.siteId);
        }

        this.accessInfo.set(accessInfo);
        this.isPasswordWanted.set(isPasswordWanted);
        this.preventMessage.set(reason?.message ?? '');
        this.isFinishedOffline.set(isFinished);
        this.reviewPageId.set(isLast ? finished.pageid : 0);
        const left = { retake, from: accessInfo.lastpageseen ?? 0 };
        const isAtEnd = this.offlineWork.isAtEnd(id, retake, this.siteId);
        const next = isAtEnd ? LessonJump.endOfLesson : this.offlineWork.findWay(id, left, this.siteId);
        // With a time limit, the site decides where the retake goes on, but not that it does after the last answer.
        const canGoOn = this.lessons.leftDuringTimed(accessInfo) && (isAtEnd || !this.lesson()?.timelimit);
        this.lastPageId.set(lastPageId ?? (canGoOn ? next : 0));
    }

    protected override getOpening(): number | undefined {
        const reason = this.accessInfo()?.preventaccessreasons.find(({ reason }) => reason === 'lessonopen');

        return Number(reason?.data) || undefined;
    }

    /** A locked lesson was not seen. */
    protected override async logActivityView(id: number, name: string): Promise<void> {
        if (!this.preventMessage()) {
            await this.lessons.logViewLesson(id, name, this.siteId);
        }
    }

    protected async submitPassword(password: string): Promise<void> {
        if (!password) {
            void this.domUtils.showErrorModal('addon.mod_lesson.emptypassword', true);

            return;
        }
        const { id, name } = this.activity()!;
        const loading = this.domUtils.showModalLoading();
        try {
            await this.validatePassword(id, password);
            await this.loadActivity(this.activity()!);
            void this.logView(() => this.logActivityView(id, name));
        } catch (error) {
            this.screen.showError(error, 'addon.mod_lesson.loginfail');
        } finally {
            loading.dismiss();
        }
    }

    protected async play(pageId = 0): Promise<void> {
        // Who goes on with a retake begins no other, should this one have been finished elsewhere.
        const goOn = pageId ? { pageId, retake: this.accessInfo()!.attemptscount } : {};
        const isOther = pageId !== this.lastPageId();
        if (!this.isDownloading() && (await this.makePlayableOffline()) && (await this.isStillHere())) {
            if (isOther) {
                this.offlineWork.forgetWay(this.activity()!.id, this.siteId);
            }
            await this.openPlayer(goOn);
        }
    }

    protected showResult(): Promise<void> {
        return this.openPlayer({ pageId: LessonJump.endOfLesson, review: true, retake: this.accessInfo()!.attemptscount });
    }

    protected reviewRetake(): Promise<void> {
        const retake = this.accessInfo()!.attemptscount - 1;

        return this.openPlayer({ pageId: this.reviewPageId(), review: true, retake });
    }

    protected showOwnAnswers(): void {
        const lesson = { lessonId: this.activity()!.id, courseId: this.courseId() };
        void this.navCtrl?.push('AddonModLessonUserRetakePage', lesson);
    }

    private async openPlayer(params: { pageId?: number; review?: boolean; retake?: number }): Promise<void> {
        const lesson = { lessonId: this.activity()!.id, courseId: this.courseId(), password: this.password() };
        // Noted once it has come: this page may still be coming in itself, back from the last time.
        this.hasPlayed = !!(await this.navCtrl?.push('AddonModLessonPlayerPage', { ...lesson, ...params }));
    }

    /** Whether the site, or what is stored of it, takes one of the passwords that the app knows. */
    private async tryPasswords(lessonId: number): Promise<boolean> {
        const stored = await this.lessons.getStoredPassword(lessonId, this.siteId).catch(() => undefined);
        for (const password of new Set([this.password(), this.userpassword(), stored])) {
            if (password && (await this.utils.promiseWorks(this.validatePassword(lessonId, password)))) {
                return true;
            }
        }
        // Not before: whoever starts while the site is asked again needs the one that it took.
        this.password.set(undefined);

        return false;
    }

    private async validatePassword(lessonId: number, password: string): Promise<void> {
        const options = { ...this.readOptions, password };
        this.lesson.set(await this.lessons.getLessonWithPassword(lessonId, options));
        this.password.set(password);
        await this.utils.ignoreErrors(this.lessons.storePassword(lessonId, password, this.siteId));
    }

    /** Has what was done of the retake at hand, should the connection go. */
    private async keepRetake(lesson: AddonModLessonLessonRecord, retake: number): Promise<void> {
        if (this.lessons.isLessonOffline(lesson)) {
            const options = this.readOptions;
            await Promise.all([
                this.utils.ignoreErrors(this.lessons.getContentPagesViewedOnline(lesson.id, retake, options)),
                this.utils.ignoreErrors(this.lessons.getQuestionsAttemptsOnline(lesson.id, retake, options)),
            ]);
        }
    }

    /** Downloads a lesson that can be taken offline, unless that was done. Gives whether it can be taken now. */
    private async makePlayableOffline(): Promise<boolean> {
        const module = this.module()!;
        const status = this.prefetchStatus() ?? (await this.prefetchDelegate.getModuleStatus(module, this.courseId()));
        if (!this.lessons.isLessonOffline(this.lesson()!) || status === CoreConstants.DOWNLOADED) {
            return true;
        }
        const hasCopy = status === CoreConstants.OUTDATED || this.hasOffline();
        this.isDownloading.set(true);
        try {
            const site = await this.sitesProvider.getSite(this.siteId);
            const downloading = this.prefetchDelegate.prefetchModule(module, this.courseId(), true, this.siteId);
            // An older copy is as good on the train.
            if (!hasCopy || !(await site.outlasts(downloading))) {
                await downloading;
            }

            return true;
        } catch (error) {
            // With a connection, answers go straight to the site.
            if ((hasCopy || this.isOnline()) && !this.domUtils.isCanceledError(error)) {
                return true;
            }
            this.screen.showError(error, 'core.errordownloading');

            return false;
        } finally {
            this.isDownloading.set(false);
        }
    }
}
