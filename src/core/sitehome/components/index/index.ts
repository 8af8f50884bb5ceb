import { ChangeDetectionStrategy, Component, computed, inject, input, OnInit, signal, viewChild } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { inOneGo } from '@classes/turns';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreBlockCourseBlocksComponent } from '@core/block/components/course-blocks/course-blocks';
import { CoreCourseModuleComponent } from '@core/course/components/module/module';
import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreCourseShownModules } from '@core/course/providers/shown-modules';
import { CoreCourseModulePrefetchDelegate } from '@core/course/downloads/module-prefetch-delegate';
import { CoreCourseModuleDelegate } from '@core/course/providers/module-delegate';
import { CoreCourseSection } from '@core/course/providers/records';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreHasContentPipe } from '@pipes/has-content';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { readFlag } from '@singletons/flag';

import { frontPageItems } from '../../constants';
import { CoreSiteHomeProvider } from '../../providers/sitehome';
import { CoreSiteHomeAllCourseListComponent } from '../all-course-list/all-course-list';
import { CoreSiteHomeCategoriesComponent } from '../categories/categories';
import { CoreSiteHomeCourseSearchComponent } from '../course-search/course-search';
import { CoreSiteHomeEnrolledCourseListComponent } from '../enrolled-course-list/enrolled-course-list';
import { CoreSiteHomeNewsComponent } from '../news/news';

/** The front page of the site: its main section, and what else it was set to show. */
@Component({
    selector: 'core-sitehome-index',
    templateUrl: './index.html',
    styleUrl: './index.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreHasContentPipe,
        CoreBlockCourseBlocksComponent,
        CoreCourseModuleComponent,
        CoreEmptyBoxComponent,
        CoreFormatTextDirective,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreSiteHomeAllCourseListComponent,
        CoreSiteHomeCategoriesComponent,
        CoreSiteHomeCourseSearchComponent,
        CoreSiteHomeEnrolledCourseListComponent,
        CoreSiteHomeNewsComponent,
        TranslatePipe,
    ],
})
export class CoreSiteHomeIndexComponent implements OnInit {
    /** Whether downloads are offered. */
    readonly downloadEnabled = input(false, { transform: readFlag });

    readonly dataLoaded = signal(false);

    protected readonly items = signal<string[]>([]);
    protected readonly section = signal<CoreCourseSection | undefined>(undefined);
    protected readonly hasContent = computed(() => this.items().length > 0 || !!this.section()?.hasContent);

    private readonly shownModules = inject(CoreCourseShownModules);
    private readonly courseProvider = inject(CoreCourseProvider);
    protected readonly screen = new CoreContentScreen(() => this.loadContent());
    private readonly prefetchDelegate = inject(CoreCourseModulePrefetchDelegate);
    private readonly siteHomeProvider = inject(CoreSiteHomeProvider);
    private readonly site = inject(CoreSitesProvider).getCurrentSite();
    private readonly courseBlocks = viewChild(CoreBlockCourseBlocksComponent);
    private readonly news = viewChild(CoreSiteHomeNewsComponent);

    protected readonly siteHomeId = this.site?.getSiteHomeId() ?? 1;

    constructor() {
        const modules = inject(CoreCourseModuleDelegate);
        // Nobody waits for the plug-ins of the site, so their activities may come later.
        const takeInPlugins = inOneGo(() => modules.updateHandlers().then(() => this.loadContent()));
        this.screen.on(CoreEventsProvider.SITE_PLUGIN_LOADED, () => void takeInPlugins(), this.site?.getId());
        this.screen.on(CoreEventsProvider.SITE_PLUGINS_LOADED, () => void takeInPlugins(), this.site?.getId());
    }

    private isVisitLogged = false;

    async ngOnInit(): Promise<void> {
        await this.loadContent();
        this.dataLoaded.set(true);
    }

    /** Never fails: what went wrong is shown. */
    @CoreReads()
    async loadContent(): Promise<void> {
        const config = this.site?.getStoredConfig() ?? { numsections: '1' };
        const settings = typeof config === 'string' ? {} : config;
        const names = (settings['frontpageloggedin'] ?? '').split(',').map((item) => frontPageItems[parseInt(item, 10)]);
        this.items.set([...new Set(names.filter(Boolean))]);

        try {
            const sections = await this.courseProvider.getSections(this.siteHomeId, false, true, undefined, this.site?.getId());
            const isSectionShown = settings['numsections'] && !this.site?.isSettingOff('numsections');
            const section = isSectionShown ? sections.find((candidate) => candidate.section === 1) : undefined;
            if (section) {
                const hasContent = this.shownModules.hasContent(section);
                section.hasContent =
                    this.shownModules.addHandlerData([section], this.siteHomeId, undefined, undefined, true) || hasContent;
            }
            this.section.set(section);
            this.screen.loadError.set('');
            // What comes later, as a plug-in does, is no second visit.
            if (!this.isVisitLogged) {
                this.isVisitLogged = true;
                this.courseProvider
                    .logView(this.siteHomeId, undefined, this.site?.getId(), this.site?.getSiteName())
                    .catch(() => undefined);
            }
        } catch (error) {
            this.screen.showLoadError(error, 'core.course.couldnotloadsectioncontent', this.hasContent());
        }
    }

    /** @param refresher What a template of a site has people pull. */
    async doRefresh(refresher?: { complete(): unknown }): Promise<void> {
        const modules = this.section()?.modules;
        // A part that fails must not have the others loaded before they are done.
        await Promise.allSettled([
            this.courseProvider.invalidateSections(this.siteHomeId),
            this.refreshConfig(),
            this.siteHomeProvider.invalidateNewsForum(this.siteHomeId),
            this.news()?.invalidate(),
            modules?.length ? this.prefetchDelegate.invalidateModules(modules, this.siteHomeId) : undefined,
            this.courseBlocks()?.invalidateBlocks(),
        ]);
        await Promise.allSettled([this.loadContent(), this.news()?.load(), this.courseBlocks()?.loadContent()]);
        refresher?.complete();
    }

    private async refreshConfig(): Promise<void> {
        await this.site?.invalidateConfig();
        const config = await this.site?.getConfig();
        if (typeof config === 'object') {
            this.site?.setConfig(config);
        }
    }
}
