import { ChangeDetectionStrategy, Component, inject, input, OnInit, signal } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';

import { CoreUserAvatarComponent } from '@components/user-avatar/user-avatar';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreUserProfile } from '../../providers/records';
import { CoreUserProvider } from '../../providers/user';

/** Says whose grades, badges or the like a page shows. Nobody is told so of their own. */
@Component({
    selector: 'core-user-heading',
    template: `
        @if (user(); as user) {
            <ion-item class="core-page" lines="full">
                <ion-avatar slot="start" core-user-avatar [user]="user" [courseId]="courseId()" />
                <ion-label class="ion-text-wrap">
                    <h2 dir="auto">{{ user.fullname }}</h2>
                </ion-label>
            </ion-item>
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreUserAvatarComponent, IonAvatar, IonItem, IonLabel],
})
export class CoreUserHeadingComponent implements OnInit {
    /** The current user when absent. */
    readonly userId = input<number>();
    readonly courseId = input<number>();

    protected readonly user = signal<CoreUserProfile | undefined>(undefined);

    private readonly sites = inject(CoreSitesProvider);
    private readonly users = inject(CoreUserProvider);
    private readonly utils = inject(CoreUtilsProvider);
    protected readonly screen = new CoreContentScreen(() => this.load());

    ngOnInit(): Promise<void> {
        return this.load();
    }

    @CoreReads()
    private async load(): Promise<void> {
        const userId = Number(this.userId());
        if (userId && userId !== this.sites.getCurrentSiteUserId()) {
            this.user.set(await this.utils.ignoreErrors(this.users.getProfile(userId, this.courseId(), true)));
        }
    }
}
