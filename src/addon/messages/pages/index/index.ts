import { ChangeDetectionStrategy, Component, inject, input, linkedSignal, signal, viewChild } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreHeaderComponent } from '@components/header/header';
import { CoreSplitViewComponent } from '@components/split-view/split-view';
import { CoreTabComponent } from '@components/tabs/tab';
import { CoreTabsComponent } from '@components/tabs/tabs';
import { CorePages } from '@navigation/pages';
import { CoreScreen } from '@navigation/screen';
import { CoreSitesProvider } from '@providers/sites';

import { AddonMessagesContactsComponent } from '../../components/contacts/contacts';
import { AddonMessagesDiscussionsComponent } from '../../components/discussions/discussions';
import { AddonMessagesProvider } from '../../providers/messages';

/** Messages and contacts on sites that know only messages from one person to another. */
@Component({
    selector: 'page-addon-messages-index',
    template: `
        <core-header [heading]="'addon.messages.messages' | translate" />
        <core-split-view [first]="firstUserId()" (openFirst)="openDiscussion($event)">
            <core-tabs>
                <core-tab [title]="'addon.messages.messages' | translate" icon="chatbubbles">
                    <ng-template><addon-messages-discussions [discussionUserId]="shownUserId()" /></ng-template>
                </core-tab>
                <core-tab [title]="'addon.messages.contacts' | translate" icon="person">
                    <ng-template><addon-messages-contacts [discussionUserId]="shownUserId()" /></ng-template>
                </core-tab>
            </core-tabs>
        </core-split-view>
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        AddonMessagesContactsComponent,
        AddonMessagesDiscussionsComponent,
        CoreHeaderComponent,
        CoreSplitViewComponent,
        CoreTabComponent,
        CoreTabsComponent,
        TranslatePipe,
    ],
})
export class AddonMessagesIndexPage {
    /** The user whose discussion to open at once. */
    readonly discussionUserId = input<number>();

    /** Whose discussion is open. */
    protected readonly shownUserId = linkedSignal(() => this.discussionUserId());

    /** Whose discussion to open if there is room beside the list. */
    protected readonly firstUserId = signal<number | undefined>(undefined);
    private readonly splitView = viewChild.required(CoreSplitViewComponent);

    constructor() {
        void inject(CorePages).loadAhead('AddonMessagesDiscussionPage');
        new CoreScreen().on(
            AddonMessagesProvider.SPLIT_VIEW_LOAD_EVENT,
            ({ discussion, onlyWithSplitView }) => {
                if (onlyWithSplitView) {
                    this.firstUserId.set(discussion);
                } else {
                    this.openDiscussion(discussion);
                }
            },
            inject(CoreSitesProvider).getCurrentSiteId(),
        );
    }

    protected openDiscussion(userId: number): void {
        this.shownUserId.set(userId);
        void this.splitView().push('AddonMessagesDiscussionPage', { userId });
    }
}
