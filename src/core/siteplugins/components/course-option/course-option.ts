import { ChangeDetectionStrategy, Component, computed, inject, input, viewChild } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreSitePluginsProvider } from '../../providers/siteplugins';
import { CoreSitePluginsPluginContentComponent } from '../plugin-content/plugin-content';

/** The tab that a plug-in adds to a course. */
@Component({
    selector: 'core-site-plugins-course-option',
    template: `
        <ion-content>
            <ion-refresher slot="fixed" [disabled]="!canRefresh()" (ionRefresh)="refreshData($event.target)">
                <ion-refresher-content [pullingText]="'core.pulltorefresh' | translate" />
            </ion-refresher>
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
    imports: [CoreSitePluginsPluginContentComponent, IonContent, IonRefresher, IonRefresherContent, TranslatePipe],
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

    protected async refreshData(refresher: { complete(): unknown }): Promise<void> {
        await this.content()?.refreshContent(false);
        refresher.complete();
    }
}
