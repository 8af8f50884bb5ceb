import {
    ChangeDetectionStrategy,
    Component,
    computed,
    effect,
    ElementRef,
    inject,
    input,
    output,
    signal,
    untracked,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslateService } from '@ngx-translate/core';

import { CoreDownloadRefreshComponent } from '@components/download-refresh/download-refresh';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreConstants, CorePackageStatus } from '@singletons/constants';
import { isSecondClick } from '@singletons/second-click';
import { CoreAppProvider } from '@providers/app';
import { CoreEventObserver, CoreEventsProvider } from '@providers/events';
import { CoreFileHelperProvider } from '@providers/file-helper';
import { CoreFilepoolFiles } from '@providers/filepool/files';
import type { CoreFilepoolComponentId } from '@providers/filepool/records';
import { CorePluginFileDelegate } from '@providers/plugin-file-delegate';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreMimetypeUtilsProvider } from '@providers/utils/mimetype';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreTimeUtilsProvider } from '@providers/utils/time';
import { CoreUrlUtilsProvider } from '@providers/utils/url';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWSExternalFile } from '@providers/ws';

import { getShownName } from './file-name';

/** A file of the site in a list. It opens on a tap, and shows and changes whether a copy is stored on the device. */
@Component({
    selector: 'core-file',
    templateUrl: './file.html',
    styleUrl: './file-row.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreDownloadRefreshComponent, CoreIconComponent, IonButton],
})
export class CoreFileComponent {
    /** A file of the device will do too; that one only opens. */
    readonly file = input.required<CoreWSExternalFile & { name?: string; toURL?: () => string }>();
    readonly component = input<string>();
    readonly componentId = input<CoreFilepoolComponentId>();
    readonly canDelete = input<unknown>();
    /** Whether a new download is offered although the stored copy seems current, for files that do not tell when they change. */
    readonly alwaysDownload = input<unknown>();
    readonly canDownload = input<unknown>(true);
    readonly showSize = input<unknown>(true);
    readonly showTime = input<unknown>(true);
    /** What deleting means is up to the host. */
    // eslint-disable-next-line @angular-eslint/no-output-on-prefix -- templates of sites know it by this name
    readonly onDelete = output<void>();

