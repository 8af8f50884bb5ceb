import { ChangeDetectionStrategy, Component, inject, input, OnInit, signal } from '@angular/core';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreRefresherComponent } from '@components/refresher/refresher';
import { CoreScreen } from '@navigation/screen';
import { CoreConstants } from '@singletons/constants';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreCourseModuleComponent } from '../../components/module/module';
import { CoreCourseProvider } from '../../providers/course';
import { CoreCourseHelperProvider } from '../../providers/course-helper';
import { CoreCourseModuleDelegate } from '../../providers/module-delegate';
import { CoreCourseModuleData, CoreCourseSection } from '../../providers/records';

/** In place of a type, this stands for everything that is there to be read. */
const RESOURCES = 'resources';

/** Lists the activities of one type in a course. */
@Component({
    selector: 'page-core-course-list-mod-type',
    templateUrl: './list-mod-type.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreBackButtonComponent,
        CoreCourseModuleComponent,
        CoreEmptyBoxComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreRefresherComponent,
        IonButtons,
        IonContent,
        IonHeader,
        IonTitle,
        IonToolbar,
        TranslatePipe,
    ],
})
export class CoreCourseListModTypePage implements OnInit {
    readonly title = input('');
    readonly courseId = input.required<number>();
    /** The type, or "resources". */
    readonly modName = input('');

    protected readonly sections = signal<CoreCourseSection[]>([]);
    protected readonly loaded = signal(false);
    protected readonly downloadEnabled = signal(false);

    private readonly courseHelper = inject(CoreCourseHelperProvider);
    private readonly courseProvider = inject(CoreCourseProvider);
    protected readonly screen = new CoreScreen();
    private readonly moduleDelegate = inject(CoreCourseModuleDelegate);
    private readonly sites = inject(CoreSitesProvider);
    private readonly siteId = this.sites.getCurrentSiteId();
    private readonly utils = inject(CoreUtilsProvider);
    /** By type. */
    private readonly archetypes = new Map<string, unknown>();

    async ngOnInit(): Promise<void> {
        this.downloadEnabled.set(!this.sites.getCurrentSite()?.isOfflineDisabled());
        await this.fetchData();
        this.loaded.set(true);
    }

    /** Never fails: what went wrong is shown. */
    async fetchData(): Promise<void> {
        try {
            const sections = (await this.courseProvider.getSections(this.courseId(), false, true, undefined, this.siteId))
                .filter(({ modules }) => modules)
                .map((section) => ({ ...section, modules: section.modules.filter((module) => this.isWanted(module)) }))
                .filter(({ modules }) => modules.length);
            this.courseHelper.addHandlerDataForModules(sections, this.courseId());
            this.sections.set(sections);
            this.screen.loadError.set('');
        } catch (error) {
            this.screen.showLoadError(error, 'core.errorloadingcontent', this.sections().length > 0);
        }
    }

    async refreshData(): Promise<void> {
        await this.utils.ignoreErrors(this.courseProvider.invalidateSections(this.courseId(), this.siteId));
        await this.fetchData();
    }

    private isWanted(module: CoreCourseModuleData): boolean {
        if (module.uservisible === false || !this.courseProvider.moduleHasView(module)) {
            return false;
        }
        if (this.modName() !== RESOURCES) {
            return module.modname === this.modName();
        }
        const { modname } = module;
        if (!this.archetypes.has(modname)) {
            this.archetypes.set(
                modname,
                this.moduleDelegate.supportsFeature(
                    modname,
                    CoreConstants.FEATURE_MOD_ARCHETYPE,
                    CoreConstants.MOD_ARCHETYPE_OTHER,
                ),
            );
        }

        return this.archetypes.get(modname) === CoreConstants.MOD_ARCHETYPE_RESOURCE;
    }
}
