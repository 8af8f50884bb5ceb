import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreConfigConstants } from '@configconstants';
import type { CoreKnownPage } from '@navigation/pages';
import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreIconComponent } from '@components/icon/icon';
import { injectOpeningNav } from '@components/split-view/split-view-ref';
import { CoreLinkDirective } from '@directives/link';
import { CoreAppProvider } from '@providers/app';
import { CoreSitesProvider } from '@providers/sites';

/** Which app this is, and what there is to know about it. */
@Component({
    selector: 'page-core-settings-about',
    templateUrl: './about.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreBackButtonComponent,
        CoreIconComponent,
        CoreLinkDirective,
        IonButtons,
        IonContent,
        IonHeader,
        IonItem,
        IonLabel,
        IonList,
        IonTitle,
        IonToolbar,
        TranslatePipe,
    ],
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
