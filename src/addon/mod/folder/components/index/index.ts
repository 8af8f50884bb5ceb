import { ChangeDetectionStrategy, Component, inject, input, signal } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreFileComponent } from '@components/file/file';
import { CoreLongListComponent } from '@components/long-list/long-list';
import { CoreCourseModuleMainResourceComponent } from '@core/activity/classes/module-main-resource-component';
import { CoreCourseActivityComponent } from '@core/activity/components/activity/activity';

import { AddonModFolderProvider } from '../../providers/folder';
import { AddonModFolderEntry, AddonModFolderSubfolder, formatContents, isSubfolder } from '../../providers/folder-tree';

/** The files of a folder, or of one inside it. */
@Component({
    selector: 'addon-mod-folder-index',
    templateUrl: './index.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreCourseActivityComponent, CoreFileComponent, CoreLongListComponent, IonItem, IonLabel, IonList, TranslatePipe],
})
export class AddonModFolderIndexComponent extends CoreCourseModuleMainResourceComponent {
    /** The one to show; the whole folder if there is none. */
    readonly subfolder = input<AddonModFolderSubfolder>();

    private readonly folders = inject(AddonModFolderProvider);
    readonly component = AddonModFolderProvider.COMPONENT;
    protected readonly contents = signal<AddonModFolderEntry[] | undefined>(undefined);

    protected override async logActivityView(id: number, name: string): Promise<void> {
        if (!this.subfolder()) {
            await this.folders.logView(id, name, this.siteId);
        }
    }

    protected override isSeen(): boolean {
        return !this.subfolder();
    }

    /** A folder is downloaded as a whole, from its first screen. */
    protected override async fillContextMenu(refresh?: boolean): Promise<void> {
        if (!this.subfolder()) {
            await super.fillContextMenu(refresh);
        }
    }

    protected override invalidateContent(): Promise<unknown> {
        const { id } = this.module()!;

        return this.utils.allPromises([
            this.folders.records.invalidate(this.courseId(), this.siteId),
            this.courseProvider.invalidateModule(id, this.siteId),
        ]);
    }

    protected override async fetchContent(refresh = false): Promise<void> {
        const module = this.module()!;
        const [record] = await Promise.all([this.findRecord(this.folders.records), this.loadModuleContents(module, refresh)]);
        this.description.set(record?.intro || module.description || '');
        this.dataRetrieved.emit(this.subfolder() ?? record ?? module);

        let contents = formatContents(module.contents ?? []);
        for (const name of this.subfolder()?.filepath.split('/').slice(1) ?? []) {
            contents = contents.filter(isSubfolder).find((folder) => folder.name === name)?.contents ?? [];
        }
        this.contents.set(contents);
    }

    protected asSubfolder(entry: AddonModFolderEntry): AddonModFolderSubfolder | undefined {
        return isSubfolder(entry) ? entry : undefined;
    }

    protected openFolder(subfolder: AddonModFolderSubfolder): void {
        // The page hands on what it does not know itself.
        const params = { module: this.module()!, courseId: this.courseId(), subfolder };
        void this.navCtrl?.push('AddonModFolderIndexPage', params);
    }
}
