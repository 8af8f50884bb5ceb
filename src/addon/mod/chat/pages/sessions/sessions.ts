import { ChangeDetectionStrategy, Component, inject, input, OnInit, signal, viewChild } from '@angular/core';
import { IonToggle } from '@ionic/angular/ion-toggle';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreContentComponent } from '@components/content/content';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreHeaderComponent } from '@components/header/header';
import { CoreSplitViewComponent } from '@components/split-view/split-view';
import { CoreGroupChoiceComponent } from '@core/activity/components/group-choice/group-choice';
import { CoreGroupInfo, CoreGroupsProvider } from '@core/course/providers/groups';
import { CorePageContent } from '@navigation/page-content';
import { CoreDurationPipe } from '@pipes/duration';
import { CoreFormatDatePipe } from '@pipes/format-date';
import { CoreSitesProvider } from '@providers/sites';

import { AddonModChatProvider } from '../../providers/chat';
import type { AddonModChatSession } from '../../providers/records';

/** From how many on not all names are shown at once, and how many then. */
const MANY = 5;
const FEW = 3;

/** Of which group sessions are listed, and whether also those in which only one talked. */
interface Choice {
    groupId: number;
    showAll: boolean;
}

/** What was read for one choice. */
interface Listed extends Choice {
    groupInfo: CoreGroupInfo;
    sessions: AddonModChatSession[];
}

/** The talks of a chat in the past. What was said in one opens beside the list. */
@Component({
    selector: 'page-addon-mod-chat-sessions',
    templateUrl: './sessions.html',
    styleUrl: './sessions.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreContentComponent,
        CoreDurationPipe,
        CoreEmptyBoxComponent,
        CoreFormatDatePipe,
        CoreGroupChoiceComponent,
        CoreHeaderComponent,
        CoreSplitViewComponent,
        IonToggle,
        TranslatePipe,
    ],
})
export class AddonModChatSessionsPage implements OnInit {
    readonly courseId = input.required<number>();
    readonly cmId = input.required<number>();
    readonly chatId = input.required<number>();

    protected readonly choice = signal<Choice>({ groupId: 0, showAll: false });
    /** The one that was opened last, and the group under which it was listed. */
    protected readonly selected = signal<{ start: number; groupId: number } | undefined>(undefined);
    /** Those whose names are all shown. */
    protected readonly expanded = signal<ReadonlySet<number>>(new Set());

    private readonly chat = inject(AddonModChatProvider);
    private readonly groups = inject(CoreGroupsProvider);
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly splitView = viewChild.required(CoreSplitViewComponent);

    protected readonly content = new CorePageContent(
        () => this.readSessions(),
        'core.errorloadingcontent',
        () =>
            Promise.all([
                this.groups.invalidateActivityGroupInfo(this.cmId(), undefined, this.siteId),
                this.chat.records.invalidateAnswers(this.chatId(), this.siteId),
            ]),
    );

    ngOnInit(): Promise<void> {
        return this.content.load();
    }

    protected async choose(changes: Partial<Choice>): Promise<void> {
        const choice = { ...this.choice(), ...changes };
        this.choice.set(choice);
        await this.content.load();
        const listed = this.content.value();
        if (listed && choice === this.choice()) {
            // If it could not be read, what was listed before still is.
            this.choice.set({ groupId: listed.groupId, showAll: listed.showAll });
        }
    }

    protected openSession(session: AddonModChatSession): void {
        const { sessionstart: sessionStart, sessionend: sessionEnd } = session;
        // That of the list, though another one may be on its way.
        const { groupId } = this.content.value()!;
        this.selected.set({ start: sessionStart, groupId });
        void this.splitView().push('AddonModChatSessionMessagesPage', {
            courseId: this.courseId(),
            chatId: this.chatId(),
            cmId: this.cmId(),
            groupId,
            sessionStart,
            sessionEnd,
        });
    }

    protected isSelected({ sessionstart }: AddonModChatSession): boolean {
        return this.selected()?.start === sessionstart && this.selected()?.groupId === this.content.value()?.groupId;
    }

    protected getNames({ sessionstart, sessionusers }: AddonModChatSession): (string | undefined)[] {
        const isShort = sessionusers.length >= MANY && !this.expanded().has(sessionstart);

        return sessionusers.slice(0, isShort ? FEW : Infinity).map(({ userfullname }) => userfullname);
    }

    protected showAllNames({ sessionstart }: AddonModChatSession): void {
        this.expanded.update((expanded) => new Set([...expanded, sessionstart]));
    }

    private async readSessions(): Promise<Listed> {
        const { siteId } = this;
        const cmId = this.cmId();
        const { groupId: chosenId, showAll } = this.choice();
        const groupInfo = await this.groups.getActivityGroupInfo(cmId, false, undefined, siteId);
        const groupId = this.groups.validateGroupId(chosenId, groupInfo);
        const sessions = await this.chat.getSessions(this.chatId(), groupId, showAll, { cmId, siteId });
        await Promise.all(
            sessions
                .flatMap(({ sessionusers }) => sessionusers)
                .filter(({ userfullname }) => !userfullname)
                .map(async (user) => (user.userfullname = await this.chat.getUserName(user.userid, this.courseId(), siteId))),
        );

        return { groupInfo, groupId, showAll, sessions };
    }
}
