import { ChangeDetectionStrategy, Component, computed, DestroyRef, inject, input, OnInit, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFab } from '@ionic/angular/ion-fab';
import { IonFabButton } from '@ionic/angular/ion-fab-button';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreHeaderComponent } from '@components/header/header';
import { CoreRefresherComponent } from '@components/refresher/refresher';
import { NavController } from '@navigation/nav-controller';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreFileComponent } from '@components/file/file';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreLongListComponent } from '@components/long-list/long-list';
import { CoreFabDirective } from '@directives/fab';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreAppProvider } from '@providers/app';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreTextUtilsProvider } from '@providers/utils/text';

import {
    AddonFilesFile,
    AddonFilesFolder,
    AddonFilesPrivateFilesInfo,
    AddonFilesProvider,
    AddonFilesRoot,
} from '../../providers/files';
import { AddonFilesHelperProvider } from '../../providers/files-helper';

/** One folder of the user's own files, or of those that the site has for everybody. */
@Component({
    selector: 'page-addon-files-list',
    templateUrl: './list.html',
    styleUrl: './list.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreEmptyBoxComponent,
        CoreFabDirective,
        CoreFileComponent,
        CoreHeaderComponent,
        CoreIconComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreLongListComponent,
        CoreRefresherComponent,
        IonContent,
        IonFab,
        IonFabButton,
        IonItem,
        IonLabel,
        IonSelect,
        IonSelectOption,
        TranslatePipe,
    ],
})
export class AddonFilesListPage implements OnInit {
    readonly title = input<string>();
    readonly root = input<AddonFilesRoot>();
    /** The folder to show; the root itself without it. */
    readonly path = input<AddonFilesFolder>();

    private readonly app = inject(CoreAppProvider);
    private readonly dom = inject(CoreDomUtilsProvider);
    protected readonly screen = new CoreContentScreen(() => this.fetchFiles());
    private readonly text = inject(CoreTextUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly nav = inject(NavController);
    private readonly filesProvider = inject(AddonFilesProvider);
    private readonly filesHelper = inject(AddonFilesHelperProvider);
    private readonly site = inject(CoreSitesProvider).getCurrentSite();
    private readonly siteId = this.site?.getId();

    protected readonly showPrivateFiles = signal(false);
    protected readonly showSiteFiles = signal(false);
    protected readonly showUpload = signal(false);
    protected readonly canView = computed(() => this.showPrivateFiles() || this.showSiteFiles());
    protected readonly shownRoot = signal<AddonFilesRoot | undefined>(undefined);
    protected readonly shownTitle = computed(() => {
        const title = this.path() && this.title();

        return title || this.translate.instant(this.shownRoot() === 'site' ? 'addon.files.sitefiles' : 'addon.files.files');
    });
    protected readonly component = computed(() =>
        this.shownRoot() === 'site' ? AddonFilesProvider.SITE_FILES_COMPONENT : AddonFilesProvider.PRIVATE_FILES_COMPONENT,
    );
    protected readonly files = signal<AddonFilesFile[]>([]);
    protected readonly getKey = ({ contextid, filearea, itemid, filepath, filename }: AddonFilesFile): string =>
        [contextid, filearea, itemid, filepath, filename].join('/');
    protected readonly filesLoaded = signal(false);
    private readonly filesInfo = signal<AddonFilesPrivateFilesInfo | undefined>(undefined);
    protected readonly quotaUsage = computed(() => {
        const info = this.filesInfo();
        const used = info?.filesizewithoutreferences ?? 0;

        return info?.filecount && this.shownRoot() === 'my'
            ? { used: this.text.bytesToSize(used, 1), total: this.text.bytesToSize(this.userQuota, 1) }
            : undefined;
    });

    private readonly userQuota = this.site?.getInfo()?.userquota ?? 0;
    private lastFetch = 0;

    constructor() {
        this.setVisibility();
        const observer = inject(CoreEventsProvider).on(CoreEventsProvider.SITE_UPDATED, () => this.setVisibility(), this.siteId);
        inject(DestroyRef).onDestroy(() => observer.off());
    }

    async ngOnInit(): Promise<void> {
        const root = this.root() ?? (this.showPrivateFiles() ? 'my' : this.showSiteFiles() ? 'site' : undefined);
        if (root) {
            await this.changeRoot(root);
        } else {
            this.filesLoaded.set(true);
        }
    }

    protected async changeRoot(root: AddonFilesRoot): Promise<void> {
        if (root === this.shownRoot()) {
            return;
        }
        this.shownRoot.set(root);
        this.files.set([]);
        this.filesLoaded.set(false);
        await this.fetchFiles();
    }

    protected openFolder(path: AddonFilesFolder, title?: string): void {
        void this.nav.push('AddonFilesListPage', { path, title, root: this.shownRoot() });
    }

    protected async uploadFile(): Promise<void> {
        if (!(await this.filesProvider.versionCanUploadFiles(this.siteId).catch(() => undefined))) {
            await this.dom.showAlertTranslated('core.notice', 'addon.files.erroruploadnotworking');

            return;
        }
        if (!this.app.isOnline()) {
            await this.dom.showErrorModal('core.fileuploader.errormustbeonlinetoupload', true);

            return;
        }

        try {
            await this.filesHelper.uploadPrivateFile(this.filesInfo());
        } catch {
            // The user knows.
            return;
        }
        this.filesLoaded.set(false);
        await this.refreshFiles();
    }

    private setVisibility(): void {
        this.showPrivateFiles.set(this.filesProvider.canViewPrivateFiles());
        this.showSiteFiles.set(this.filesProvider.canViewSiteFiles());
        this.showUpload.set(this.filesProvider.canUploadFiles());
    }

    protected async refreshFiles(): Promise<void> {
        await Promise.allSettled([
            this.filesProvider.invalidateDirectory(this.shownRoot(), this.path(), this.siteId),
            this.filesProvider.invalidatePrivateFilesInfoForUser(undefined, this.siteId),
        ]);
        await this.fetchFiles();
    }

    @CoreReads()
    private async fetchFiles(): Promise<void> {
        const fetch = ++this.lastFetch;
        try {
            const [files, info] = await Promise.all([this.readFolder(), this.readInfo()]);
            // The user may have gone on to the other root, or added a file.
            if (fetch !== this.lastFetch) {
                return;
            }
            this.files.set(files);
            this.screen.loadError.set('');
            this.filesInfo.update((before) => info ?? before);
        } catch (error) {
            if (fetch !== this.lastFetch) {
                return;
            }
            this.screen.showLoadError(error, 'addon.files.couldnotloadfiles', this.files().length > 0);
        }
        this.filesLoaded.set(true);
    }

    private readFolder(): Promise<AddonFilesFile[]> {
        const path = this.path();
        if (path) {
            return this.filesProvider.getFiles(path, this.siteId);
        }

        return this.shownRoot() === 'site'
            ? this.filesProvider.getSiteFiles(this.siteId)
            : this.filesProvider.getPrivateFiles(this.siteId);
    }

    private async readInfo(): Promise<AddonFilesPrivateFilesInfo | undefined> {
        const isNeeded =
            !this.path() &&
            this.shownRoot() === 'my' &&
            this.showUpload() &&
            this.userQuota > 0 &&
            this.filesProvider.canGetPrivateFilesInfo();

        return isNeeded ? this.filesProvider.getPrivateFilesInfo(undefined, this.siteId) : undefined;
    }
}