    private readonly app = inject(CoreAppProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly filepool = inject(CoreFilepoolFiles);
    private readonly fileHelper = inject(CoreFileHelperProvider);
    private readonly pluginFiles = inject(CorePluginFileDelegate);
    private readonly sites = inject(CoreSitesProvider);
    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly urls = inject(CoreUrlUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly text = inject(CoreTextUtilsProvider);
    private readonly timeUtils = inject(CoreTimeUtilsProvider);
    private readonly mimetypes = inject(CoreMimetypeUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly siteId = this.sites.getCurrentSiteId();

    private readonly siteAllowsDownloads = signal(true);
    private lastLookup = 0;
    /** Whether a tap that opens the file is being dealt with. */
    private isOpening = false;

    protected readonly state = signal<CorePackageStatus | undefined>(undefined);
    protected readonly isDownloading = signal(false);
    protected readonly fileUrl = computed(() => this.fileHelper.getFileUrl(this.file()));
    protected readonly timemodified = computed(() => this.fileHelper.getFileTimemodified(this.file()));
    protected readonly fileName = computed(() => this.file().filename ?? this.file().name ?? '');
    protected readonly shownName = computed(() => getShownName(this.fileName()));
    protected readonly fileIcon = computed(() => this.mimetypes.getFileIcon(this.fileName()));
    protected readonly fileSizeReadable = computed(() => {
        const { filesize } = this.file();

        return filesize !== undefined && filesize >= 0 && this.utils.isTrueOrOne(this.showSize())
            ? this.text.bytesToSize(filesize, 2)
            : '';
    });
    protected readonly time = computed(() =>
        this.timemodified() > 0 && this.utils.isTrueOrOne(this.showTime())
            ? this.timeUtils.userDate(this.timemodified() * 1000, 'core.strftimedatetimeshort')
            : '',
    );
    protected readonly isDeletable = computed(() => this.utils.isTrueOrOne(this.canDelete()));
    protected readonly deleteLabel = computed(() =>
        this.translate.instant('core.labelled', { label: this.translate.instant('core.delete'), value: this.shownName() }),
    );
    protected readonly isAlwaysDownloadable = computed(
        () => !!this.file().isexternalfile || this.utils.isTrueOrOne(this.alwaysDownload()),
    );
    /** Whether a copy may be stored at all. */
    protected readonly usesPool = computed(() => this.siteAllowsDownloads() && this.utils.isTrueOrOne(this.canDownload()));

    constructor() {
        effect((onCleanup) => {
            const fileUrl = this.fileUrl();
            this.timemodified();
            this.state.set(undefined);
            if (this.utils.isTrueOrOne(this.canDownload())) {
                onCleanup(untracked(() => this.follow(fileUrl)));
            }
        });
    }

    /** Downloads the file, or opens it, by whatever way there is. */
    async download(event?: Event, openAfterDownload = false): Promise<void> {
        event?.preventDefault();
        event?.stopPropagation();
        // Many tap a file twice, as on a desktop.
        if (openAfterDownload ? this.isOpening || isSecondClick(event) : this.isDownloading()) {
            return;
        }

        const page = this.host.closest('.ion-page');
        // Whoever has gone on to something else is not interrupted there.
        const isWaiting = () => !page || (page.isConnected && !page.closest('.ion-page-hidden'));
        this.isOpening ||= openAfterDownload;
        try {
            // On a slow site the tap comes before it is known whether the file is stored.
            const state = this.state() ?? (this.usesPool() ? await this.calculateState() : undefined);
            if (!this.usesPool() || !state || state === CoreConstants.NOT_DOWNLOADABLE) {
                await this.openDirectly();
            } else if (!this.app.isOnline() && !(openAfterDownload && this.fileHelper.isStateDownloaded(state))) {
                await this.dom.showErrorModal('core.networkerrormsg', true);
            } else if (openAfterDownload) {
                await this.openFile(state, isWaiting);
            } else {
                await this.store();
            }
        } catch (error) {
            if (isWaiting()) {
                await this.dom.showErrorModalDefault(error, 'core.errordownloading', true);
            }
        } finally {
            if (openAfterDownload) {
                this.isOpening = false;
            }
        }
    }

    protected delete(event: Event): void {
        event.preventDefault();
        event.stopPropagation();
        this.onDelete.emit();
    }

    private async openFile(state: CorePackageStatus, isWaiting: () => boolean): Promise<void> {
        const onProgress = ({ calculating }: { calculating?: boolean }) => calculating && this.isDownloading.set(true);
        try {
            await this.fileHelper.downloadAndOpenFile(
                this.file(),
                this.component(),
                this.componentId(),
                state,
                onProgress,
                this.siteId,
                isWaiting,
            );
        } finally {
            void this.calculateState();
        }
    }

    private async openDirectly(): Promise<void> {
        const { toURL } = this.file();
        const url = toURL?.call(this.file()) ?? this.fileUrl();
        if (toURL || this.urls.isLocalFileUrl(url)) {
            await this.utils.openFile(url);
        } else if (url) {
            await this.utils.openOnlineFile(this.urls.unfixPluginfileURL(url));
        }
    }

    private async store(): Promise<void> {
        const file = this.file();
        const fileUrl = this.fileUrl();
        this.isDownloading.set(true);
        try {
            if (!this.fileHelper.isOpenableInApp(file)) {
                await this.fileHelper.showConfirmOpenUnsupportedFile(true);
            }
            const size = await this.pluginFiles.getFileSize({ fileurl: fileUrl, filesize: file.filesize }, this.siteId);
            if (size) {
                await this.dom.confirmDownloadSize({ size, total: true, siteId: this.siteId });
            }

            // A copy that seems current is fetched again too.
            await this.filepool.invalidateFileByUrl(this.siteId, fileUrl).catch(() => undefined);
            await this.filepool.addToQueueByUrl({
                siteId: this.siteId,
                url: fileUrl,
                component: this.component(),
                componentId: this.componentId(),
                timemodified: this.timemodified(),
                options: file,
            });
        } finally {
            void this.calculateState();
        }
    }

    /** Shows the state of a file from now on. Gives the operation that ends this. */
    private follow(fileUrl: string): () => void {
        let observer: CoreEventObserver | undefined;
        let isOver = false;
        void this.calculateState();
        this.filepool.getFileEventNameByUrl(this.siteId, fileUrl).then(
            (eventName) => {
                if (!isOver) {
                    observer = this.events.on(eventName, () => void this.calculateState());
                }
            },
            () => undefined,
        );

        return () => {
            isOver = true;
            observer?.off();
        };
    }

    private async calculateState(): Promise<CorePackageStatus> {
        const lookup = ++this.lastLookup;
        const state = await this.filepool.getFileStateByUrl({
            siteId: this.siteId,
            url: this.fileUrl(),
            timemodified: this.timemodified(),
        });
        if (lookup === this.lastLookup) {
            this.siteAllowsDownloads.set(!!this.sites.getCurrentSite()?.canDownloadFiles());
            this.state.set(state);
            this.isDownloading.set(this.usesPool() && state === CoreConstants.DOWNLOADING);
        }

        return state;
    }
}
