import { ChangeDetectionStrategy, Component, inject, input, OnInit, signal } from '@angular/core';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';

import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreIframeComponent } from '@components/iframe/iframe';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreNamePipe } from '@pipes/name';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

/** Shows a page of the web inside the app. On the user's site they are logged in. */
@Component({
    selector: 'page-core-viewer-iframe',
    template: `
        <ion-header>
            <ion-toolbar>
                <ion-buttons slot="start"><core-back-button /></ion-buttons>
                <ion-title>{{ title() | coreName }}</ion-title>
            </ion-toolbar>
        </ion-header>
        <ion-content>
            @if (address() === undefined) {
                <core-loading />
            } @else {
                <core-iframe [src]="address()" iframeHeight="100%" />
            }
        </ion-content>
    `,
    styles: `
        core-iframe {
            display: block;
            height: 100%;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreNamePipe,
        CoreBackButtonComponent,
        CoreIframeComponent,
        CoreLoadingComponent,
        IonButtons,
        IonContent,
        IonHeader,
        IonTitle,
        IonToolbar,
    ],
})
export class CoreViewerIframePage implements OnInit {
    readonly title = input('');
    readonly url = input('');

    /** Once it is known; empty when nothing can be shown. */
    protected readonly address = signal<string | undefined>(undefined);

    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly site = inject(CoreSitesProvider).getCurrentSite();

    async ngOnInit(): Promise<void> {
        const url = this.url();
        try {
            this.address.set(this.site?.containsUrl(url) ? await this.site.getAutoLoginUrl(url, false) : url);
        } catch (error) {
            this.address.set('');
            void this.dom.showErrorModal(error);
        }
    }
}
