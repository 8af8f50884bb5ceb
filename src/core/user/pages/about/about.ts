import { ChangeDetectionStrategy, Component, computed, inject, input, OnInit, signal } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonListHeader } from '@ionic/angular/ion-list-header';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CorePageComponent } from '@components/page/page';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreLinkDirective } from '@directives/link';
import { toPageState } from '@navigation/page-content';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreUserProfileFieldComponent } from '../../components/profile-field/profile-field';
import { CoreUserProfile } from '../../providers/records';
import { CoreUserProfileFieldDelegate } from '../../providers/profile-field-delegate';
import { CoreUserProvider } from '../../providers/user';
import { CoreUserHelperProvider } from '../../providers/user-helper';

/** How to reach a user, and what they say of themselves. */
@Component({
    selector: 'page-core-user-about',
    templateUrl: './about.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreEmptyBoxComponent,
        CoreFormatTextDirective,
        CoreLinkDirective,
        CorePageComponent,
        CoreUserProfileFieldComponent,
        IonItem,
        IonLabel,
        IonList,
        IonListHeader,
        TranslatePipe,
    ],
})
export class CoreUserAboutPage implements OnInit {
    readonly userId = input.required({ transform: Number });
    readonly courseId = input<number | undefined>();

    protected readonly user = signal<Partial<CoreUserProfile>>({});
    protected readonly userLoaded = signal(false);
    /** With a street the whole address is one line, which leads to a map. */
    protected readonly address = computed(() => {
        const { address, city, country } = this.user();

        return address ? this.userHelper.formatAddress(address, city, country) : '';
    });
    protected readonly encodedAddress = computed(() => this.textUtils.buildAddressURL(this.address()));
    protected readonly hasContact = computed(() => {
        const { email, phone1, phone2, city, country, address } = this.user();

        return !!(email || phone1 || phone2 || city || country || address);
    });
    protected readonly hasDetails = computed(() => {
        const { url, interests } = this.user();

        return !!(url || interests || this.customFields().length);
    });
    /** Those of a type that the app can show. */
    protected readonly customFields = computed(() =>
        (this.user().customfields ?? []).filter((field) => this.profileFields.canShow(field)),
    );
    /** Users type what they like there: only a web page is opened. */
    protected readonly webPage = computed(() => {
        const { url = '' } = this.user();

        return /^https?:\/\//i.test(url) ? url : undefined;
    });

    private readonly events = inject(CoreEventsProvider);
    private readonly profileFields = inject(CoreUserProfileFieldDelegate);
    private readonly screen = new CoreContentScreen(() => this.fetchUser());
    protected readonly content = toPageState(this.screen, this.userLoaded, () => this.refreshUser());
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly userHelper = inject(CoreUserHelperProvider);
    private readonly users = inject(CoreUserProvider);
    private readonly utils = inject(CoreUtilsProvider);

    async ngOnInit(): Promise<void> {
        await this.fetchUser();
        this.userLoaded.set(true);
    }

    async refreshUser(): Promise<void> {
        await this.utils.ignoreErrors(this.users.invalidateUserCache(this.userId(), this.siteId));
        await this.fetchUser();
        const user = this.user();
        this.events.trigger(
            CoreUserProvider.PROFILE_REFRESHED,
            { courseId: this.courseId(), userId: this.userId(), user: user.id ? (user as CoreUserProfile) : undefined },
            this.siteId,
        );
    }

    @CoreReads()
    private async fetchUser(): Promise<void> {
        try {
            this.user.set(await this.users.getProfile(this.userId(), this.courseId(), false, this.siteId));
            this.screen.loadError.set('');
        } catch (error) {
            this.screen.showLoadError(error, 'core.user.errorloaduser', !!this.user().id);
        }
    }
}
