import { ChangeDetectionStrategy, Component, computed, DestroyRef, inject, input, signal, viewChild } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import {
    CoreCourseActivityMenuComponent,
    CoreCourseActivityMenuScreen,
} from '@core/activity/components/activity-menu/activity-menu';
import { CoreCourseModulePrefetchDelegate } from '@core/course/downloads/module-prefetch-delegate';
import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreCourseContextMenus } from '@core/course/downloads/context-menu';
import { CoreCourseStoredData } from '@core/course/downloads/stored-data';
import { CoreCourseModuleDelegate } from '@core/course/providers/module-delegate';
import type { CoreCourseModuleMainComponent } from '@core/course/providers/module-handler';
import type { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreModals } from '@navigation/modals';
import type { CoreEventObserver } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';
import type { CorePackageStatus } from '@singletons/constants';

import { CoreSitePluginsProvider } from '../../providers/siteplugins';
import { CoreSitePluginsPluginContentComponent } from '../plugin-content/plugin-content';

/** The main screen of an activity whose type a plug-in brings. */
@Component({
    selector: 'core-site-plugins-module-index',
    templateUrl: './module-index.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreCourseActivityMenuComponent, CoreSitePluginsPluginContentComponent],
})
export class CoreSitePluginsModuleIndexComponent implements CoreCourseModuleMainComponent, CoreCourseActivityMenuScreen {
    readonly module = input<CoreCourseModuleData>();
    readonly courseId = input.required<number>();
    readonly pageTitle = input<string>();

    readonly content = viewChild(CoreSitePluginsPluginContentComponent);
    readonly loaded = computed(() => !!this.content()?.dataLoaded());
    readonly ptrEnabled = computed(() => this.isOn('ptrenabled'));

    // Kept current by `fillContextMenu`.
    readonly size = signal<string | 0>(0);
    readonly prefetchStatus = signal<CorePackageStatus | undefined>(undefined);
    readonly prefetchStatusIcon = signal('');
    readonly prefetchText = signal('');
    contextMenuStatusObserver?: CoreEventObserver;
    contextFileStatusObserver?: CoreEventObserver;
    isDestroyed = false;

    protected readonly handler = computed(() => {
        const module = this.module();

        return module && this.sitePlugins.getSitePluginHandler(this.moduleDelegate.getHandlerName(module.modname));
    });
    protected readonly args = computed(() => ({ courseid: this.courseId(), cmid: this.module()?.id }));
    protected readonly preSets = computed(() => ({ componentId: this.module()?.id }));
    protected readonly jsData = computed(() => ({ module: this.module(), courseId: this.courseId() }));

    readonly externalUrl = computed(() => (this.isOn('displayopeninbrowser') && this.module()?.url) || '');
    readonly description = computed(() => (this.isOn('displaydescription') && this.module()?.description) || '');
    protected readonly displayRefresh = computed(() => this.isOn('displayrefresh'));
    protected readonly displayPrefetch = computed(() => this.isOn('displayprefetch'));
    protected readonly displaySize = computed(() => this.isOn('displaysize'));
    readonly refreshIcon = signal('spinner');

    private readonly contextMenus = inject(CoreCourseContextMenus);
    private readonly storedData = inject(CoreCourseStoredData);
    private readonly courses = inject(CoreCourseProvider);
    private readonly moduleDelegate = inject(CoreCourseModuleDelegate);
    private readonly prefetchDelegate = inject(CoreCourseModulePrefetchDelegate);
    private readonly sitePlugins = inject(CoreSitePluginsProvider);
    private readonly modals = inject(CoreModals);
    private readonly translate = inject(TranslateService);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();

    constructor() {
        inject(DestroyRef).onDestroy(() => {
            this.isDestroyed = true;
            this.contextMenuStatusObserver?.off();
            this.contextFileStatusObserver?.off();
            // What was done in it only the site knows.
            this.courses.checkModuleCompletion(this.courseId(), this.module()?.completiondata, this.siteId);
        });
    }

    async doRefresh(refresher?: { complete(): unknown }, done?: () => void): Promise<void> {
        this.refreshIcon.set('spinner');
        await this.content()?.refreshContent(false);
        refresher?.complete();
        done?.();
    }

    ionViewDidEnter(): void {
        this.content()?.callComponentFunction('ionViewDidEnter');
    }

    ionViewDidLeave(): void {
        this.content()?.callComponentFunction('ionViewDidLeave');
    }

    protected contentLoaded(refresh: boolean): void {
        this.refreshIcon.set('refresh');
        const module = this.module();
        if (module && this.prefetchDelegate.getPrefetchHandlerFor(module)) {
            const component = this.handler()?.plugin.component;
            void this.utils.ignoreErrors(this.contextMenus.fill(this, module, this.courseId(), refresh, component));
        }
    }

    // What the context menu does. `done` closes it.

    expandDescription(): void {
        const { id } = this.module()!;
        void this.modals.viewText(this.translate.instant('core.description'), this.description(), {
            component: this.handler()?.plugin.component,
            componentId: id,
            filter: true,
            contextLevel: 'module',
            instanceId: id,
            courseId: this.courseId(),
        });
    }

    prefetch(done: () => void): void {
        void this.contextMenus.prefetch(this, this.module()!, this.courseId(), done);
    }

    removeFiles(done: () => void): void {
        void this.storedData.confirmAndRemove(this.module()!, this.courseId(), done);
    }

    /** What a site does not mention is on. */
    private isOn(
        flag: 'displayopeninbrowser' | 'displaydescription' | 'displayrefresh' | 'displayprefetch' | 'displaysize' | 'ptrenabled',
    ): boolean {
        return !this.utils.isFalseOrZero(this.handler()?.handlerSchema[flag]);
    }
}
