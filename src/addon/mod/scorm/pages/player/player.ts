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
import { CoreEventsProvider } from '@providers/events';
import { CorePackageInterface, CorePackageStart } from '@providers/package-player/package-player';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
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
    /** Whether it has been seen. */
    isSeen?: boolean;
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
    private readonly events = inject(CoreEventsProvider);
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
    private isCounted = false;
    private editing?: CoreSyncEditing;
    private isChanging = false;
    /** Finds the object that people want to see now. They may want another one while it is still coming. */
    private wish: () => AddonModScormTocEntry | undefined = () => undefined;
    private isCovered = false;

    ngOnInit(): void {
        document.body.classList.add('core-tabs-may-hide');
        void this.start();
    }

    ngOnDestroy(): void {
        void this.keeper.leave();
    }

    /** What ended as another page covered this one goes on in the same attempt, whatever came of it. */
    ionViewWillEnter(): void {
        if (this.isCovered) {
            this.isCovered = false;
            this.isChanging = false;
            this.played.update((played) => played.map((sco) => ({ ...sco, since: Date.now() })));
            void this.utils.ignoreErrors(this.scorm() ? this.loadContents() : Promise.resolve());
        }
    }

    /** The package has its last words before the page goes, or may go together with those above it. */
    async ionViewCanLeave(isCovered: boolean): Promise<boolean> {
        this.isChanging = true;
        this.isCovered = isCovered;
        await this.frame()?.close();
        if (!isCovered) {
            await this.keeper.end();
            // The activity below shows what came of it, and sends the rest.
            this.editing?.end();
            this.editing = undefined;
        }

        return true;
    }

    @CoreReads()
    protected async start(): Promise<void> {
        this.loaded.set(false);
        this.screen.loadError.set('');
        const { screen, siteId } = this;
        const options = { cmId: this.moduleId(), siteId };
        try {
            const scorm = await screen.ask(() => this.scorms.records.get(this.courseId(), this.moduleId(), options));
            if (!this.editing) {
                // What still waits goes first, so that the attempt can go on with the site.
                await screen.ask(() => this.utils.ignoreErrors(this.sync.syncActivity(scorm.id, siteId)));
                this.editing = screen.hold(() => this.sync.startEditing(scorm.id, siteId));
            }
            const { ready } = this.editing;
            await screen.ask(() => ready);
            const [chosen, access] = await screen.ask(() =>
                Promise.all([
                    this.opener.choose(scorm, this.mode(), this.newAttempt(), siteId),
                    this.scorms.getAccessInformation(scorm.id, options).catch(() => ({})),
                ]),
            );
            const play = chosen.isNew ? chosen : await this.opener.begin(scorm, chosen, siteId);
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
            await this.loadSco(first);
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

    protected async go(step: 1 | -1): Promise<void> {
        const from = this.current()?.id;
        // Between two objects, the one that comes is what was wanted.
        if (from) {
            await this.change(() => getScoAround(this.contents(), from, step));
        }
    }

    /**
     * Lets the object that plays come to its end, which may open others, before the next one begins.
     *
     * @param find Finds that one in what can be opened then.
     */
    @CoreReads()
    private async change(find: () => AddonModScormTocEntry | undefined): Promise<void> {
        this.wish = find;
        if (this.isChanging) {
            return;
        }
        const last = this.current()!;
        let wish = find;
        this.isChanging = true;
        try {
            await this.frame()?.close();
            this.played.set([]);
            await this.loadContents();
            ({ wish } = this);
            const next = wish();
            if (!next) {
                this.dom.showToast('addon.mod_scorm.locked', true);
            }
            await this.loadSco(next ?? last);
        } catch (error) {
            this.screen.showError(error, 'addon.mod_scorm.errorgetscorm');
        } finally {
            this.isChanging = false;
        }
        if (this.wish !== wish) {
            await this.change(this.wish);
        }
    }

    protected async openDocument(played: PlayedSco): Promise<void> {
        try {
            await CoreWindow.open(await this.scorms.unpackDocument(played.sco, this.moduleUrl(), this.siteId));
            await this.noteSeen(played);
        } catch (error) {
            this.screen.showError(error, 'core.errorloadingcontent');
        }
    }

    private findFirst(scorm: AddonModScormRecord, { isNew, mode }: AddonModScormOpenAttempt): AddonModScormTocEntry | undefined {
        const contents = this.contents();
        const wanted = this.scoId() || (isNew ? Number(scorm.launch) : 0);

        return contents.find((sco) => sco.id === wanted && isPlayable(sco)) ?? getFirstSco(contents, mode);
    }

    private async loadContents(): Promise<void> {
        const scorm = this.scorm()!;
        const { attempt, isNew } = this.play()!;
        const options = { cmId: scorm.coursemodule, siteId: this.siteId };
        const [scos, data] = await Promise.all([
            this.scorms.getScos(scorm.id, options),
            this.scorms.getScormUserData(scorm.id, attempt, { ...options, offline: isNew }),
        ]);
        this.keeper.scos = scos;
        this.contents.set(
            toContents(getScosWithData(scos, this.keeper.enter(data), this.organizationId()), this.organizationId()),
        );
    }

    private async loadSco(sco: AddonModScormTocEntry): Promise<void> {
        const src = await this.scorms.getScoSrc(sco, this.moduleUrl(), this.siteId);
        const packageInterface = {
            name: 'scorm12',
            isAlone: true,
            begin: () => this.begin(sco.id, src),
            store: (changes: Record<string, string>) => this.keeper.store(changes),
        };
        this.played.set([{ sco, src, packageInterface, isDocument: this.scorms.isDocument(sco), since: Date.now() }]);
    }

    /** What plays counts from now on. An attempt may be somebody's last, so none is used up by what could not be shown. */
    protected async noteSeen(played: PlayedSco): Promise<void> {
        if (played.isSeen) {
            return;
        }
        played.isSeen = true;
        const { sco } = played;
        const { id, name } = this.scorm()!;
        const { isNew, mode } = this.play()!;
        if (isNew && !this.isCounted) {
            this.isCounted = true;
            // By this the site learns of it.
            await this.keeper.keep([{ scoid: sco.id, element: 'x.start.time', value: String(this.time.timestamp()) }]);
        }
        void this.utils.ignoreErrors(this.scorms.logLaunchSco(id, sco.id, name, this.siteId));
        if (sco.scormtype === 'asset') {
            await this.utils.ignoreErrors(this.completeAsset(sco, mode));
        }
    }

    /** An object plays now, from what is known of it. */
    private async begin(scoid: number, address: string): Promise<CorePackageStart> {
        const { id, coursemodule: cmId } = this.scorm()!;
        const { attempt, isNew, mode } = this.play()!;
        // It was read a moment ago, and other packages wait while this one begins.
        const readingStrategy = CoreSitesReadingStrategy.PreferCache;
        const options = { cmId, siteId: this.siteId, readingStrategy, offline: isNew };
        const data = this.keeper.enter(await this.scorms.getScormUserData(id, attempt, options));
        const known = data[scoid] ?? { scoid, userdata: {}, defaultdata: {} };
        const hasAll = await this.keeper.notePlayed(address);

        return { hasAll, data: makePlayData(attempt, known, mode, this.keeper.changed) };
    }

    /** What reports nothing is done once it was seen. */
    private async completeAsset({ id, status }: AddonModScormTocEntry, mode: AddonModScormMode): Promise<void> {
        if (mode === MODEREVIEW || status === 'completed') {
            return;
        }
        const track = { scoid: id, element: 'cmi.core.lesson_status', value: 'completed' };
        if (mode === MODEBROWSE) {
            this.keeper.browsed.push(track);
        } else {
            await this.keeper.keep([track]);
        }
        await this.loadContents();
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
        if (step) {
            const { LAUNCH_NEXT_SCO_EVENT, LAUNCH_PREV_SCO_EVENT } = AddonModScormProvider;
            const name = step > 0 ? LAUNCH_NEXT_SCO_EVENT : LAUNCH_PREV_SCO_EVENT;
            this.events.trigger(name, { scormId: this.scorm()!.id }, this.siteId);
        }
        if (step && getScoAround(this.contents(), played.sco.id, step) && this.played()[0] === played) {
            await this.go(step);
        }
    }
}
