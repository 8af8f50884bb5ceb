import { ChangeDetectionStrategy, Component, inject, input, OnInit, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CorePageComponent } from '@components/page/page';
import { CorePageContent } from '@navigation/page-content';
import { CoreConstants } from '@singletons/constants';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreCourseModuleComponent } from '../../components/module/module';
import { CoreCourseProvider } from '../../providers/course';
import { CoreCourseShownModules } from '../../providers/shown-modules';
import { CoreCourseModuleDelegate } from '../../providers/module-delegate';
import { CoreCourseModuleData, CoreCourseSection } from '../../providers/records';

/** In place of a type, this stands for everything that is there to be read. */
const RESOURCES = 'resources';

/** Lists the activities of one type in a course. */
@Component({
    selector: 'page-core-course-list-mod-type',
    templateUrl: './list-mod-type.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreCourseModuleComponent, CoreEmptyBoxComponent, CorePageComponent, TranslatePipe],
})
export class CoreCourseListModTypePage implements OnInit {
    readonly title = input('');
    readonly courseId = input.required<number>();
    /** The type, or "resources". */
    readonly modName = input('');

    protected readonly content = new CorePageContent(
        () => this.read(),
        undefined,
        () => this.courseProvider.invalidateSections(this.courseId(), this.siteId),
    );
    protected readonly downloadEnabled = signal(false);

    private readonly shownModules = inject(CoreCourseShownModules);
    private readonly courseProvider = inject(CoreCourseProvider);
    private readonly moduleDelegate = inject(CoreCourseModuleDelegate);
    private readonly sites = inject(CoreSitesProvider);
    private readonly siteId = this.sites.getCurrentSiteId();
    private readonly utils = inject(CoreUtilsProvider);
    /** By type. */
    private readonly archetypes = new Map<string, unknown>();

    async ngOnInit(): Promise<void> {
        this.downloadEnabled.set(!this.sites.getCurrentSite()?.isOfflineDisabled());
        await this.content.load();
    }

    private async read(): Promise<CoreCourseSection[]> {
        const sections = (await this.courseProvider.getSections(this.courseId(), false, true, undefined, this.siteId))
            .filter(({ modules }) => modules)
            .map((section) => ({ ...section, modules: section.modules.filter((module) => this.isWanted(module)) }))
            .filter(({ modules }) => modules.length);
        this.shownModules.addHandlerData(sections, this.courseId());
        await this.utils.ignoreErrors(this.shownModules.loadOfflineCompletion(this.courseId(), sections, this.siteId));

        return sections;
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
