import { ChangeDetectionStrategy, Component, computed, inject, input, OnDestroy, OnInit, signal, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreIframeComponent } from '@components/iframe/iframe';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreNavigationBarComponent } from '@components/navigation-bar/navigation-bar';
import { CoreCourseOpenerComponent } from '@core/activity/components/opener/opener';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreModals } from '@navigation/modals';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CorePackageInterface } from '@providers/package-player/package-player';
import { CoreSitesProvider } from '@providers/sites';
import type { CoreSyncEditing } from '@providers/sync/base-sync';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreTimeUtilsProvider } from '@providers/utils/time';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWindow } from '@providers/window';

import {
    AddonModScormTocEntry,
    getFirstSco,
    getScoAround,
    getScosWithData,
    isPlayable,
    toContents,
} from '../../classes/contents';
import { AddonModScormEnd, makePlayData } from '../../classes/play-data';
import { AddonModScormMode, MODEBROWSE, MODENORMAL, MODEREVIEW } from '../../constants';
import { AddonModScormHelperProvider, AddonModScormOpenAttempt } from '../../providers/scorm-helper';
import type { AddonModScormAccessInformation, AddonModScormRecord } from '../../providers/records';
import { AddonModScormProvider } from '../../providers/scorm';
import { AddonModScormSyncProvider } from '../../providers/scorm-sync';
import { AddonModScormPlayKeeper } from './play-keeper';

/** An object that plays. Each time is another one, also of the same object. */
interface PlayedSco {
    sco: AddonModScormTocEntry;
    src: string;
    packageInterface: CorePackageInterface;
    /** Whether it opens elsewhere. */
    isDocument: boolean;
    /** Milliseconds. */
    since: number;
}

/** Plays a package, one of its objects at a time. */
@Component({
    selector: 'page-addon-mod-scorm-player',
    templateUrl: './player.html',
    styleUrl: './player.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    host: { '[class.core-hides-tabs]': 'hasOwnWindow()' },
    imports: [
        CoreBackButtonComponent,
        CoreCourseOpenerComponent,
        CoreFormatTextDirective,
        CoreIconComponent,
        CoreIframeComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreNavigationBarComponent,
        IonButton,
        IonButtons,
        IonContent,
        IonHeader,
        IonTitle,
        IonToolbar,
        TranslatePipe,
    ],
})
export class AddonModScormPlayerPage implements OnInit, OnDestroy {
    readonly moduleId = input.required({ transform: Number });
    readonly courseId = input.required({ transform: Number });
    /** Address of the activity's page, by which its package is found on the device. */
    readonly moduleUrl = input('');
    readonly mode = input<AddonModScormMode>(MODENORMAL);
    readonly newAttempt = input(false);
    readonly organizationId = input('');
    /** The object to begin with. */
    readonly scoId = input<number>();

    protected readonly STEPS = { back: -1, on: 1 } as const;

    protected readonly scorm = signal<AddonModScormRecord | undefined>(undefined);
    protected readonly play = signal<AddonModScormOpenAttempt | undefined>(undefined);
    protected readonly contents = signal<AddonModScormTocEntry[]>([]);
    /** A list, so that the frame is made anew for each. */
    protected readonly played = signal<PlayedSco[]>([]);
    protected readonly loaded = signal(false);
    protected readonly screen = new CoreContentScreen(
        (tellAge) => tellAge(),
        ({ component }) => component === AddonModScormProvider.COMPONENT,
    );

