import { ChangeDetectionStrategy, Component, computed, DestroyRef, inject, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonToggle } from '@ionic/angular/ion-toggle';
import { TranslatePipe } from '@ngx-translate/core';

import { AddonMessageOutputDelegate, AddonMessageOutputHandlerData } from '@addon/messageoutput/providers/delegate';
import { CoreError } from '@classes/error';
import { CoreContextMenuComponent } from '@components/context-menu/context-menu';
import { CoreContextMenuItemComponent } from '@components/context-menu/context-menu-item';
import { CoreHeaderComponent } from '@components/header/header';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreNoticesPermissionComponent } from '@components/notices-permission/notices-permission';
import { CoreRefresherComponent } from '@components/refresher/refresher';
import { CoreSettingsHelper } from '@core/settings/providers/settings-helper';
import { CoreUserProvider } from '@core/user/providers/user';
import { NavController } from '@navigation/nav-controller';
import { pageNamed } from '@navigation/pages';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreConfigProvider } from '@providers/config';
import { CoreEventsProvider } from '@providers/events';
import { CoreLocalNotificationsProvider } from '@providers/local-notifications';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreConstants } from '@singletons/constants';

import { AddonNotificationsProvider } from '../../providers/notifications';
import {
    AddonNotificationsPreferenceKind,
    AddonNotificationsPreferences,
    AddonNotificationsState,
} from '../../providers/records';

/** The way to this device, which people expect to set here first. */
const MOBILE_PROCESSOR = 'airnotifier';
/** After this many milliseconds without another change, the site is asked what it made of them. */
const REREAD_DELAY = 5000;

