import { ChangeDetectionStrategy, Component, inject, input, OnInit, signal } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';
import { CoreInfiniteLoadingComponent } from '@components/infinite-loading/infinite-loading';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreRefresherComponent } from '@components/refresher/refresher';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreModalRef } from '@navigation/modals';
import { CoreScreen } from '@navigation/screen';
import { CoreSitesProvider } from '@providers/sites';

import { AddonMessagesGroupPictureComponent } from '../../components/group-picture/group-picture';
import { AddonMessagesPagedPeople } from '../../components/people-list/paged-people';
import { AddonMessagesRowComponent } from '../../components/row/row';
import { AddonMessagesProvider } from '../../providers/messages';
import type { AddonMessagesConversation } from '../../providers/records';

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
        CoreFormatTextDirective,
        CoreIconComponent,
        CoreInfiniteLoadingComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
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
    protected readonly screen = new CoreScreen();
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();

    protected readonly members = new AddonMessagesPagedPeople(this.screen, {
        read: async (first) => {
            const { members, canLoadMore } = await this.messages.getConversationMembers(
                this.conversationId(),
                first,
                undefined,
                undefined,
                this.siteId,
            );

            return { people: members, canLoadMore };
        },
        errorMessage: ERROR,
    });

    ngOnInit(): void {
        void this.fetchData();
    }

    async fetchData(): Promise<void> {
        const conversation = this.messages.getConversation(this.conversationId(), {
            includePrivacyInfo: true,
            messageLimit: 0,
            siteId: this.siteId,
        });
        const [read] = await Promise.allSettled([conversation, this.members.load(true)]);
        if (read.status === 'fulfilled') {
            this.conversation.set(read.value);
        } else if (!this.members.loadMoreError()) {
            this.screen.showError(read.reason, ERROR);
        }
    }

    async refreshData(): Promise<void> {
        await Promise.allSettled([
            this.messages.invalidateConversation(this.conversationId(), this.siteId),
            this.messages.invalidateConversationMembers(this.conversationId(), this.siteId),
        ]);
        await this.fetchData();
    }

    closeModal(userId?: number): void {
        void this.modal.dismiss(userId);
    }
}
