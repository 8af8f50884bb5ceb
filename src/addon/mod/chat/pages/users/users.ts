import { ChangeDetectionStrategy, Component, DestroyRef, inject, input, OnInit, signal } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreContentComponent } from '@components/content/content';
import { CoreHeaderComponent } from '@components/header/header';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreUserAvatarComponent } from '@components/user-avatar/user-avatar';
import { DeviceNetwork } from '@device/network';
import { CoreModalRef } from '@navigation/modals';
import { CorePageContent } from '@navigation/page-content';
import { CoreAppProvider } from '@providers/app';
import { CoreSitesProvider } from '@providers/sites';

import { AddonModChatProvider } from '../../providers/chat';
import type { AddonModChatUser } from '../../providers/records';

/** What the user wants of somebody. */
export interface AddonModChatUsersResult {
    /** The name of whom to talk to. */
    talkTo?: string;
    /** The id of whom to beep. */
    beepTo?: number | string;
}

/** Who is in the chat. */
@Component({
    selector: 'page-addon-mod-chat-users',
    templateUrl: './users.html',
    styleUrl: './users.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreContentComponent,
        CoreHeaderComponent,
        CoreIconComponent,
        CoreUserAvatarComponent,
        IonAvatar,
        IonButton,
        TranslatePipe,
    ],
})
export class AddonModChatUsersPage implements OnInit {
    readonly sessionId = input.required<string>();
    readonly cmId = input.required<number>();
    readonly courseId = input<number>();
    readonly modal = inject<CoreModalRef<AddonModChatUsersResult>>(CoreModalRef);

    protected readonly isOnline = signal(false);

    private readonly chat = inject(AddonModChatProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly siteId = this.sites.getCurrentSiteId();
    private readonly currentUserId = this.sites.getCurrentSiteUserId();

    protected readonly content = new CorePageContent(
        () => this.chat.getChatUsers(this.sessionId(), { cmId: this.cmId(), siteId: this.siteId }),
        'addon.mod_chat.errorwhilegettingchatusers',
    );

    constructor() {
        const app = inject(CoreAppProvider);
        this.isOnline.set(app.isOnline());
        const network = inject(DeviceNetwork)
            .onchange()
            .subscribe(() => this.isOnline.set(app.isOnline()));
        inject(DestroyRef).onDestroy(() => network.unsubscribe());
    }

    ngOnInit(): Promise<void> {
        return this.content.load();
    }

    protected canAddress({ id }: AddonModChatUser): boolean {
        return this.isOnline() && String(id) !== String(this.currentUserId);
    }
}
