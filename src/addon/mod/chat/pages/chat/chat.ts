import {
    ChangeDetectionStrategy,
    Component,
    computed,
    effect,
    ElementRef,
    inject,
    input,
    OnInit,
    signal,
    viewChild,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreHeaderComponent } from '@components/header/header';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreSendMessageFormComponent } from '@components/send-message-form/send-message-form';
import { CoreEditorMessageDraft } from '@core/editor/classes/message-draft';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreModals } from '@navigation/modals';
import { CoreContentScreen } from '@navigation/screen';
import { CoreTextUtilsProvider } from '@providers/utils/text';

import { AddonModChatRoom } from '../../classes/room';
import { AddonModChatMessagesComponent } from '../../components/messages/messages';

/** How near the end counts as there, in pixels. */
const NEAR = 40;

/** A chat that is under way. */
@Component({
    selector: 'page-addon-mod-chat-chat',
    templateUrl: './chat.html',
    styleUrl: './chat.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        AddonModChatMessagesComponent,
        CoreEmptyBoxComponent,
        CoreFormatTextDirective,
        CoreHeaderComponent,
        CoreIconComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreSendMessageFormComponent,
        IonButton,
        IonContent,
        IonFooter,
        TranslatePipe,
    ],
})
export class AddonModChatChatPage implements OnInit {
    readonly chatId = input.required<number>();
    readonly courseId = input.required<number>();
    readonly cmId = input.required<number>();
    readonly title = input('');

    protected readonly room = new AddonModChatRoom(() => ({ chatId: this.chatId(), courseId: this.courseId() }));
    protected readonly screen = new CoreContentScreen(() => undefined);
    protected readonly loaded = signal(false);
    /** What is being written. Nothing that happens in the chat touches it. */
    protected readonly draft = new CoreEditorMessageDraft(this.room.siteId);
    /** Whether something was said further down than the user is looking. */
    protected readonly hasHidden = signal(false);
    protected readonly refusal = computed(() => {
        const refusal = this.room.refusal();
        const own = refusal && this.textUtils.getErrorMessageFromError(refusal);

        return own || this.translate.instant('addon.mod_chat.errorwhileretrievingmessages');
    });

    private readonly modals = inject(CoreModals);
    private readonly scroller = viewChild<ElementRef<HTMLElement>>('scroller');
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly translate = inject(TranslateService);

    constructor() {
        let count = 0;
        effect(() => {
            const { length } = this.room.messages();
            if (length > count && !this.isAtEnd()) {
                this.hasHidden.set(true);
            }
            count = length;
        });
    }

    ngOnInit(): Promise<void> {
        void this.draft.restore('module', this.cmId());

        return this.open();
    }

    protected async open(): Promise<void> {
        try {
            await this.room.open();
            this.screen.loadError.set('');
        } catch (error) {
            this.screen.showLoadError(error, 'addon.mod_chat.errorwhileconnecting');
        }
        this.loaded.set(true);
    }

    protected async sendMessage(html: string, beep: number | string = 0): Promise<void> {
        this.scrollToEnd();
        try {
            await (beep ? this.room.send(html, beep) : this.draft.sendUnstored(html, () => this.room.send(html)));
        } catch (error) {
            this.screen.showError(error, 'addon.mod_chat.errorwhilesendingmessage');
        }
    }

    protected async showChatUsers(): Promise<void> {
        const result = await this.modals.open(
            'AddonModChatUsersPage',
            { sessionId: this.room.sessionId, cmId: this.cmId(), courseId: this.courseId() },
            { lateral: true },
        );
        if (result?.talkTo) {
            this.draft.text.update((text) => `To ${result.talkTo}: ${text ?? ''}`);
        } else if (result?.beepTo) {
            await this.sendMessage('', result.beepTo);
        }
    }

    protected scrolled(): void {
        if (this.isAtEnd()) {
            this.hasHidden.set(false);
        }
    }

    protected scrollToEnd(): void {
        this.scroller()?.nativeElement.scrollTo({ top: 0 });
    }

    /** The list grows upwards from its end, where its place is 0. */
    private isAtEnd(): boolean {
        return Math.abs(this.scroller()?.nativeElement.scrollTop ?? 0) < NEAR;
    }
}