    protected readonly current = computed(() => this.played()[0]?.sco);
    protected readonly canGoBack = computed(() => !!getScoAround(this.contents(), this.current()?.id, -1));
    /** What comes next may open only when the object that plays comes to its end. */
    protected readonly canGoOn = computed(() => {
        const contents = this.contents().filter(({ isvisible, launch }) => isvisible && launch);

        return contents.findIndex(({ id }) => id === this.current()?.id) < contents.length - 1;
    });
    protected readonly hasContents = computed(() => Number(this.scorm()?.hidetoc) !== 3 && this.contents().length > 1);
    /** Says that what is done now does not count; empty if it does. */
    protected readonly notice = computed(() => {
        const mode = this.play()?.mode;

        return mode === MODEBROWSE || mode === MODEREVIEW ? `addon.mod_scorm.${mode}mode` : '';
    });
    /** Whether it has a window of its own on the site. */
    protected readonly hasOwnWindow = computed(() => !!Number(this.scorm()?.popup));
    /** Fixed sizes in pixels are above 100; others are parts of the screen, which packages get whole. */
    protected readonly size = computed(() => {
        const { popup, width, height } = this.scorm() ?? {};
        const fixed = (value?: number) => (popup && Number(value) > 100 ? Number(value) : undefined);

        return { width: fixed(width), height: fixed(width) && fixed(height) };
    });

    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly frame = viewChild(CoreIframeComponent);
    private readonly modals = inject(CoreModals);
    private readonly opener = inject(AddonModScormHelperProvider);
    private readonly scorms = inject(AddonModScormProvider);
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly sync = inject(AddonModScormSyncProvider);
    private readonly time = inject(CoreTimeUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);
    protected readonly keeper = new AddonModScormPlayKeeper(this.siteId, (ends) => void this.follow(ends));

    private access: AddonModScormAccessInformation = {};
    private editing?: CoreSyncEditing;
    private isChanging = false;
    /** The object that ended when another page covered this one. */
    private ended?: AddonModScormTocEntry;

    ngOnInit(): void {
        document.body.classList.add('core-tabs-may-hide');
        void this.start();
    }

    ngOnDestroy(): void {
        void this.keeper.leave().finally(() => this.editing?.end());
    }

    /** The package has come to its end when the page was left, and begins anew where it was. */
    ionViewWillEnter(): void {
        if (this.ended) {
            this.isChanging = false;
            this.played.set([]);
            void this.start();
        }
    }

    /** The package has its last words before the page goes. */
    async ionViewCanLeave(): Promise<boolean> {
        this.isChanging = true;
        await this.frame()?.close();
        await this.keeper.end();
        // The activity below shows what came of it, and sends the rest.
        this.editing?.end();
        this.editing = undefined;
        this.ended = this.current();

        return true;
    }

    @CoreReads()
    protected async start(): Promise<void> {
        this.loaded.set(false);
        this.screen.loadError.set('');
        try {
            const options = { cmId: this.moduleId(), siteId: this.siteId };
            const scorm = await this.scorms.records.get(this.courseId(), this.moduleId(), options);
            if (!this.editing) {
                // What still waits goes first, so that the attempt can go on with the site.
                await this.utils.ignoreErrors(this.sync.syncActivity(scorm.id, this.siteId));
                this.editing = this.sync.startEditing(scorm.id, this.siteId);
            }
            await this.editing.ready;
            const [play, access] = await Promise.all([
                this.opener.open(scorm, this.mode(), this.newAttempt() && !this.ended, this.siteId),
                this.scorms.getAccessInformation(scorm.id, options).catch(() => ({})),
            ]);
            this.scorm.set(scorm);
            this.access = access;
            this.play.set(play);
            this.keeper.begin(scorm, play);
            await this.loadContents();
            const first = this.findFirst(scorm, play);
            if (!first) {
                this.screen.showLoadError(undefined, 'addon.mod_scorm.errornovalidsco');

                return;
            }
            if (play.isNew) {
                // By this the site learns of a new attempt.
                await this.keeper.keep([{ scoid: first.id, element: 'x.start.time', value: String(this.time.timestamp()) }]);
            }
            await this.loadSco(first);
            this.ended = undefined;
        } catch (error) {
            this.screen.showLoadError(error, 'addon.mod_scorm.errorgetscorm');
        } finally {
            this.loaded.set(true);
        }
    }

    protected async openToc(): Promise<void> {
        const { attempt, lastAttempt } = this.play()!;
        const sco = await this.modals.open(
            'AddonModScormTocPage',
            {
                contents: this.contents,
                selected: this.current()?.id,
                olderAttempt: attempt < lastAttempt ? attempt : undefined,
                notice: this.notice(),
                moduleId: this.moduleId(),
                courseId: this.courseId(),
                canViewScores: !!this.access.canviewscores,
            },
            { lateral: true },
        );
        if (sco) {
            await this.change(() => this.contents().find(({ id }) => id === sco.id));
        }
    }

    protected go(step: 1 | -1): Promise<void> {
        const from = this.current()?.id;

        return this.change(() => getScoAround(this.contents(), from, step));
    }

