import { ChangeDetectionStrategy, Component, computed, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonNote } from '@ionic/angular/ion-note';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreProgressBarComponent } from '@components/progress-bar/progress-bar';
import { CoreCourseModuleMainActivityComponent } from '@core/activity/classes/module-main-activity-component';
import { CoreCourseActivityComponent } from '@core/activity/components/activity/activity';
import { CoreNamePipe } from '@pipes/name';
import { roundToDecimals } from '@providers/utils/text-functions';
import { CoreConstants } from '@singletons/constants';

import {
    AddonModScormOrganization,
    AddonModScormTocEntry,
    getOrganizations,
    getScosWithData,
    toContents,
} from '../../classes/contents';
import {
    calculateScormGrade,
    countAttemptsLeft,
    determineAttemptAndMode,
    getAttemptGrade,
    getGradeMethodKey,
    hasReports,
} from '../../classes/grades';
import { GRADESCOES, MODEBROWSE, MODENORMAL, MODEREVIEW, SKIPVIEW_ALWAYS, SKIPVIEW_FIRST } from '../../constants';
import { AddonModScormHelperProvider } from '../../providers/scorm-helper';
import type {
    AddonModScormAccessInformation,
    AddonModScormAttempt,
    AddonModScormAttemptCountResult,
    AddonModScormAttemptData,
    AddonModScormRecord,
    AddonModScormScoRecord,
} from '../../providers/records';
import { AddonModScormProvider } from '../../providers/scorm';
import { AddonModScormPrefetchHandler } from '../../providers/scorm-download';
import { AddonModScormOfflineProvider } from '../../providers/scorm-offline';
import { AddonModScormSyncProvider } from '../../providers/scorm-sync';

import { AddonModScormContentsComponent } from '../contents/contents';

/** An attempt as the screen lists it. */
interface ShownAttempt extends AddonModScormAttempt {
    grade: string;
    /** Why the site takes nothing of it. */
    refusal?: string;
}

/** A package that keeps score: what the user has reached, and the way in. */
@Component({
    selector: 'addon-mod-scorm-index',
    templateUrl: './index.html',
    styleUrl: './index.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreNamePipe,
        AddonModScormContentsComponent,
        CoreCourseActivityComponent,
        CoreProgressBarComponent,
        IonButton,
        IonItem,
        IonLabel,
        IonList,
        IonNote,
        IonSelect,
        IonSelectOption,
        TranslatePipe,
    ],
})
export class AddonModScormIndexComponent extends CoreCourseModuleMainActivityComponent<AddonModScormRecord> {
    protected override fetchContentDefaultError = 'addon.mod_scorm.errorgetscorm';

    private readonly downloads = inject(AddonModScormPrefetchHandler);
    private readonly offline = inject(AddonModScormOfflineProvider);
    private readonly opener = inject(AddonModScormHelperProvider);
    private readonly scorms = inject(AddonModScormProvider);
    protected readonly records = this.scorms.records;
    protected readonly offlineWork = inject(AddonModScormSyncProvider);
    protected override readonly rulings = ['mod_scorm_get_scorms_by_courses', 'mod_scorm_get_scorm_attempt_count'];

    protected readonly access = signal<AddonModScormAccessInformation>({});
    protected readonly attempts = signal<ShownAttempt[]>([]);
    protected readonly grade = signal('');
    /** The attempt that goes on, or is shown. */
    protected readonly last = signal<AddonModScormAttempt & { isIncomplete: boolean }>({
        number: 0,
        offline: false,
        isIncomplete: false,
    });
    private readonly count = signal<AddonModScormAttemptCountResult | undefined>(undefined);
    private readonly scos = signal<AddonModScormScoRecord[]>([]);
    private readonly data = signal<AddonModScormAttemptData>({});
    protected readonly organizations = computed(() => getOrganizations(this.scos()));
    private readonly chosen = signal('');
    protected readonly organization = computed<AddonModScormOrganization | undefined>(
        () => this.organizations().find(({ identifier }) => identifier === this.chosen()) ?? this.organizations()[0],
    );
    protected readonly contents = computed(() => {
        const { identifier } = this.organization() ?? {};

        return toContents(getScosWithData(this.scos(), this.data(), identifier), identifier);
    });
    /** Also with a single part: many packages give no score, and only there does it say that one has passed. */
    protected readonly hasContents = computed(() => !!this.activity()?.displaycoursestructure && this.contents().length > 0);

