import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';

import { CoreUserAvatarComponent } from '@components/user-avatar/user-avatar';
import { CoreUserLinkDirective } from '@directives/user-link';

/** A user who carries a tag. */
export interface CoreUserTagAreaItem {
    id: number;
    profileimageurl: string;
    fullname: string;
}

/** Lists the users who carry a tag. */
@Component({
    selector: 'core-user-tag-area',
    template: `
        @for (item of items(); track item.id) {
            <ion-item button [detail]="false" core-user-link [userId]="item.id">
                <ion-avatar slot="start" core-user-avatar [user]="item" [linkProfile]="false" />
                <ion-label class="ion-text-wrap">
                    <h2 dir="auto">{{ item.fullname }}</h2>
                </ion-label>
            </ion-item>
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreUserAvatarComponent, CoreUserLinkDirective, IonAvatar, IonItem, IonLabel],
})
export class CoreUserTagAreaComponent {
    readonly items = input<CoreUserTagAreaItem[]>([]);
}
