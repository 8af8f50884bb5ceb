import { ChangeDetectionStrategy, Component, computed, inject, input, viewChild } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreHeaderComponent } from '@components/header/header';
import { CoreRefresherComponent } from '@components/refresher/refresher';
import type { CoreSiteWSPreSets } from '@providers/site';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreSitePluginsScreen } from '../../classes/plugin-screen';
import { CoreSitePluginsPluginContentComponent } from '../../components/plugin-content/plugin-content';
import type { CoreSitePluginsContent } from '../../providers/records';

/** A screen that a plug-in of the site brings. */
@Component({
    selector: 'page-core-site-plugins-plugin',
    templateUrl: './plugin.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreHeaderComponent, CoreRefresherComponent, CoreSitePluginsPluginContentComponent, IonContent, TranslatePipe],
})
export class CoreSitePluginsPluginPage extends CoreSitePluginsScreen {
    /** A text, or the key of one. */
    readonly title = input<string>();
    readonly component = input<string>();
    readonly method = input<string>();
    readonly args = input<Record<string, unknown>>();
    readonly initResult = input<CoreSitePluginsContent>();
    /** Values for the template. */
    readonly jsData = input<Record<string, unknown>>();
    readonly preSets = input<CoreSiteWSPreSets>();
    /** Whether the page can be pulled to refresh, unless it is false or 0. */
    readonly ptrEnabled = input<unknown>();

    protected override readonly content = viewChild(CoreSitePluginsPluginContentComponent);
    protected readonly canRefresh = computed(
        () => !this.utils.isFalseOrZero(this.ptrEnabled()) && !!this.content()?.dataLoaded(),
    );

    private readonly utils = inject(CoreUtilsProvider);

    protected async refreshData(): Promise<void> {
        await this.content()?.refreshContent(false);
    }
}
