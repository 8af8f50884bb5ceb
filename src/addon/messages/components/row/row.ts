import { ChangeDetectionStrategy, Component, computed, inject, input, output } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';
import { CoreUserAvatarComponent } from '@components/user-avatar/user-avatar';
import { CoreDateDayOrTimePipe } from '@pipes/date-day-or-time';
import { CoreUnsentPipe } from '@pipes/unsent';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { readFlag } from '@singletons/flag';

import type { AddonMessagesMember } from '../../providers/records';
import { AddonMessagesGroupPictureComponent } from '../group-picture/group-picture';
import { AddonMessagesMarkedTextComponent } from '../marked-text/marked-text';

/** A person or a conversation in a list, with what was said last. */
@Component({
    selector: 'addon-messages-row',
    templateUrl: './row.html',
    styleUrl: './row.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        AddonMessagesGroupPictureComponent,
        AddonMessagesMarkedTextComponent,
        CoreDateDayOrTimePipe,
        CoreIconComponent,
        CoreUnsentPipe,
        CoreUserAvatarComponent,
        IonAvatar,
        IonBadge,
        IonItem,
        IonLabel,
        TranslatePipe,
    ],
})
export class AddonMessagesRowComponent {
    readonly name = input.required<string>();
    /** Whose picture to show; without a person it is the one of a group. */
    readonly person = input<Partial<AddonMessagesMember>>();
    readonly image = input<string | null>();
    /** HTML of a message. */
    readonly message = input<string | null>();
    /** Words to mark in what is shown. */
    readonly searched = input('');
    /** Who wrote it, where that is not the person shown. */
    readonly writer = input<string>();
    readonly isOwnMessage = input(false, { transform: readFlag });
    /** Whether the message still waits to be sent. */
    readonly isPending = input(false, { transform: readFlag });
    /** Seconds. */
    readonly date = input<number | null>();
    readonly isUnread = input(false, { transform: readFlag });
    readonly unreadCount = input<number | null>();
    readonly isMuted = input(false, { transform: readFlag });
    readonly isBlocked = input(false, { transform: readFlag });
    /** Whether it is the one that stands open beside the list. */
    readonly isSelected = input(false, { transform: readFlag });
    readonly choose = output<void>();

    /** Names of groups may hold entities and languages, as sites write them. */
    protected readonly title = computed(() => (this.person() ? this.name() : this.textUtils.readName(this.name())));
    protected readonly text = computed(() => this.textUtils.toLine(this.message() ?? ''));
    private readonly textUtils = inject(CoreTextUtilsProvider);
}
