import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';
import { CoreUserAvatarComponent, CoreUserAvatarUser } from '@components/user-avatar/user-avatar';
import { CoreTimeAgoPipe } from '@pipes/time-ago';
import { CoreUnsentPipe } from '@pipes/unsent';
import { readFlag } from '@singletons/flag';

/** Something short that somebody wrote, in a list of such: a comment or a note. Its text stands inside. */
@Component({
    selector: 'core-remark',
    template: `
        @if (person(); as person) {
            <ion-avatar core-user-avatar [user]="person" [courseId]="courseId()" />
        }
        <div class="core-remark-body">
            <p class="core-remark-head">
                @if (person(); as person) {
                    <strong dir="auto">{{ person.fullname || person.userfullname }}</strong>
                }
                @if (time() && !isWaiting()) {
                    <span class="core-quiet">{{ time() | coreTimeAgo }}</span>
                }
            </p>
            <div class="core-remark-text" dir="auto"><ng-content /></div>
            @if (isWaiting() || isDeleted()) {
                <p class="core-remark-state core-quiet">
                    <core-icon [name]="isDeleted() ? 'trash-outline' : 'cloud-upload-outline'" />
                    {{ (isDeleted() ? 'core.deletionwaits' : ('core.waitstobesent' | coreUnsent: component())) | translate }}
                </p>
            }
        </div>
        @if (canDelete() && !isDeleted()) {
            <ion-button fill="clear" color="danger" [attr.aria-label]="'core.delete' | translate" (click)="delete.emit($event)">
                <core-icon slot="icon-only" name="trash-outline" />
            </ion-button>
        }
    `,
    styleUrl: './remark.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    host: { role: 'listitem', '[class.core-remark-deleted]': 'isDeleted()' },
    imports: [CoreIconComponent, CoreTimeAgoPipe, CoreUnsentPipe, CoreUserAvatarComponent, IonAvatar, IonButton, TranslatePipe],
})
export class CoreRemarkComponent {
    /** Who wrote it, or whom it is about; nobody where that goes without saying. */
    readonly person = input<CoreUserAvatarUser>();
    readonly courseId = input<number>();
    /** Of the feature that it belongs to. */
    readonly component = input.required<string>();
    /** Seconds. */
    readonly time = input<number>();
    /** Whether the site does not have it yet. */
    readonly isWaiting = input(false, { transform: readFlag });
    /** Whether it is to be deleted, which the site does not know yet. */
    readonly isDeleted = input(false, { transform: readFlag });
    readonly canDelete = input(false, { transform: readFlag });
    readonly delete = output<Event>();
}