    /** Why nobody can play it here. */
    protected readonly obstacle = computed(() => {
        const scorm = this.activity();

        return scorm && (scorm.warningMessage ?? this.scorms.isScormUnsupported(scorm));
    });
    protected readonly attemptsLeft = computed(() =>
        countAttemptsLeft(this.activity() ?? ({} as AddonModScormRecord), this.count()?.lastAttempt.number ?? 0),
    );
    protected readonly isLimited = computed(() => Number.isFinite(this.attemptsLeft()));
    protected readonly gradeMethod = computed(() => getGradeMethodKey(this.activity()!));
    /** What the button does: begin, go on, or look back. */
    private readonly play = computed(() => this.decide(false));
    protected readonly buttonText = computed(() => {
        const { mode, attempt } = this.play();
        const { number } = this.last();
        const name = mode === MODEREVIEW ? 'lookback' : attempt <= number ? 'continue' : number ? 'startnewattempt' : 'start';

        return `addon.mod_scorm.${name}`;
    });
    protected readonly canStartAnew = computed(() => this.play().mode === MODEREVIEW && this.decide(true).mode === MODENORMAL);
    protected readonly isLocked = computed(
        () => !!Number(this.activity()?.lastattemptlock) && this.play().mode === MODEREVIEW && this.attemptsLeft() <= 0,
    );

    private readonly isGettingReady = signal(false);
    /** How many bytes of the package have come, also if its download was begun elsewhere. */
    private readonly arrived = computed(() => this.downloads.progress().get(`${this.siteId}/${this.module()?.id}`));
    protected readonly isDownloading = computed(() => this.isGettingReady() || this.arrived() !== undefined);
    private readonly isPackageNeeded = signal(false);
    /** What people should know before the network goes; empty if the package is here. */
    protected readonly downloadNotice = computed(() => {
        const status = this.prefetchStatus();
        if (status === CoreConstants.NOT_DOWNLOADED) {
            return 'addon.mod_scorm.scormstatusnotdownloaded';
        }

        return status === CoreConstants.OUTDATED && this.isPackageNeeded() ? 'addon.mod_scorm.scormstatusoutdated' : '';
    });
    /** Between 0 and 100, or nothing as long as it cannot be told. */
    protected readonly percentage = computed(() => {
        const loaded = this.arrived();
        const size = this.activity()?.packagesize;

        return loaded && size ? Math.min(100, Math.round((loaded / size) * 100)) : undefined;
    });

    private hasPlayed = false;
    private isFirstLoad = true;

    override ionViewDidEnter(): void {
        super.ionViewDidEnter();
        if (this.hasPlayed) {
            this.hasPlayed = false;
            void this.refreshAfterPlay();
        }
    }

    protected override async loadActivity(scorm: AddonModScormRecord): Promise<void> {
        const options = this.readOptions;
        const stored = await this.offline.getAttempts(scorm.id, this.siteId);
        if (scorm.warningMessage) {
            // The site says no more, but what it did not take is still here.
            this.attempts.set(stored.map(({ attempt: number, refusal }) => ({ number, offline: true, grade: '', refusal })));

            return;
        }
        const [access, attempts, scos] = await Promise.all([
            this.scorms.getAccessInformation(scorm.id, options),
            this.scorms.getAttemptCount(scorm.id, options),
            this.scorms.getScos(scorm.id, options),
        ]);
        const last = await this.opener.determineAttemptToContinue(scorm, attempts, this.siteId);
        const numbers = [...new Set([...attempts.online, ...attempts.offline])].sort((one, other) => one - other);
        const [data, ...known] = await Promise.all([
            this.scorms.getScormUserData(scorm.id, last.number, options),
            // Without a connection older ones may be unknown.
            ...numbers.map((number) => this.scorms.getScormUserData(scorm.id, number, options).catch(() => undefined)),
        ]);
        const listed = numbers
            .map((number, index) => ({ number, offline: attempts.offline.includes(number), data: known[index] }))
            // Sites go on counting those that the teacher has deleted, if there are later ones.
            .filter(({ offline, data: own }) => offline || !own || hasReports(own))
            .map(({ data: own, ...attempt }) => ({ ...attempt, grade: own && getAttemptGrade(scorm, own) }));
        const online = listed.flatMap(({ grade, number, offline }) =>
            grade === undefined || offline ? [] : [[number, grade] as const],
        );

        this.isPackageNeeded.set(await this.downloads.isPackageNeeded(scorm, this.module()!, this.siteId));
        this.access.set(access);
        this.count.set(attempts);
        this.scos.set(scos);
        this.last.set(last);
        this.data.set(data);
        this.grade.set(this.formatGrade(scorm, calculateScormGrade(scorm, new Map(online))));
        this.attempts.set(
            listed.map(({ grade, ...attempt }) => ({
                ...attempt,
                grade: this.formatGrade(scorm, grade),
                refusal: stored.find(({ attempt: number }) => number === attempt.number)?.refusal,
            })),
        );
        if (this.isFirstLoad) {
            this.isFirstLoad = false;
            this.openAtOnce(scorm);
        }
    }

    protected chooseOrganization(identifier: string): void {
        this.chosen.set(identifier);
    }

