import { computed, Directive, ElementRef, inject, input, linkedSignal, OnInit, ViewContainerRef } from '@angular/core';
import { defineCustomElement } from '@ionic/core/components/ion-avatar.js';

import { CoreScreen } from '@navigation/screen';
import { flag, flagOnByDefault } from '@components/flag';
import { injectOpeningNav } from '@components/split-view/split-view-ref';
import { CoreAppProvider } from '@providers/app';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreUserAvatarPictureComponent } from './picture';

/** What lists and answers of a site call the same things of a person. */
export interface CoreUserAvatarUser {
    id?: number;
    userid?: number;
    courseid?: number;
    fullname?: string;
    userfullname?: string;
    profileimageurl?: string;
    userprofileimageurl?: string;
    userpictureurl?: string;
    profileimageurlsmall?: string;
    urls?: { profileimage?: string };
    isonline?: boolean | number;
    /** Seconds. */
    lastaccess?: number;
}

/** How long after their last access people count as online, in milliseconds. */
const ONLINE_TIME = 300000;

/**
 * Shows the picture of a person in the toolkit's avatar, and opens their profile. It stands beside the toolkit's own component on
 * the element, so it is a directive that puts its content there. Rows of long lists have it on a plain element, which is made faster.
 */
@Directive({ selector: '[core-user-avatar]' })
export class CoreUserAvatarComponent implements OnInit {
    /** Whatever record of the person the screen holds; what is given below comes first. */
    readonly user = input<object | null>();
    readonly profileUrl = input<string>();
    readonly linkProfile = input(true, { transform: flagOnByDefault });
    readonly fullname = input<string>();
    readonly userId = input<number>();
    /** The course in whose context the profile opens. */
    readonly courseId = input<number>();
    /** Whether to show that the person is online. */
    readonly checkOnline = input(false, { transform: flag });
    /** The address of a small image shown with the picture. */
    readonly extraIcon = input<string>();

    readonly avatarUrl = linkedSignal(() => {
        const { profileimageurl, userprofileimageurl, userpictureurl, profileimageurlsmall, urls } = this.record();
        const url =
            this.profileUrl() ||
            profileimageurl ||
            userprofileimageurl ||
            userpictureurl ||
            profileimageurlsmall ||
            urls?.profileimage;

        return typeof url === 'string' ? url : undefined;
    });
    readonly name = computed(() => this.fullname() || this.record().fullname || this.record().userfullname || '');
    readonly profileId = computed(() => this.userId() || this.record().userid || this.record().id);
    readonly opensProfile = computed(() => this.linkProfile() && !!this.profileId());
    readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();

    private readonly record = computed((): CoreUserAvatarUser => this.user() ?? {});
    private readonly app = inject(CoreAppProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly container = inject(ViewContainerRef);
    private readonly getNav = injectOpeningNav();

    constructor() {
        new CoreScreen().on(
            'CoreUserProfilePictureUpdated',
            ({ userId, picture }) => {
                if (Number(userId) === Number(this.profileId())) {
                    this.avatarUrl.set(picture);
                }
            },
            this.siteId,
        );
    }

    ngOnInit(): void {
        defineCustomElement();
        const picture = this.container.createComponent(CoreUserAvatarPictureComponent);
        picture.setInput('avatar', this);
        this.host.prepend(picture.location.nativeElement);
    }

    isOnline(): boolean {
        const { isonline, lastaccess } = this.record();
        if (!this.checkOnline() || this.utils.isFalseOrZero(isonline)) {
            return false;
        }

        return lastaccess ? lastaccess * 1000 >= Date.now() - ONLINE_TIME : !!isonline && this.app.isOnline();
    }

    /** A tap that opens nothing is left to the row around it. */
    gotoProfile(event: Event): void {
        if (this.opensProfile() && !event.defaultPrevented) {
            event.preventDefault();
            event.stopPropagation();
            const courseId = this.courseId() || this.record().courseid;
            void this.getNav()?.push('CoreUserProfilePage', { userId: this.profileId(), courseId });
        }
    }
}
