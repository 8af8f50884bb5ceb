import { ChangeDetectionStrategy, Component, inject, signal, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreHeaderComponent } from '@components/header/header';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreSplitViewComponent } from '@components/split-view/split-view';
import { CoreTabComponent } from '@components/tabs/tab';
import { CoreTabsComponent } from '@components/tabs/tabs';
import { NavController } from '@navigation/nav-controller';
import { CoreScreen } from '@navigation/screen';
import { CoreSitesProvider } from '@providers/sites';

import { AddonMessagesConfirmedContactsComponent } from '../../components/confirmed-contacts/confirmed-contacts';
import { AddonMessagesContactRequestsComponent } from '../../components/contact-requests/contact-requests';
import type { AddonMessagesSelectedUser } from '../../components/people-list/people-choice';
import { AddonMessagesProvider } from '../../providers/messages';

/** The user's contacts, and who asks to become one. */
@Component({
    selector: 'page-addon-messages-contacts',
    template: `
        <core-header [heading]="'addon.messages.contacts' | translate">
            <ion-button end [attr.aria-label]="'addon.messages.findpeople' | translate" (click)="openSearch()">
                <core-icon slot="icon-only" name="search" />
            </ion-button>
        </core-header>
        <core-split-view>
            <core-tabs>
                <core-tab [title]="'addon.messages.contacts' | translate">
                    <ng-template>
                        <addon-messages-confirmed-contacts (onUserSelected)="openConversation($event)" />
                    </ng-template>
                </core-tab>
                <core-tab [title]="'addon.messages.requests' | translate" [badge]="requestsCount() || ''">
                    <ng-template>
                        <addon-messages-contact-requests (onUserSelected)="openConversation($event)" />
                    </ng-template>
                </core-tab>
            </core-tabs>
        </core-split-view>
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        AddonMessagesConfirmedContactsComponent,
        AddonMessagesContactRequestsComponent,
        CoreHeaderComponent,
        CoreIconComponent,
        CoreSplitViewComponent,
        CoreTabComponent,
        CoreTabsComponent,
        IonButton,
        TranslatePipe,
    ],
})
export class AddonMessagesContactsPage {
    protected readonly requestsCount = signal(0);

    /** Whether the user has chosen somebody. A list that comes later opens nobody in their place. */
    private hasChosen = false;
    private readonly messages = inject(AddonMessagesProvider);
    private readonly nav = inject(NavController);
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly splitView = viewChild.required(CoreSplitViewComponent);

    constructor() {
        new CoreScreen().on(
            AddonMessagesProvider.CONTACT_REQUESTS_COUNT_EVENT,
            ({ count }) => this.requestsCount.set(count),
            this.siteId,
        );
        void this.messages.refreshContactRequestsCount(this.siteId).catch(() => undefined);
    }

    protected openConversation({ userId, onInit }: AddonMessagesSelectedUser): void {
        // Who turns a phone later has opened nothing: what opened by itself would count as read.
        if (!onInit || (!this.hasChosen && this.splitView().isOn())) {
            this.hasChosen ||= !onInit;
            void this.splitView().push('AddonMessagesDiscussionPage', { userId });
        }
    }

    protected openSearch(): void {
        void this.nav.push('AddonMessagesSearchPage');
    }
}