    /** @param sco The object to begin with. */
    protected async open({ newAttempt = false, preview = false, sco }: OpenOptions = {}): Promise<void> {
        if (this.isDownloading() || !(await this.makePlayable()) || !(await this.isStillHere())) {
            return;
        }
        const params = {
            moduleId: this.module()!.id,
            courseId: this.courseId(),
            moduleUrl: this.module()!.url ?? '',
            mode: preview ? MODEBROWSE : MODENORMAL,
            newAttempt,
            organizationId: this.organization()?.identifier ?? '',
            scoId: sco?.id,
        } as const;
        // Noted once it has come: this page may still be coming in itself, back from the last time.
        this.hasPlayed = !!(await this.navCtrl?.push('AddonModScormPlayerPage', params));
    }

    protected openInBrowser(): void {
        void this.sitesProvider.getCurrentSite()?.openInBrowserWithAutoLogin(this.externalUrl());
    }

    protected async tryAgain(): Promise<void> {
        await this.showLoadingAndRefresh(true, true);
    }

    /** Gives up an attempt that the site does not take. */
    protected async deleteAttempt({ number }: AddonModScormAttempt): Promise<void> {
        try {
            const question = this.translate.instant('addon.mod_scorm.confirmdeleteattempt', { $a: number });
            await this.domUtils.showDeleteConfirm(question, undefined, undefined);
            await this.offlineWork.giveUp(this.activity()!.id, number, this.siteId);
            await this.refreshContent();
        } catch (error) {
            this.screen.showError(error, 'core.error');
        }
    }

    private decide(wantsNew: boolean) {
        const { number, isIncomplete } = this.last();

        return determineAttemptAndMode(
            this.activity() ?? ({} as AddonModScormRecord),
            MODENORMAL,
            number,
            wantsNew,
            isIncomplete,
        );
    }

    private formatGrade({ grademethod, maxgrade }: AddonModScormRecord, grade = -1): string {
        if (grade < 0) {
            return '';
        }
        if (Number(grademethod) !== GRADESCOES && Number(maxgrade) > 0) {
            return this.utils.formatPercentage((grade / Number(maxgrade)) * 100);
        }

        return this.utils.formatFloat(roundToDecimals(grade, 2));
    }

    /** Some packages are to open without a look at this screen. */
    private openAtOnce(scorm: AddonModScormRecord): void {
        const skip = Number(scorm.skipview);
        const { canskipview: canSkip, canviewreport: canViewReport } = this.access();
        const isWanted = skip >= SKIPVIEW_ALWAYS || (skip >= SKIPVIEW_FIRST && !this.last().number);
        const isPossible = !this.scorms.isScormUnsupported(scorm) && !this.count()!.offline.length;
        const isLocked = Number(scorm.lastattemptlock) && countAttemptsLeft(scorm, this.count()!.lastAttempt.number) <= 0;
        if (isWanted && isPossible && !isLocked && canSkip && !canViewReport) {
            // The record is on screen by then.
            setTimeout(() => !this.isDestroyed && void this.open());
        }
    }

    /** Sees to it that the package is on the device. Gives whether it is. */
    private async makePlayable(): Promise<boolean> {
        const module = this.module()!;
        const scorm = this.activity()!;
        const path = await this.scorms.getPackagePath(module.url ?? '', this.siteId);
        const isThere = await this.downloads.isStored(path);
        if (isThere && (!this.isOnline() || !(await this.downloads.isPackageNeeded(scorm, module, this.siteId)))) {
            if (this.prefetchStatus() === CoreConstants.OUTDATED && this.isOnline()) {
                // Only what the site says of it is old, which nobody has to wait for.
                void this.prefetchDelegate.downloadModule(module, this.courseId(), undefined, this.siteId).catch(() => undefined);
            }

            return true;
        }
        this.isGettingReady.set(true);
        try {
            await this.domUtils.confirmDownloadSize({ size: scorm.packagesize || -1, total: !!scorm.packagesize });
            await this.domUtils.explainSilence(this.prefetchDelegate.prefetchModule(module, this.courseId(), true, this.siteId));

            return true;
        } catch (error) {
            if (isThere && !this.utils.isWebServiceError(error) && !this.domUtils.isCanceledError(error)) {
                // An older copy is as good on the train.
                return true;
            }
            this.screen.showError(error, this.translate.instant('addon.mod_scorm.errordownloadscorm', { name: scorm.name }));

            return false;
        } finally {
            this.isGettingReady.set(false);
        }
    }

    private async refreshAfterPlay(): Promise<void> {
        // Quietly: all but the grade is as it was.
        await this.refreshContent(true);
        const module = this.module();
        if (module) {
            this.courseProvider.checkModuleCompletion(this.courseId(), module.completiondata, this.siteId);
        }
    }
}

interface OpenOptions {
    newAttempt?: boolean;
    preview?: boolean;
    sco?: AddonModScormTocEntry;
}
