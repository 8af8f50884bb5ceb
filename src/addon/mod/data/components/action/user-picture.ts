import { ChangeDetectionStrategy, Component, effect, inject, input, signal, untracked } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';

import { CoreUserAvatarComponent } from '@components/user-avatar/user-avatar';
import { CoreUserProvider } from '@core/user/providers/user';
import { CoreSitesProvider } from '@providers/sites';

/** The picture of who made an entry, which does not come with the entry. */
@Component({
    selector: 'addon-mod-data-user-picture',
    template: `
        <ion-avatar core-user-avatar [userId]="userId()" [fullname]="fullname()" [profileUrl]="url()" [courseId]="courseId()" />
    `,
    styles: 'ion-avatar { display: inline-block; width: 40px; height: 40px; vertical-align: middle; }',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreUserAvatarComponent, IonAvatar],
})
export class AddonModDataUserPictureComponent {
    readonly userId = input.required<number>();
    readonly fullname = input<string>();
    readonly courseId = input<number>();

    protected readonly url = signal<string | undefined>(undefined);

    constructor() {
        const users = inject(CoreUserProvider);
        const siteId = inject(CoreSitesProvider).getCurrentSiteId();
        effect(() => {
            const [userId, courseId] = [this.userId(), this.courseId()];
            untracked(() => {
                users.getProfile(userId, courseId, true, siteId).then(
                    ({ profileimageurl }) => userId === this.userId() && this.url.set(profileimageurl),
                    () => undefined,
                );
            });
        });
    }
}
