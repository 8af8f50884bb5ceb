import {
    ChangeDetectionStrategy,
    Component,
    computed,
    DestroyRef,
    ElementRef,
    inject,
    input,
    OnInit,
    signal,
    viewChild,
} from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreEditorMessageDraft } from '@core/editor/classes/message-draft';
import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreContextMenuComponent } from '@components/context-menu/context-menu';
import { CoreContextMenuItemComponent } from '@components/context-menu/context-menu-item';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreRefusedWorkComponent } from '@components/refused-work/refused-work';
import { CoreSendMessageFormComponent } from '@components/send-message-form/send-message-form';
import { CoreSplitViewRef, injectOpeningNav } from '@components/split-view/split-view-ref';
import { CoreUserAvatarComponent } from '@components/user-avatar/user-avatar';
import { CoreModals } from '@navigation/modals';
import { NAV_PAGE, NavController } from '@navigation/nav-controller';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreAppProvider } from '@providers/app';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonMessagesOpenConversation } from '../../classes/open-conversation';
import { AddonMessagesShownMessage } from '../../classes/timeline';
import { AddonMessagesGroupPictureComponent } from '../../components/group-picture/group-picture';
import { onNews } from '../../components/news';
import { AddonMessagesProvider } from '../../providers/messages';
import { AddonMessagesSyncProvider } from '../../providers/messages-sync';
import { AddonMessagesConversationActions } from './actions';
import { AddonMessagesMessageListComponent } from './message-list';

/** A conversation: what was said, and where the user writes. */
@Component({
    selector: 'page-addon-messages-discussion',
    templateUrl: './discussion.html',
    styleUrl: './discussion.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        AddonMessagesGroupPictureComponent,
        AddonMessagesMessageListComponent,
        CoreBackButtonComponent,
        CoreContextMenuComponent,
        CoreContextMenuItemComponent,
        CoreEmptyBoxComponent,
        CoreIconComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreRefusedWorkComponent,
        CoreSendMessageFormComponent,
        CoreUserAvatarComponent,
        IonAvatar,
        IonButton,
        IonButtons,
        IonContent,
        IonFooter,
        IonHeader,
        IonTitle,
        IonToolbar,
        TranslatePipe,
    ],
})
export class AddonMessagesDiscussionPage implements OnInit {
    readonly conversationId = input<number>();
    /** The one to talk to, where no conversation is given. */
    readonly userId = input<number>();
    /** Whether the keyboard opens at once. */
    readonly showKeyboard = input<boolean>();

    protected readonly component = AddonMessagesSyncProvider.COMPONENT;
    protected readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    protected readonly talk = new AddonMessagesOpenConversation(this.siteId, () => this.isSeen());
    protected readonly actions = new AddonMessagesConversationActions(
        this.siteId,
        this.talk.conversation,
        this.talk.otherMember,
        (change) => this.talk.conversation.update((conversation) => conversation && { ...conversation, ...change }),
    );
    protected readonly canMute = inject(AddonMessagesProvider).isMuteConversationEnabled();
    protected readonly isLoaded = signal(false);
    protected readonly screen = new CoreContentScreen(() => this.talk.takeOver());
    protected readonly loadMoreError = signal(false);
    protected readonly draft = new CoreEditorMessageDraft(this.siteId);
    protected readonly isDeleting = signal(false);
    protected readonly canDelete = computed(() => this.talk.timeline.messages().some(({ sending }) => !sending));
    protected readonly hasInfo = signal(true);

    private readonly app = inject(CoreAppProvider);
    private readonly destroyRef = inject(DestroyRef);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly list = viewChild(AddonMessagesMessageListComponent);
    private readonly messages = inject(AddonMessagesProvider);
    private readonly modals = inject(CoreModals);
    private readonly nav = inject(NavController);
    private readonly getOpeningNav = injectOpeningNav();
    private readonly page = inject(NAV_PAGE);
    private readonly splitView = inject(CoreSplitViewRef, { optional: true });
    private readonly translate = inject(TranslateService);
    private readonly utils = inject(CoreUtilsProvider);
    private isLeft = false;

    constructor() {
        onNews(this.siteId, () => this.look());
    }

    async ngOnInit(): Promise<void> {
        const pages = this.nav.pages();
        this.hasInfo.set(pages[pages.indexOf(this.page) - 1]?.name !== 'CoreUserProfilePage');
        this.screen.on(
            AddonMessagesSyncProvider.AUTO_SYNCED,
            ({ conversationId, userId }) => {
                if (userId && userId === this.talk.userId() && !this.talk.conversation()) {
                    // They may have a conversation now.
                    void this.load();
                } else if (this.talk.isAbout(conversationId, userId)) {
                    void this.talk.refresh();
                }
            },
            this.siteId,
        );
        this.screen.on(
            AddonMessagesProvider.MEMBER_INFO_CHANGED_EVENT,
            ({ userId }) => {
                if (this.talk.members().has(userId) || this.talk.otherMember()?.id === userId) {
                    void this.load();
                }
            },
            this.siteId,
        );
        this.poll();

        if (await this.talk.showStored(this.conversationId(), this.userId())) {
            this.isLoaded.set(true);
        }
        void this.restoreDraft();
        await this.load();
        await this.restoreDraft();
    }

