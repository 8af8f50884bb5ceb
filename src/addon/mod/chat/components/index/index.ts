import { ChangeDetectionStrategy, Component, computed, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreSiteClock } from '@providers/site-clock';

import { CoreIconComponent } from '@components/icon/icon';
import { injectOpeningNav } from '@components/split-view/split-view-ref';
import { CoreCourseModuleMainActivityComponent } from '@core/activity/classes/module-main-activity-component';
import { CoreCourseActivityComponent } from '@core/activity/components/activity/activity';
import { CoreFormatDatePipe } from '@pipes/format-date';

import { AddonModChatProvider } from '../../providers/chat';
import type { AddonModChatChat } from '../../providers/records';

/** The way into a chat, and to what was said there before. */
@Component({
    selector: 'addon-mod-chat-index',
    template: `
        <core-course-activity [screen]="this">
            <div class="addon-chat-ways">
                @if (nextTime(); as time) {
                    <p>{{ 'addon.mod_chat.chattime' | translate: { $a: time * 1000 | coreFormatDate } }}</p>
                }
                <ion-button expand="block" [disabled]="!isOnline() || !activity()" (click)="enterChat()">
                    <core-icon slot="start" name="chatbubbles-outline" />{{ 'addon.mod_chat.enterchat' | translate }}
                </ion-button>
                @if (!isOnline()) {
                    <p>{{ 'addon.mod_chat.mustbeonline' | translate }}</p>
                }
                @if (hasSessions()) {
                    <ion-button expand="block" fill="outline" [disabled]="!activity()" (click)="viewSessions()">
                        <core-icon slot="start" name="time-outline" />{{ 'addon.mod_chat.viewreport' | translate }}
                    </ion-button>
                }
            </div>
        </core-course-activity>
    `,
    styles: `
        .addon-chat-ways {
            max-width: 400px;
            margin: 0 auto;
            padding: var(--core-space-4);

            p {
                margin: var(--core-space-2) 0;
                color: var(--core-text-quiet);
                text-align: center;
            }

            ion-button {
                margin-block: var(--core-space-3);
            }
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreCourseActivityComponent, CoreFormatDatePipe, CoreIconComponent, IonButton, TranslatePipe],
})
export class AddonModChatIndexComponent extends CoreCourseModuleMainActivityComponent<AddonModChatChat> {
    private readonly chat = inject(AddonModChatProvider);
    private readonly getNav = injectOpeningNav();
    protected readonly records = this.chat.records;
    protected readonly offlineWork = undefined;

    /** What a site has no function for would wait to be sent for good. */
    private readonly canLogView = this.sitesProvider.wsAvailableInCurrentSite('mod_chat_view_chat');
    protected readonly hasSessions = signal(false);
    /** When people are to meet, if the site says so. */
    protected readonly nextTime = computed(() => {
        const { schedule, chattime = 0 } = this.activity() ?? {};

        return schedule && chattime > CoreSiteClock.instance.getLastSecond(this.siteId) ? chattime : undefined;
    });

    protected async loadActivity(): Promise<void> {
        this.hasSessions.set(await this.chat.areSessionsAvailable(this.siteId));
    }

    protected override getOpening({ chattime }: AddonModChatChat): number | undefined {
        return chattime;
    }

    protected override isSeen(): boolean {
        return this.canLogView;
    }

    protected override async logActivityView(id: number, name: string): Promise<void> {
        if (this.canLogView) {
            await super.logActivityView(id, name);
        }
    }

    protected enterChat(): void {
        const { id, name } = this.activity()!;
        const title = name ?? this.module()!.name;
        void this.getNav()?.push('AddonModChatChatPage', {
            chatId: id,
            courseId: this.courseId(),
            title,
            cmId: this.module()!.id,
        });
    }

    protected viewSessions(): void {
        void this.getNav()?.push('AddonModChatSessionsPage', {
            courseId: this.courseId(),
            cmId: this.module()!.id,
            chatId: this.activity()!.id,
        });
    }
}
