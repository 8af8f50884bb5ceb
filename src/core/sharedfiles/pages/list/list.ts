/*
 * Shows one folder of the files shared with an account, and lets the user move between accounts
 * and folders. Site and folder start from the inputs and can then be changed on the page itself;
 * after such a change `load` marks the list as not loaded and `read` fills it. A file that arrives
 * for the shown account triggers the same path. As a modal the page changes folder in place,
 * otherwise it pushes a further page for each folder.
 */
import { ChangeDetectionStrategy, Component, computed, inject, input, linkedSignal, OnInit, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreHeaderComponent } from '@components/header/header';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreLocalFileComponent } from '@components/local-file/local-file';
import { CoreRefresherComponent } from '@components/refresher/refresher';
import { CoreSitePickerComponent } from '@components/site-picker/site-picker';
import { CoreModalRef } from '@navigation/modals';
import { NavController } from '@navigation/nav-controller';
import { CoreScreen } from '@navigation/screen';
import { CoreEventsProvider } from '@providers/events';
import { CoreFileProvider, DeviceEntry, FileEntry } from '@providers/file';
import { CoreSitesProvider } from '@providers/sites';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { readFlag } from '@singletons/flag';

import { CoreSharedFilesProvider } from '../../providers/sharedfiles';

/** The files that other programs handed over for an account: to open and to put in order, or to pick one. */
@Component({
    selector: 'page-core-shared-files-list',
    templateUrl: './list.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreEmptyBoxComponent,
        CoreHeaderComponent,
        CoreLoadingComponent,
        CoreLocalFileComponent,
        CoreRefresherComponent,
        CoreSitePickerComponent,
        IonContent,
        IonItem,
        IonLabel,
        TranslatePipe,
    ],
})
export class CoreSharedFilesListPage implements OnInit {
    readonly siteId = input<string>();
    /** The types to show; all when absent. */
    readonly mimetypes = input<string[]>();
    readonly isModal = input(false, { transform: readFlag });
    /** Whether files can be renamed and deleted. */
    readonly manage = input(false, { transform: readFlag });
    /** Whether a tap on a file hands it to whoever opened the modal. */
    readonly pick = input(false, { transform: readFlag });
    /** A folder inside that of the account. */
    readonly path = input<string>();
    readonly hideSitePicker = input(false, { transform: readFlag });

    /**
     * Optional, because the page is also opened by plain navigation, where there is no modal to
     * refer to.
     */
    readonly modal = inject<CoreModalRef<FileEntry>>(CoreModalRef, { optional: true });
    private readonly events = inject(CoreEventsProvider);
    private readonly fileProvider = inject(CoreFileProvider);
    private readonly nav = inject(NavController);
    private readonly screen = new CoreScreen();
    private readonly sharedFiles = inject(CoreSharedFilesProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly text = inject(CoreTextUtilsProvider);

    /**
     * An empty id falls back to the current account as well, hence `||`. The signal can be written
     * by `changeSite`, and is derived anew when the input changes.
     */
    protected readonly shownSite = linkedSignal(() => this.siteId() || this.sites.getCurrentSiteId());
    /**
     * An empty path stands for the top folder of the account.
     */
    protected readonly shownPath = linkedSignal(() => this.path() ?? '');
    protected readonly folderName = computed(() => this.fileProvider.getFileAndDirectoryFromPath(this.shownPath()).name);
    protected readonly entries = signal<DeviceEntry[]>([]);
    protected readonly isLoaded = signal(false);

    async ngOnInit(): Promise<void> {
        // Listening starts before the first load, so a file that arrives while that is running
        // still leads to a fresh read.
        this.screen.on(CoreEventsProvider.FILE_SHARED, ({ siteId }) => {
            if (siteId === this.shownSite()) {
                void this.load();
            }
        });
        await this.load();
    }

    protected changeSite(siteId: string): void {
        this.shownSite.set(siteId);
        // A folder of the former account need not exist in the new one. Both signals have to be
        // set before `load`, since `read` takes its site and path from them at once.
        this.shownPath.set('');
        void this.load();
    }

    protected openFolder({ name }: DeviceEntry): void {
        const path = this.text.concatenatePaths(this.shownPath(), name);
        // Within a modal the same page goes on with the new path, so the picked file still reaches
        // whoever opened it.
        if (this.isModal()) {
            this.shownPath.set(path);
            void this.load();
        } else {
            // The pushed page gets the shown account, not the input, because the user may have
            // switched. `isModal` is left out and so stays false there, and deeper folders are
            // pushed too.
            const params = { manage: this.manage(), pick: this.pick(), mimetypes: this.mimetypes(), siteId: this.shownSite() };
            void this.nav.push('CoreSharedFilesListPage', { ...params, path });
        }
    }

    protected replaceEntry(old: DeviceEntry, renamed: DeviceEntry): void {
        // Entries are compared by identity, so `old` must be the very object from the list. The
        // renamed entry keeps the place of the old one; nothing is sorted again.
        this.entries.update((entries) => entries.map((entry) => (entry === old ? renamed : entry)));
    }

    protected removeEntry(old: DeviceEntry): void {
        this.entries.update((entries) => entries.filter((entry) => entry !== old));
    }

    private async load(): Promise<void> {
        // Calling `read` directly instead leaves the present entries marked as loaded while new
        // ones are fetched.
        this.isLoaded.set(false);
        await this.read();
    }

    protected async read(): Promise<void> {
        // Site and path are noted before the wait and compared after it. If the user switches from
        // account A to B while A is still being read, the answer for A no longer matches and is
        // dropped, and the read begun for B sets the entries and `isLoaded`.
        const siteId = this.shownSite();
        const path = this.shownPath();
        const entries = await this.sharedFiles.getSiteSharedFiles(siteId, path, this.mimetypes());
        // The user may have gone on meanwhile.
        if (siteId === this.shownSite() && path === this.shownPath()) {
            this.entries.set(entries);
            this.isLoaded.set(true);
        }
    }
}