    ionViewDidEnter(): void {
        if (this.isLeft) {
            void this.draft.takeBack();
        }
        this.isLeft = false;
        if (this.isLoaded()) {
            void this.talk.refresh();
        }
    }

    ionViewWillLeave(): void {
        this.draft.leave();
    }

    ionViewDidLeave(): void {
        this.isLeft = true;
    }

    @CoreReads()
    protected async load(): Promise<void> {
        try {
            await this.talk.load();
            this.screen.loadError.set('');
        } catch (error) {
            const hasMessages = this.talk.timeline.messages().length > 0;
            // Without a connection, what is shown will do.
            if (!hasMessages || this.utils.isWebServiceError(error)) {
                this.screen.showLoadError(error, 'addon.messages.errorwhileretrievingmessages', hasMessages);
            }
        }
        this.isLoaded.set(true);
    }

    @CoreReads()
    protected async loadPrevious(complete: () => void): Promise<void> {
        this.loadMoreError.set(false);
        try {
            await this.talk.loadOlder();
        } catch (error) {
            this.loadMoreError.set(true);
            this.screen.showError(error, 'addon.messages.errorwhileretrievingmessages');
        }
        complete();
    }

    protected async sendMessage(html: string): Promise<void> {
        this.isDeleting.set(false);
        this.talk.readMarks.unreadFrom.set(undefined);
        this.list()?.scrollToEnd();
        try {
            await this.talk.send(html, this.draft);
        } catch (error) {
            this.app.closeKeyboard();
            this.screen.showError(error, 'addon.messages.messagenotsent');
        }
    }

    protected async deleteMessage(message: AddonMessagesShownMessage): Promise<void> {
        const canDeleteForAll = !!this.talk.conversation()?.candeletemessagesforallusers && !message.pending;
        const isPlain = message.pending || canDeleteForAll || this.talk.isSelf();
        const label = this.translate.instant('addon.messages.deleteforeveryone');
        const inputs = [{ type: 'checkbox' as const, name: 'deleteforall', checked: false, value: true, label }];
        try {
            const answer = await this.domUtils.showDeleteConfirm<boolean[] | undefined>(
                isPlain ? 'addon.messages.deletemessagesure' : 'addon.messages.deletemessageconfirmation',
                {},
                canDeleteForAll ? { inputs } : {},
            );
            const loading = this.domUtils.showModalLoading('core.deleting', true);
            try {
                await this.messages.deleteMessage(message, !!answer?.length);
                this.talk.remove(message);
            } finally {
                void loading.dismiss();
            }
        } catch (error) {
            this.screen.showFailedChange(error, 'addon.messages.errordeletemessage');
        }
    }

    protected async deleteConversation(): Promise<void> {
        if (await this.actions.deleteConversation()) {
            this.isDeleting.set(false);
            this.talk.clear();
        }
    }

    /** Who is in the group, or the profile of the other user. */
    protected async viewInfo(): Promise<void> {
        if (!this.talk.isGroup()) {
            await this.getOpeningNav()?.push('CoreUserProfilePage', { userId: this.talk.userId()! });

            return;
        }
        const conversationId = this.talk.conversation()!.id;
        const userId = await this.modals.open('AddonMessagesConversationInfoPage', { conversationId });
        if (!userId) {
            return;
        }
        if (this.splitView) {
            this.events.trigger(AddonMessagesProvider.OPEN_CONVERSATION_EVENT, { userId }, this.siteId);
        } else {
            await this.nav.push('AddonMessagesDiscussionPage', { userId });
        }
    }

    private restoreDraft(): Promise<void> {
        return this.talk.isGroup()
            ? this.draft.restore('conversation', this.talk.conversation()?.id)
            : this.draft.restore('user', this.talk.userId());
    }

    /** Looks for what is new while somebody is looking. */
    private readonly look = (): void => {
        if (this.canLook()) {
            void this.talk.lookForNews();
        }
    };

    private canLook(): boolean {
        return this.isLoaded() && this.isSeen();
    }

    /** Nobody tells a page that it is left if another tab is chosen while it still comes in. */
    private isSeen(): boolean {
        return !this.isLeft && document.visibilityState === 'visible' && this.element.getClientRects().length > 0;
    }

    private poll(): void {
        const timer = setInterval(() => this.canLook() && void this.talk.refresh(), AddonMessagesProvider.POLL_INTERVAL);
        document.addEventListener('visibilitychange', this.look);
        this.destroyRef.onDestroy(() => {
            clearInterval(timer);
            document.removeEventListener('visibilitychange', this.look);
        });
    }
}
