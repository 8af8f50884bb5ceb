import { ChangeDetectionStrategy, Component, computed, inject, input, OnInit, signal } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';

import { toPageState } from '@navigation/page-content';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreDeleteButtonComponent } from '@components/delete-button/delete-button';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreLongListComponent } from '@components/long-list/long-list';
import { CorePageComponent } from '@components/page/page';
import { CoreCourseModulePrefetchDelegate } from '@core/course/downloads/module-prefetch-delegate';
import { CoreCourseSharedFile, sumStoredSizes } from '@core/course/downloads/sizes';
import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreCourseStoredData } from '@core/course/downloads/stored-data';
import type { CoreCourseModuleData, CoreCourseSection } from '@core/course/providers/records';
import { CoreExternalContentDirective } from '@directives/external-content';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreBytesToSizePipe } from '@pipes/bytes-to-size';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreConstants } from '@singletons/constants';

/** A module of which something is stored. */
interface StoredModule {
    module: CoreCourseModuleData;
    icon: string;
    /** In bytes. */
    totalSize: number;
}

interface StoredSection {
    section: CoreCourseSection;
    modules: StoredModule[];
    totalSize: number;
}

/** A section, or one of its modules. */
interface StoredRow {
    key: string;
    name: string;
    /** Absent for sections. */
    moduleId?: number;
    icon?: string;
    /** What goes with it, also what is still to come. */
    modules: readonly CoreCourseModuleData[];
    totalSize: number;
}

/** What is stored of one course, by section and activity, and ways to free it. */
@Component({
    selector: 'page-addon-storagemanager-course-storage',
    templateUrl: './course-storage.html',
    styleUrl: '../storage.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreBytesToSizePipe,
        CoreDeleteButtonComponent,
        CoreEmptyBoxComponent,
        CoreExternalContentDirective,
        CoreFormatTextDirective,
        CoreLongListComponent,
        CorePageComponent,
        IonItem,
        IonLabel,
        IonList,
        TranslatePipe,
    ],
})
export class AddonStorageManagerCourseStoragePage implements OnInit {
    readonly course = input.required<{ id: number; fullname?: string }>();

    private readonly storedData = inject(CoreCourseStoredData);
    private readonly courseProvider = inject(CoreCourseProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly prefetchDelegate = inject(CoreCourseModulePrefetchDelegate);
    private readonly screen = new CoreContentScreen(() => this.load());
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();

    private readonly allSections = signal<readonly CoreCourseSection[]>([]);
    /** By the id of the module. */
    private readonly sizes = signal<ReadonlyMap<number, number>>(new Map());
    private readonly sharedFiles = signal<readonly CoreCourseSharedFile[]>([]);
    protected readonly sections = computed(() => this.findStored());
    protected readonly rows = computed(() =>
        this.sections().flatMap(({ section, modules, totalSize }): StoredRow[] => [
            { key: `section ${section.id}`, name: section.name, modules: section.modules ?? [], totalSize },
            ...modules.map((stored) => ({
                key: `module ${stored.module.id}`,
                name: stored.module.name,
                moduleId: stored.module.id,
                icon: stored.icon,
                modules: [stored.module],
                totalSize: stored.totalSize,
            })),
        ]),
    );
    protected readonly totalSize = computed(() => this.sum(this.sections().flatMap(({ modules }) => modules)));
    protected readonly loaded = signal(false);
    protected readonly content = toPageState(this.screen, this.loaded, () => this.load());
    /** How often the user has deleted something here. */
    private deletionCount = 0;

    ngOnInit(): void {
        void this.load();
    }

    protected deleteForCourse(): Promise<void> {
        return this.deleteModules(this.courseProvider.getSectionsModules([...this.allSections()]), true);
    }

    protected async deleteModules(modules: readonly CoreCourseModuleData[], isWhole = false): Promise<void> {
        try {
            await this.domUtils.showDeleteConfirm('core.course.confirmdeletestoreddata');
        } catch {
            return;
        }

        const loading = this.domUtils.showModalLoading();
        try {
            await this.storedData
                .removeOfModules(
                    modules,
                    this.course().id,
                    this.siteId,
                    (removed) => this.sizes.update((sizes) => new Map([...sizes, ...removed.map(({ id }) => [id, 0] as const)])),
                    isWhole,
                )
                .catch((error) => this.screen.showError(error, 'core.errordeletefile'));
            this.deletionCount++;
            await this.markAsNotDownloadedIfEmpty();
        } finally {
            loading.dismiss();
        }
    }

    @CoreReads()
    protected async load(): Promise<void> {
        const courseId = this.course().id;
        const deletionCount = this.deletionCount;
        this.screen.loadError.set('');
        try {
            const sections = await this.courseProvider.getSections(courseId, false, true, undefined, this.siteId);
            const modules = this.courseProvider.getSectionsModules(sections);
            const [sharedFiles, sizes] = await Promise.all([
                this.prefetchDelegate.getSharedFiles(modules, this.siteId),
                Promise.all(
                    modules.map(async (module) => {
                        const size = await this.prefetchDelegate.getModuleStoredSize(module, courseId, this.siteId);

                        return [module.id, size || 0] as const;
                    }),
                ),
            ]);
            if (deletionCount !== this.deletionCount) {
                // What was measured may be gone.
                return await this.load();
            }
            this.allSections.set(sections);
            this.sizes.set(new Map(sizes));
            this.sharedFiles.set(sharedFiles);
            await this.markAsNotDownloadedIfEmpty();
        } catch (error) {
            this.screen.showLoadError(error, 'addon.storagemanager.couldnotmeasure', this.sections().length > 0);
        }
        this.loaded.set(true);
    }

    /** Lists of courses show by the status whether there is anything to delete. */
    private async markAsNotDownloadedIfEmpty(): Promise<void> {
        const { id } = this.course();
        // A download that has just begun has stored nothing yet.
        if (!this.totalSize() && (await this.courseProvider.getCourseStatus(id, this.siteId)) !== CoreConstants.DOWNLOADING) {
            await this.courseProvider.setCourseStatus(id, CoreConstants.NOT_DOWNLOADED, this.siteId);
        }
    }

    private findStored(): StoredSection[] {
        const sizes = this.sizes();

        return this.allSections()
            .map((section) => {
                const modules = (section.modules ?? [])
                    .map((module) => ({
                        module,
                        icon: this.courseProvider.getModuleIconSrc(module.modname, module.modicon),
                        totalSize: sizes.get(module.id) ?? 0,
                    }))
                    .filter(({ totalSize }) => totalSize);

                return { section, modules, totalSize: this.sum(modules) };
            })
            .filter(({ modules }) => modules.length);
    }

    private sum(modules: readonly StoredModule[]): number {
        return sumStoredSizes(new Map(modules.map(({ module, totalSize }) => [module.id, totalSize])), this.sharedFiles());
    }
}
