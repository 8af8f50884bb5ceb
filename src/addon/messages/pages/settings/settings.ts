import { ChangeDetectionStrategy, Component, computed, inject, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonToggle } from '@ionic/angular/ion-toggle';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreHeaderComponent } from '@components/header/header';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreNoticesPermissionComponent } from '@components/notices-permission/notices-permission';
import { CoreRefresherComponent } from '@components/refresher/refresher';
import { CoreUserProvider } from '@core/user/providers/user';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreAppProvider } from '@providers/app';
import { CoreConfigProvider } from '@providers/config';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreConstants } from '@singletons/constants';

import { AddonMessagesProvider } from '../../providers/messages';
import type {
    AddonMessagesPreferences,
    AddonMessagesPreferencesNotification,
    AddonMessagesPreferencesProcessor,
} from '../../providers/records';

type State = 'loggedin' | 'loggedoff';
type Preferences = { type: string; value: string | number }[];

/** Who may write to the user, how the user is told, and whether Enter sends. Each change goes to the site at once. */
@Component({
    selector: 'page-addon-messages-settings',
    templateUrl: './settings.html',
    styleUrl: './settings.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreHeaderComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreNoticesPermissionComponent,
        CoreRefresherComponent,
        IonContent,
        IonToggle,
        TranslatePipe,
    ],
})
export class AddonMessagesSettingsPage {
    protected readonly preferences = signal<AddonMessagesPreferences | undefined>(undefined);
    protected readonly preferencesLoaded = signal(false);
    protected readonly contactablePrivacy = signal(0);
    protected readonly sendOnEnter = signal(false);
    /** The keys of the notifications whose preferences are on their way to the site. */
    protected readonly updating = signal<ReadonlySet<string>>(new Set());

