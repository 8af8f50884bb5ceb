import { ChangeDetectionStrategy, Component, inject, input, OnInit, signal } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';

import type { CoreListPart } from '@classes/paged-list';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreInfiniteLoadingComponent } from '@components/infinite-loading/infinite-loading';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreLongListComponent } from '@components/long-list/long-list';
import { CoreRefresherComponent } from '@components/refresher/refresher';
import { CoreListContent } from '@navigation/list-content';
import { CoreModalRef } from '@navigation/modals';
import { CoreNamePipe } from '@pipes/name';
import { CoreScreen } from '@navigation/screen';
import { CoreSitesProvider } from '@providers/sites';

import { AddonMessagesGroupPictureComponent } from '../../components/group-picture/group-picture';
import { AddonMessagesRowComponent } from '../../components/row/row';
import { AddonMessagesProvider } from '../../providers/messages';
import type { AddonMessagesConversation, AddonMessagesMember } from '../../providers/records';

const ERROR = 'addon.messages.errorwhileretrievingmembers';

/** Who talks in a group. Hands back the id of the member whom the user chose, to write to them alone. */
@Component({
    selector: 'page-addon-messages-conversation-info',
    templateUrl: './conversation-info.html',
    styleUrl: './conversation-info.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        AddonMessagesGroupPictureComponent,
        AddonMessagesRowComponent,
        CoreIconComponent,
        CoreInfiniteLoadingComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreLongListComponent,
        CoreNamePipe,
        CoreRefresherComponent,
        IonAvatar,
        IonButton,
        IonButtons,
        IonContent,
        IonHeader,
        IonTitle,
        IonToolbar,
        TranslatePipe,
    ],
})
export class AddonMessagesConversationInfoPage implements OnInit {
    readonly conversationId = input.required<number>();
    readonly modal = inject<CoreModalRef<number>>(CoreModalRef);

    protected readonly conversation = signal<AddonMessagesConversation | undefined>(undefined);

    private readonly messages = inject(AddonMessagesProvider);
    private readonly screen = new CoreScreen();
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();

    protected readonly members = new CoreListContent<AddonMessagesMember>(
        ({ from }) => this.readPart(from),
        ({ id }) => id,
        ERROR,
        () => this.invalidate(),
    );

    ngOnInit(): void {
        void this.members.load();
    }

    closeModal(userId?: number): void {
        void this.modal.dismiss(userId);
    }

    /** With the first members comes what the group is. */
    private async readPart(from: number): Promise<CoreListPart<AddonMessagesMember>> {
        const [conversation, members] = await Promise.allSettled([
            from ? this.conversation() : this.readConversation(),
            this.messages.getConversationMembers(this.conversationId(), from, undefined, undefined, this.siteId),
        ]);
        if (members.status === 'rejected') {
            throw members.reason;
        }
        if (conversation.status === 'fulfilled') {
            this.conversation.set(conversation.value);
        } else {
            this.screen.showError(conversation.reason, ERROR);
        }

        return { entries: members.value.members, canLoadMore: members.value.canLoadMore };
    }

    private readConversation(): Promise<AddonMessagesConversation> {
        const options = { includePrivacyInfo: true, messageLimit: 0, siteId: this.siteId };

        return this.messages.getConversation(this.conversationId(), options);
    }

    private invalidate(): Promise<unknown> {
        return Promise.allSettled([
            this.messages.invalidateConversation(this.conversationId(), this.siteId),
            this.messages.invalidateConversationMembers(this.conversationId(), this.siteId),
        ]);
    }
}
