import { ChangeDetectionStrategy, Component, computed, input, output } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';
import { CoreUserAvatarComponent } from '@components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreFormatDatePipe } from '@pipes/format-date';
import { CoreUnsentPipe } from '@pipes/unsent';

import type { AddonMessagesRow } from '../../classes/timeline';
import type { AddonMessagesMember } from '../../providers/records';

/** What somebody wrote, in a bubble. */
@Component({
    selector: 'addon-messages-message',
    template: `
        @if (hasPicture()) {
            @if (row().showUserData) {
                <ion-avatar core-user-avatar [user]="author()" />
            } @else {
                <span class="addon-messages-avatar-room"></span>
            }
        }
        <div class="addon-messages-bubble" [class.addon-messages-tail]="row().showTail">
            @if (hasPicture() && row().showUserData) {
                <strong class="addon-messages-author" dir="auto">{{ author()?.fullname }}</strong>
            } @else {
                <span class="addon-messages-heard">{{ isMine() ? ('addon.messages.you' | translate) : author()?.fullname }}</span>
            }
            <div class="addon-messages-content">
                <core-format-text [text]="row().message.text" [siteId]="siteId()" [drawings]="false" />
                <span class="addon-messages-state">
                    @if (row().message.pending) {
                        <core-icon [name]="row().message.sending ? 'time-outline' : 'cloud-upload-outline'" />
                        <span [class.core-visually-hidden]="row().message.sending">
                            {{
                                (row().message.sending ? 'core.sending' : ('core.waitstobesent' | coreUnsent: 'AddonMessages'))
                                    | translate
                            }}
                        </span>
                    } @else {
                        {{ row().message.timecreated | coreFormatDate: 'core.strftimetime' }}
                    }
                </span>
            </div>
        </div>
        @if (canDelete() && !row().message.sending) {
            <ion-button fill="clear" color="danger" [attr.aria-label]="'core.delete' | translate" (click)="delete.emit()">
                <core-icon slot="icon-only" name="trash-outline" />
            </ion-button>
        }
    `,
    styleUrl: './message.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    host: {
        '[class.addon-message-mine]': 'isMine()',
        '[class.addon-message-not-mine]': '!isMine()',
        '[class.addon-messages-first]': 'row().showUserData',
    },
    imports: [
        CoreFormatDatePipe,
        CoreFormatTextDirective,
        CoreIconComponent,
        CoreUnsentPipe,
        CoreUserAvatarComponent,
        IonAvatar,
        IonButton,
        TranslatePipe,
    ],
})
export class AddonMessagesMessageComponent {
    readonly row = input.required<AddonMessagesRow>();
    readonly siteId = input.required<string>();
    readonly isMine = input(false);
    readonly author = input<AddonMessagesMember>();
    /** Whether several people write here, so that each message says whose it is. */
    readonly isGroup = input(false);
    readonly canDelete = input(false);
    readonly delete = output<void>();

    protected readonly hasPicture = computed(() => this.isGroup() && !this.isMine());
}
