import { ChangeDetectionStrategy, Component, inject, input, OnInit, signal } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { TranslatePipe } from '@ngx-translate/core';

import type { CoreListPart } from '@classes/paged-list';
import { CoreContentComponent } from '@components/content/content';
import { CoreHeaderComponent } from '@components/header/header';
import { CoreInfiniteLoadingComponent } from '@components/infinite-loading/infinite-loading';
import { CoreLongListComponent } from '@components/long-list/long-list';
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
        CoreContentComponent,
        CoreHeaderComponent,
        CoreInfiniteLoadingComponent,
        CoreLongListComponent,
        CoreNamePipe,
        IonAvatar,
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