    private readonly app = inject(CoreAppProvider);
    private readonly config = inject(CoreConfigProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly messages = inject(AddonMessagesProvider);
    protected readonly screen = new CoreContentScreen(() => this.fetchPreferences());
    private readonly site = inject(CoreSitesProvider).getCurrentSite()!;
    private readonly users = inject(CoreUserProvider);
    private readonly utils = inject(CoreUtilsProvider);
    /** Grows with each change, so that what the site said before it is not shown after it. */
    private changes = 0;

    /** Whether there are three answers to who may write to the user. Older sites know two. */
    protected readonly advancedContactable = this.site.isVersionGreaterEqualThan('3.6');
    /** With conversations there is one switch for each way to be told; else one for each state of being logged in. */
    protected readonly states: readonly (State | undefined)[] = this.messages.isGroupMessagingEnabled()
        ? [undefined]
        : ['loggedin', 'loggedoff'];
    protected readonly isDesktop = !this.app.isHandheld();
    protected readonly isMac = this.app.isMac();
    protected readonly privacyChoices = [
        ...(this.site.canUseAdvancedFeature('messagingallusers')
            ? [{ value: AddonMessagesProvider.MESSAGE_PRIVACY_SITE, label: 'addon.messages.contactableprivacy_site' }]
            : []),
        { value: AddonMessagesProvider.MESSAGE_PRIVACY_COURSEMEMBER, label: 'addon.messages.contactableprivacy_coursemember' },
        { value: AddonMessagesProvider.MESSAGE_PRIVACY_ONLYCONTACTS, label: 'addon.messages.contactableprivacy_onlycontacts' },
    ];
    protected readonly notifications = computed(() =>
        (this.preferences()?.components ?? [])
            .flatMap(({ notifications }) => notifications)
            .filter(({ preferencekey }) => this.states[0] || preferencekey === AddonMessagesProvider.NOTIFICATION_PREFERENCES_KEY)
            // Newer sites may know no such states any more. What they have in their place can be changed there.
            .filter(({ processors }) => processors.every(({ loggedin, loggedoff }) => loggedin && loggedoff)),
    );

    constructor() {
        void this.config
            .get<number | boolean>(CoreConstants.SETTINGS_SEND_ON_ENTER, this.isDesktop)
            .then((value) => this.sendOnEnter.set(!!value));
        void this.fetchPreferences();
    }

    @CoreReads()
    async fetchPreferences(): Promise<void> {
        const { changes } = this;
        try {
            const preferences = await this.messages.getMessagePreferences(this.site.getId());
            if (changes === this.changes) {
                this.preferences.set(preferences);
                this.screen.loadError.set('');
                this.contactablePrivacy.set(Number(preferences.blocknoncontacts));
            }
        } catch (error) {
            this.screen.showLoadError(error, 'core.unexpectederror', !!this.preferences());
        }
        this.preferencesLoaded.set(true);
    }

    async refreshPreferences(): Promise<void> {
        await this.utils.ignoreErrors(this.messages.invalidateMessagePreferences(this.site.getId()));
        await this.fetchPreferences();
    }

    async saveContactablePrivacy(value: number): Promise<void> {
        const previous = this.contactablePrivacy();
        if (value === previous) {
            return;
        }
        this.contactablePrivacy.set(value);
        const loading = this.domUtils.showModalLoading('core.sending', true);
        await this.save(
            () => [{ type: 'message_blocknoncontacts', value }],
            () => this.contactablePrivacy.set(previous),
        );
        loading.dismiss();
    }

    /** @param state Which state of being logged in the switch is for; both if absent. */
    async changePreference(
        { preferencekey }: AddonMessagesPreferencesNotification,
        { name, loggedin, loggedoff }: AddonMessagesPreferencesProcessor,
        isOn: boolean,
        state?: State,
    ): Promise<void> {
        const states: State[] = state ? [state] : ['loggedin', 'loggedoff'];
        this.setChecked(preferencekey, name, Object.fromEntries(states.map((each) => [each, isOn])));

        this.updating.update((keys) => new Set([...keys, preferencekey]));
        const saving = this.save(
            async () => {
                // The site takes the ways all together. Those that the user leaves alone stay as they are there now.
                const { OnlyNetwork } = CoreSitesReadingStrategy;
                const current = await this.messages.getMessagePreferences(this.site.getId(), OnlyNetwork);
                const ways = current.components
                    .flatMap(({ notifications }) => notifications)
                    .find((kind) => kind.preferencekey === preferencekey)!.processors;

                return states.map((each) => {
                    const chosen = ways.filter((way) => (way.name === name ? isOn : way[each].checked));

                    return {
                        type: `${preferencekey}_${ways[0][each].name}`,
                        value: chosen.map((way) => way.name).join(',') || 'none',
                    };
                });
            },
            () => this.setChecked(preferencekey, name, { loggedin: loggedin.checked, loggedoff: loggedoff.checked }),
        );
        await this.domUtils.explainSilence(saving);
        this.updating.update((keys) => new Set([...keys].filter((key) => key !== preferencekey)));
    }

    async sendOnEnterChanged(sendOnEnter: boolean): Promise<void> {
        this.sendOnEnter.set(sendOnEnter);
        await this.config.set(CoreConstants.SETTINGS_SEND_ON_ENTER, sendOnEnter ? 1 : 0);
        this.events.trigger(CoreEventsProvider.SEND_ON_ENTER_CHANGED, { sendOnEnter }, this.site.getId());
    }

    protected isChecked(processor: AddonMessagesPreferencesProcessor, state?: State): boolean {
        return state ? processor[state].checked : processor.loggedin.checked || processor.loggedoff.checked;
    }

    /** Changes preferences of the user on the site. */
    private async save(getPreferences: () => Preferences | Promise<Preferences>, undo: () => void): Promise<void> {
        const siteId = this.site.getId();
        const change = ++this.changes;
        try {
            await this.users.updateUserPreferences(await getPreferences(), undefined, undefined, siteId);
        } catch (error) {
            undo();
            // Also when the user has left meanwhile: the change is lost.
            void this.domUtils.showErrorModalDefault(error, 'core.unexpectederror', true);

            return;
        }
        if (change === this.changes) {
            void this.refreshPreferences();
        }
    }

    private setChecked(preferenceKey: string, processorName: string, checked: Partial<Record<State, boolean>>): void {
        this.preferences.update((shown) => {
            const changed = structuredClone(shown);
            const processor = changed?.components
                .flatMap(({ notifications }) => notifications)
                .find(({ preferencekey }) => preferencekey === preferenceKey)
                ?.processors.find(({ name }) => name === processorName);
            if (processor) {
                processor.loggedin.checked = checked.loggedin ?? processor.loggedin.checked;
                processor.loggedoff.checked = checked.loggedoff ?? processor.loggedoff.checked;
            }

            return changed;
        });
    }
}
