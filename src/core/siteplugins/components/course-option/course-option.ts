import { ChangeDetectionStrategy, Component, computed, inject, input, viewChild } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';

import { CoreRefresherComponent } from '@components/refresher/refresher';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreSitePluginsProvider } from '../../providers/siteplugins';
import { CoreSitePluginsPluginContentComponent } from '../plugin-content/plugin-content';

/** The tab that a plug-in adds to a course. */
@Component({
    selector: 'core-site-plugins-course-option',
    template: `
        <ion-content>
            <core-refresher [disabled]="!canRefresh()" (refresh)="$event(refreshData())" />
            @if (handler(); as shown) {
                @if (shown.handlerSchema.method) {
                    <core-site-plugins-plugin-content
                        [component]="shown.plugin.component"
                        [method]="shown.handlerSchema.method"
                        [args]="args()"
                        [initResult]="shown.initResult"
                    />
                }
            }
        </ion-content>
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreRefresherComponent, CoreSitePluginsPluginContentComponent, IonContent],
})
export class CoreSitePluginsCourseOptionComponent {
    readonly courseId = input<number>();
    readonly handlerUniqueName = input<string>();

    protected readonly handler = computed(() => this.sitePlugins.getSitePluginHandler(this.handlerUniqueName()));
    protected readonly args = computed(() => ({ courseid: this.courseId() }));
    protected readonly canRefresh = computed(
        () => !!this.content()?.dataLoaded() && !this.utils.isFalseOrZero(this.handler()?.handlerSchema.ptrenabled),
    );

    private readonly content = viewChild(CoreSitePluginsPluginContentComponent);
    private readonly sitePlugins = inject(CoreSitePluginsProvider);
    private readonly utils = inject(CoreUtilsProvider);

    protected async refreshData(): Promise<void> {
        await this.content()?.refreshContent(false);
    }
}
