import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';

import { CoreExternalContentDirective } from '@directives/external-content';
import { CoreNamePipe } from '@pipes/name';
import type { CoreStoredSiteSummary } from '@providers/sites/records';

import { DEFAULT_PICTURE, replacePicture } from '../user-avatar/default-picture';

/** Stored accounts to choose one of, as rows of the list around. */
@Component({
    selector: 'core-account-list',
    template: `
        @for (account of accounts(); track account.id) {
            <ion-item button [detail]="false" (click)="choose.emit(account.id)">
                <img
                    slot="start"
                    core-external-content
                    [src]="account.avatar || defaultPicture"
                    [siteId]="account.id"
                    alt=""
                    (error)="replacePicture($event)"
                />
                <ion-label class="ion-text-wrap">
                    <h2>
                        <bdi>{{ account.fullName }}</bdi>
                    </h2>
                    <p>{{ account.siteName | coreName }}</p>
                    <p>
                        <bdi dir="ltr">{{ account.siteUrl }}</bdi>
                    </p>
                </ion-label>
            </ion-item>
        }
    `,
    styles: `
        :host {
            display: block;
        }

        img {
            width: 48px;
            height: 48px;
            border-radius: 50%;
            object-fit: cover;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreExternalContentDirective, CoreNamePipe, IonItem, IonLabel],
})
export class CoreAccountListComponent {
    readonly accounts = input.required<readonly CoreStoredSiteSummary[]>();
    /** The id of the account. */
    readonly choose = output<string>();

    protected readonly defaultPicture = DEFAULT_PICTURE;
    protected readonly replacePicture = replacePicture;
}
