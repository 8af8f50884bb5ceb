import { ChangeDetectionStrategy, Component, computed, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';
import { CoreIframeComponent } from '@components/iframe/iframe';
import { CoreNavBarButtonsComponent } from '@components/navbar-buttons/navbar-buttons';
import { CoreNavigationBarComponent } from '@components/navigation-bar/navigation-bar';
import { CoreCourseContentsEntry } from '@core/activity/classes/table-of-contents';
import { CoreCourseModuleMainResourceComponent } from '@core/activity/classes/module-main-resource-component';
import { CoreCourseActivityComponent } from '@core/activity/components/activity/activity';
import { CoreCoursePackageFrame, CoreCoursePackagePages } from '@core/activity/providers/package-pages';

import { AddonModImscpProvider } from '../../providers/imscp';

/** Whether an entry leads out of the package. */
const isOnWeb = (id: string): boolean => /^https?:/i.test(id);

/** A content package, one page at a time. */
@Component({
    selector: 'addon-mod-imscp-index',
    templateUrl: './index.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreCourseActivityComponent,
        CoreIconComponent,
        CoreIframeComponent,
        CoreNavBarButtonsComponent,
        CoreNavigationBarComponent,
        IonButton,
        TranslatePipe,
    ],
})
export class AddonModImscpIndexComponent extends CoreCourseModuleMainResourceComponent {
    protected override fetchContentDefaultError = 'addon.mod_imscp.deploymenterror';

    private readonly packages = inject(AddonModImscpProvider);
    private readonly pages = inject(CoreCoursePackagePages);
    readonly component = AddonModImscpProvider.COMPONENT;

    protected readonly frame = new CoreCoursePackageFrame();
    protected readonly previous = computed(() => this.pagesAround().before.at(-1)?.id);
    protected readonly next = computed(() => this.pagesAround().after[0]?.id);

    protected readonly items = signal<CoreCourseContentsEntry[]>([]);
    private readonly current = signal<string | undefined>(undefined);
    private readonly pagesAround = computed(() => {
        // A chapter often has the page of its first section, and some pages are listed twice: each is read once.
        const items = this.items().filter(
            ({ id }, place, all) => id && !isOnWeb(id) && all.findIndex((item) => item.id === id) === place,
        );
        const place = items.findIndex(({ id }) => id === this.current());

        return place < 0 ? { before: [], after: [] } : { before: items.slice(0, place), after: items.slice(place + 1) };
    });
    /** The page that the user chose last, which may still be on its way. */
    private wanted?: string;

    protected override logActivityView(id: number, name: string): Promise<void> {
        return this.packages.logView(id, name, this.siteId);
    }

    protected override invalidateContent(): Promise<unknown> {
        const { id } = this.module()!;

        return this.utils.allPromises([
            this.packages.records.invalidateContent(id, this.courseId(), this.siteId),
            this.courseProvider.invalidateModule(id, this.siteId),
        ]);
    }

    protected override async fetchContent(refresh = false): Promise<void> {
        const module = this.module()!;
        const [record, result] = await Promise.all([
            this.findRecord(this.packages.records),
            this.downloadResourceIfNeeded(refresh),
        ]);
        this.description.set(record?.intro || module.description || '');
        this.dataRetrieved.emit(record ?? module);
        const items = this.packages.getItems(module.contents);
        this.items.set(items);
        // The teacher may have removed the page.
        const page = items.find(({ id }) => id && id === this.wanted) ?? items.find(({ id }) => id && !isOnWeb(id));
        await this.loadItem(page?.id ?? this.wanted ?? '', refresh);
        this.warnOfMissingFiles(result);
    }

    protected async changeItem(id: string): Promise<void> {
        try {
            await this.loadItem(id, true);
        } catch (error) {
            this.screen.showError(error, 'addon.mod_imscp.deploymenterror');
        }
    }

    protected async showContents(): Promise<void> {
        const id = await this.modals.open(
            'CoreCourseContentsPage',
            { entries: this.items(), selected: this.current(), moduleId: this.componentId, courseId: this.courseId() },
            { lateral: true },
        );
        if (id && isOnWeb(id)) {
            this.utils.openInBrowser(id);
        } else if (id) {
            await this.changeItem(id);
        }
    }

    private async loadItem(id: string, mustReload: boolean): Promise<void> {
        this.wanted = id;
        const module = this.module()!;
        const copyTime = await this.pages.getCopyTime(this.component, module.id, this.siteId);
        const address = await this.pages.getAddress(module, id, this.siteId).catch((error) => {
            if (this.wanted === id) {
                // The one on screen stays, also when it is loaded anew.
                this.wanted = this.current();
            }
            throw error;
        });
        // The user may have gone on to another one meanwhile.
        if (this.wanted === id) {
            this.current.set(id);
            this.frame.show(address, copyTime, mustReload);
        }
    }
}