/** What the user wants to be told, and how: each switch is sent to the site at once. */
@Component({
    selector: 'page-addon-notifications-settings',
    templateUrl: './settings.html',
    styleUrl: './settings.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreContextMenuComponent,
        CoreContextMenuItemComponent,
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
export class AddonNotificationsSettingsPage {
    protected readonly states: readonly AddonNotificationsState[] = ['loggedin', 'loggedoff'];
    protected readonly preferences = signal<AddonNotificationsPreferences | undefined>(undefined);
    protected readonly preferencesLoaded = signal(false);
    protected readonly currentProcessor = signal('');
    protected readonly processorHandlers = signal<readonly AddonMessageOutputHandlerData[]>([]);
    protected readonly notificationSound = signal(true);
    /** The names of the preferences that are on their way to the site. */
    protected readonly updating = signal<ReadonlySet<string>>(new Set());
    protected readonly enableall = computed(() => !this.preferences()?.disableall);
    protected readonly components = computed(() =>
        this.settingsHelper.getProcessorComponents(this.currentProcessor(), this.preferences()?.components ?? []),
    );

    private readonly config = inject(CoreConfigProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly localNotifications = inject(CoreLocalNotificationsProvider);
    private readonly messageOutput = inject(AddonMessageOutputDelegate);
    private readonly nav = inject(NavController);
    private readonly notifications = inject(AddonNotificationsProvider);
    protected readonly screen = new CoreContentScreen(() => this.fetchPreferences());
    private readonly settingsHelper = inject(CoreSettingsHelper);
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly users = inject(CoreUserProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private rereadTimer?: ReturnType<typeof setTimeout>;
    /** Grows with each change, so that what the site said before it is not shown after it. */
    private changes = 0;

    protected readonly notifPrefsEnabled = this.notifications.isNotificationPreferencesEnabled();
    protected readonly canChangeSound = this.localNotifications.canDisableSound();

    constructor() {
        if (this.notifPrefsEnabled) {
            void this.fetchPreferences();
        }
        if (this.canChangeSound) {
            void this.config
                .get<number>(CoreConstants.SETTINGS_NOTIFICATION_SOUND, 1)
                .then((sound) => this.notificationSound.set(!!sound));
        }
        inject(DestroyRef).onDestroy(() => clearTimeout(this.rereadTimer));
    }

    @CoreReads()
    async fetchPreferences(): Promise<void> {
        const { changes } = this;
        try {
            const preferences = await this.notifications.getNotificationPreferences(this.siteId);
            if (changes !== this.changes) {
                // Once the change is on the site, it is asked again.
                return;
            }
            const processor = this.settingsHelper.getProcessor(
                preferences.processors,
                this.currentProcessor() || MOBILE_PROCESSOR,
            );
            if (!processor) {
                throw new CoreError('No processor found');
            }
            this.currentProcessor.set(processor.name);
            this.preferences.set(preferences);
            this.screen.loadError.set('');
            this.processorHandlers.set(
                preferences.processors
                    .filter(({ hassettings, name }) => hassettings && this.messageOutput.hasHandler(name, true))
                    .flatMap((supported) => this.messageOutput.getDisplayData(supported) ?? []),
            );
        } catch (error) {
            this.screen.showLoadError(error, 'core.unexpectederror', !!this.preferences());
        }
        this.preferencesLoaded.set(true);
    }

    async refreshPreferences(): Promise<void> {
        await this.utils.ignoreErrors(this.notifications.invalidateNotificationPreferences(this.siteId));
        await this.fetchPreferences();
    }

    loadProcessor(name: string): void {
        this.currentProcessor.set(name);
    }

    /** Sends on which ways a kind of notification comes to the user in one state: the one shown, as it is now, and the others. */
    async changePreference(
        { preferencekey }: AddonNotificationsPreferenceKind,
        state: AddonNotificationsState,
        checked: boolean,
    ): Promise<void> {
        const processorName = this.currentProcessor();
        const change = (isChecked: boolean) => (preferences: AddonNotificationsPreferences) => {
            findProcessors(preferences, preferencekey)
                .filter(({ name }) => name === processorName)
                .forEach((processor) => (processor[state].checked = isChecked));
        };
        this.changeShown(change(checked));

        const shown = findProcessors(this.preferences(), preferencekey);
        const name = `${preferencekey}_${shown.find((processor) => processor.name === processorName)?.[state].name}`;
        this.setUpdating(name, true);
        try {
            // The site takes the ways all together. Those that the user leaves alone stay as they are there now.
            const current = await this.domUtils.explainSilence(
                this.notifications.getNotificationPreferences(this.siteId, CoreSitesReadingStrategy.OnlyNetwork),
            );
            change(checked)(current);
            const value = findProcessors(current, preferencekey)
                .filter((processor) => processor[state].checked)
                .map((processor) => processor.name);
            await this.domUtils.explainSilence(this.users.updateUserPreference(name, value.join(',') || 'none', this.siteId));
            await this.keep(change(checked));
        } catch (error) {
            this.changeShown(change(!checked));
            // Also when the user has left meanwhile: the change is lost.
            void this.domUtils.showErrorModalDefault(error, 'core.unexpectederror', true);
        }
        this.setUpdating(name, false);
    }

    /** Switches everything off, or on again. */
    async enableAll(enable: boolean): Promise<void> {
        const change = (isEnabled: boolean) => (preferences: AddonNotificationsPreferences) => {
            preferences.disableall = !isEnabled;
        };
        this.changeShown(change(enable));
        const loading = this.domUtils.showModalLoading('core.sending', true);
        try {
            await this.users.updateUserPreferences([], !enable, undefined, this.siteId);
            await this.keep(change(enable));
        } catch (error) {
            this.changeShown(change(!enable));
            this.screen.showFailedChange(error, 'core.errorchange');
        } finally {
            loading.dismiss();
        }
    }

    async changeNotificationSound(enabled: boolean): Promise<void> {
        this.notificationSound.set(enabled);
        await this.utils.ignoreErrors(this.config.set(CoreConstants.SETTINGS_NOTIFICATION_SOUND, enabled ? 1 : 0));
        this.events.trigger(CoreEventsProvider.NOTIFICATION_SOUND_CHANGED, { enabled }, this.siteId);
        await this.utils.ignoreErrors(this.localNotifications.rescheduleAll());
    }

    protected openProcessor({ page, pageParams }: AddonMessageOutputHandlerData): void {
        void this.nav.push(pageNamed(page), pageParams);
    }

    /** Enters what the site took into its stored answer, and asks it again later. */
    private async keep(change: (preferences: AddonNotificationsPreferences) => void): Promise<void> {
        this.changes++;
        await this.utils.ignoreErrors(this.notifications.changeStoredPreferences(change, this.siteId));
        this.updatePreferencesAfterDelay();
    }

    private updatePreferencesAfterDelay(): void {
        clearTimeout(this.rereadTimer);
        if (this.screen.isGone) {
            return;
        }
        this.rereadTimer = setTimeout(() => {
            // An answer from before a change would put its switch back.
            if (this.updating().size) {
                this.updatePreferencesAfterDelay();
            } else {
                void this.refreshPreferences();
            }
        }, REREAD_DELAY);
    }

    private changeShown(change: (preferences: AddonNotificationsPreferences) => void): void {
        this.changes++;
        this.preferences.update((shown) => {
            const changed = structuredClone(shown);
            if (changed) {
                change(changed);
            }

            return changed;
        });
    }

    private setUpdating(name: string, isUpdating: boolean): void {
        this.updating.update((names) => new Set([...names].filter((other) => other !== name).concat(isUpdating ? name : [])));
    }
}

function findProcessors(preferences: AddonNotificationsPreferences | undefined, preferenceKey: string) {
    return (
        preferences?.components
            .flatMap(({ notifications }) => notifications)
            .find(({ preferencekey }) => preferencekey === preferenceKey)?.processors ?? []
    );
}
