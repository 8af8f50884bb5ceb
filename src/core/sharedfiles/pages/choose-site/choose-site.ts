/*
 * Shows the accounts that can receive one file, and either stores the file in the chosen account
 * or deletes it. The address is resolved to a file entry first, and that entry is what the helper
 * later moves or removes. `isLoaded` serves as loading state and as a lock on storing. The helper
 * waits for this modal before it takes in the next file, so a finished choice has to dismiss it.
 */
import { ChangeDetectionStrategy, Component, computed, inject, input, OnInit, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreAccountListComponent } from '@components/account-list/account-list';
import { CoreHeaderComponent } from '@components/header/header';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreModalRef } from '@navigation/modals';
import { CoreFileProvider, FileEntry } from '@providers/file';
import { CoreSitesProvider, CoreStoredSiteSummary } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

import { CoreSharedFilesHelperProvider } from '../../providers/sharedfiles-helper';

/** Asks which account gets a file that another program handed over. */
@Component({
    selector: 'page-core-shared-files-choose-site',
    templateUrl: './choose-site.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreAccountListComponent,
        CoreHeaderComponent,
        CoreIconComponent,
        CoreLoadingComponent,
        IonButton,
        IonContent,
        IonItem,
        IonLabel,
        IonList,
        TranslatePipe,
    ],
})
export class CoreSharedFilesChooseSitePage implements OnInit {
    /** The address of the file. */
    readonly filePath = input.required<string>();
    /**
     * Decides how the helper cleans up: a stored inbox file also loses its mark as treated, and a
     * refused one is deleted through the inbox.
     */
    readonly isInbox = input(false);

    protected readonly fileName = computed(() => this.file()?.name ?? '');
    protected readonly sites = signal<CoreStoredSiteSummary[]>([]);
    protected readonly isLoaded = signal(false);

    protected readonly modal = inject(CoreModalRef);
    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly files = inject(CoreFileProvider);
    private readonly helper = inject(CoreSharedFilesHelperProvider);
    private readonly sitesProvider = inject(CoreSitesProvider);
    private readonly file = signal<FileEntry | undefined>(undefined);

    async ngOnInit(): Promise<void> {
        try {
            // Accounts that cannot be read count as none, so the file can still be refused. A file
            // that cannot be read ends in the catch.
            const [file, sites] = await Promise.all([
                this.files.getExternalFile(this.filePath()),
                this.sitesProvider.getSites().catch(() => []),
            ]);
            // Set before `isLoaded`, which is why `storeInSite` can rely on the entry being there.
            this.file.set(file);
            this.sites.set(sites);
            this.isLoaded.set(true);
        } catch {
            await this.dom.showErrorModal('core.sharedfiles.errorreadingfile', true);
            await this.modal.dismiss();
        }
    }

    protected async storeInSite(siteId: string): Promise<void> {
        // Many people click twice.
        if (!this.isLoaded()) {
            return;
        }
        this.isLoaded.set(false);
        // A failed move, or a cancelled question about the name, is reported by the helper and not
        // thrown, so the modal closes then too and the file stays where it was.
        await this.helper.storeSharedFileInSite(this.file()!, siteId, this.isInbox());
        await this.modal.dismiss();
    }

    /** Without this, a file that nobody wants would be offered at every start. */
    protected async refuse(): Promise<void> {
        try {
            await this.dom.showDeleteConfirm('core.confirmdeletefile');
        } catch {
            // Declining the confirmation rejects, and the page stays open for another choice.
            return;
        }
        // A file that cannot be deleted must not keep the modal open.
        await this.helper.removeSharedFile(this.file()!, this.isInbox()).catch(() => undefined);
        await this.modal.dismiss();
    }
}
