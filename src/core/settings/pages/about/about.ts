import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreConfigConstants } from '@configconstants';
import type { CoreKnownPage } from '@navigation/pages';
import { CoreIconComponent } from '@components/icon/icon';
import { CorePageComponent } from '@components/page/page';
import { injectOpeningNav } from '@components/split-view/split-view-ref';
import { CoreLinkDirective } from '@directives/link';
import { CoreAppProvider } from '@providers/app';
import { CoreSitesProvider } from '@providers/sites';

/** Which app this is, and what there is to know about it. */
@Component({
    selector: 'page-core-settings-about',
    templateUrl: './about.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreIconComponent, CoreLinkDirective, CorePageComponent, IonItem, IonLabel, IonList, TranslatePipe],
})
export class CoreSettingsAboutPage {
    private readonly site = inject(CoreSitesProvider).getCurrentSite();
    private readonly getNav = injectOpeningNav();

    protected readonly appName = inject(CoreAppProvider).isDesktop()
        ? CoreConfigConstants.desktopappname
        : CoreConfigConstants.appname;
    protected readonly versionName = CoreConfigConstants.versionname;
    protected readonly privacyPolicy =
        this.site?.getStoredConfig('tool_mobile_apppolicy') ||
        this.site?.getStoredConfig('sitepolicy') ||
        CoreConfigConstants.privacypolicy;

    protected openPage(page: CoreKnownPage): void {
        void this.getNav()?.push(page);
    }
}