    /**
     * Lets the object that plays come to its end, which may open others, before the next one begins.
     *
     * @param find Finds that one in what can be opened then.
     */
    @CoreReads()
    private async change(find: () => AddonModScormTocEntry | undefined): Promise<void> {
        if (this.isChanging) {
            return;
        }
        const last = this.current()!;
        this.isChanging = true;
        try {
            await this.frame()?.close();
            this.played.set([]);
            await this.loadContents();
            const next = find();
            if (!next) {
                this.dom.showToast('addon.mod_scorm.locked', true);
            }
            await this.loadSco(next ?? last);
        } catch (error) {
            this.screen.showError(error, 'addon.mod_scorm.errorgetscorm');
        } finally {
            this.isChanging = false;
        }
    }

    protected async openDocument(sco: AddonModScormTocEntry): Promise<void> {
        try {
            await CoreWindow.open(await this.scorms.unpackDocument(sco, this.moduleUrl(), this.siteId));
        } catch (error) {
            this.screen.showError(error, 'core.errorloadingcontent');
        }
    }

    private findFirst(scorm: AddonModScormRecord, { isNew, mode }: AddonModScormOpenAttempt): AddonModScormTocEntry | undefined {
        const contents = this.contents();
        const wanted = this.ended?.id || this.scoId() || (isNew ? Number(scorm.launch) : 0);

        return contents.find((sco) => sco.id === wanted && isPlayable(sco)) ?? getFirstSco(contents, mode);
    }

    private async loadContents(): Promise<void> {
        const scorm = this.scorm()!;
        const options = { cmId: scorm.coursemodule, siteId: this.siteId };
        const [scos, data] = await Promise.all([
            this.scorms.getScos(scorm.id, options),
            this.scorms.getScormUserData(scorm.id, this.play()!.attempt, options),
        ]);
        this.contents.set(
            toContents(getScosWithData(scos, this.keeper.enter(data), this.organizationId()), this.organizationId()),
        );
    }

    private async loadSco(sco: AddonModScormTocEntry): Promise<void> {
        const scorm = this.scorm()!;
        const { attempt, mode } = this.play()!;
        const options = { cmId: scorm.coursemodule, siteId: this.siteId };
        const [src, data] = await Promise.all([
            this.scorms.getScoSrc(sco, this.moduleUrl(), this.siteId),
            this.scorms.getScormUserData(scorm.id, attempt, options),
        ]);
        await this.keeper.notePlayed(src);
        const known = this.keeper.enter(data)[sco.id] ?? { scoid: sco.id, userdata: {}, defaultdata: {} };
        const packageInterface = {
            name: 'scorm12',
            data: makePlayData(attempt, known, mode, this.keeper.changed),
            hasAll: !this.keeper.hasLastWords,
            store: (changes: Record<string, string>) => this.keeper.store(changes),
        };
        this.played.set([{ sco, src, packageInterface, isDocument: this.scorms.isDocument(sco), since: Date.now() }]);
        if (sco.scormtype === 'asset') {
            await this.completeAsset(sco, mode);
        }
        void this.utils.ignoreErrors(this.scorms.logLaunchSco(scorm.id, sco.id, scorm.name, this.siteId));
    }

    /** What reports nothing is done once it was seen. */
    private async completeAsset({ id, status }: AddonModScormTocEntry, mode: AddonModScormMode): Promise<void> {
        if (mode === MODENORMAL && status !== 'completed') {
            await this.keeper.keep([{ scoid: id, element: 'cmi.core.lesson_status', value: 'completed' }]);
            await this.loadContents();
        }
    }

    /** Goes where an object leads when it ends. */
    private async follow(ends: readonly AddonModScormEnd[]): Promise<void> {
        const [played] = this.played();
        if (!played || this.isChanging || this.screen.isGone) {
            return;
        }
        await this.utils.ignoreErrors(this.loadContents());
        // Those of windows that were closed come later, and are over.
        const end = ends.find(({ scoid, time }) => scoid === played.sco.id && time >= played.since);
        const isOnward = end?.event === 'continue' || (!!end && !end.event && !!Number(this.scorm()!.auto));
        const step = isOnward ? 1 : end?.event ? -1 : 0;
        if (step && getScoAround(this.contents(), played.sco.id, step) && this.played()[0] === played) {
            await this.go(step);
        }
    }
}
