import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';

import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreRefresherComponent } from '@components/refresher/refresher';
import { flag } from '@components/flag';
import type { CorePageState } from '@navigation/page-content';
import { CoreNamePipe } from '@pipes/name';

/**
 * A page below others: its header with the way back, and its content once it is there, or why it is not. What is marked `end` stands at
 * the end of the header, and `pageTitle` marks a title that is more than a text.
 */
@Component({
    selector: 'core-page',
    template: `
        <ion-header>
            <ion-toolbar>
                <ion-buttons slot="start"><core-back-button /></ion-buttons>
                <ion-title>
                    <ng-content select="[pageTitle]"
                        ><span dir="auto">{{ heading() | coreName }}</span></ng-content
                    >
                </ion-title>
                <ion-buttons slot="end"><ng-content select="[end]" /></ion-buttons>
            </ion-toolbar>
        </ion-header>
        <ion-content>
            @if (content()?.refresh) {
                <core-refresher [disabled]="!content()!.isLoaded()" (refresh)="$event(content()!.refresh!())" />
            }
            <core-loading [hideUntil]="content()?.isLoaded() ?? true" [rows]="rows()">
                @if (content()?.loadError(); as message) {
                    <core-load-error [message]="message" (retry)="$event(tryAgain())" />
                } @else {
                    <ng-content />
                }
            </core-loading>
        </ion-content>
    `,
    styles: ':host { display: contents; }',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreNamePipe,
        CoreBackButtonComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreRefresherComponent,
        IonButtons,
        IonContent,
        IonHeader,
        IonTitle,
        IonToolbar,
    ],
})
export class CorePageComponent {
    readonly heading = input<string>();
    /** Absent for a page that has nothing to load. */
    readonly content = input<CorePageState>();
    /** Whether the content is a list, so that its rows show where they will be. */
    readonly rows = input(false, { transform: flag });

    protected tryAgain(): Promise<void> {
        const content = this.content()!;

        return content.refresh ? content.refresh() : content.load();
    }
}
