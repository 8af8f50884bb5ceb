import { ChangeDetectionStrategy, Component, computed, input, viewChild } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';

import { CoreHeaderComponent } from '@components/header/header';
import { CoreRefresherComponent } from '@components/refresher/refresher';
import type { CoreCourseModuleData } from '@core/course/providers/records';

import { CoreSitePluginsScreen } from '../../classes/plugin-screen';
import { CoreSitePluginsModuleIndexComponent } from '../../components/module-index/module-index';

/** The page of an activity whose type a plug-in brings. */
@Component({
    selector: 'page-core-site-plugins-module-index',
    templateUrl: './module-index.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreHeaderComponent, CoreRefresherComponent, CoreSitePluginsModuleIndexComponent, IonContent],
})
export class CoreSitePluginsModuleIndexPage extends CoreSitePluginsScreen {
    readonly title = input<string>();
    readonly module = input.required<CoreCourseModuleData>();
    readonly courseId = input.required<number>();

    protected readonly index = viewChild(CoreSitePluginsModuleIndexComponent);
    protected override readonly content = computed(() => this.index()?.content());
    protected readonly canRefresh = computed(() => !!this.index()?.ptrEnabled() && this.index()!.loaded());

    protected async refreshData(): Promise<void> {
        await this.index()?.doRefresh();
    }
}
