/*
 * Makes the settings pages known to the navigation, adds two entries to the main menu and has the
 * stored text size and colours applied. All of this happens in the constructor of the module, so
 * it takes effect when Angular creates the module.
 */
import { inject, NgModule } from '@angular/core';

import { CorePages } from '@navigation/pages';
import { CoreMainMenuDelegate } from '@core/mainmenu/providers/delegate';

import { CoreSettingsHelper } from './providers/settings-helper';

/**
 * The dynamic imports keep the code of a page out of the start of the app until its loader is
 * called. The menu entries below name their pages by these keys, so both must change together.
 */
const PAGES = {
    CoreAppSettingsPage: () => import('./pages/app/app').then((m) => m.CoreAppSettingsPage),
    CoreSettingsAboutPage: () => import('./pages/about/about').then((m) => m.CoreSettingsAboutPage),
    CoreSettingsDeviceInfoPage: () => import('./pages/device-info/device-info').then((m) => m.CoreSettingsDeviceInfoPage),
    CoreSettingsGeneralPage: () => import('./pages/general/general').then((m) => m.CoreSettingsGeneralPage),
    CoreSettingsLicensesPage: () => import('./pages/licenses/licenses').then((m) => m.CoreSettingsLicensesPage),
    CoreSettingsSpaceUsagePage: () => import('./pages/space-usage/space-usage').then((m) => m.CoreSettingsSpaceUsagePage),
    CoreSettingsSynchronizationPage: () =>
        import('./pages/synchronization/synchronization').then((m) => m.CoreSettingsSynchronizationPage),
    CoreSitePreferencesPage: () => import('./pages/site-preferences/site-preferences').then((m) => m.CoreSitePreferencesPage),
};

/**
 * Merges the keys and loaders into the interface of the navigation, so the types follow the map
 * without a second list.
 */
declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

@NgModule()
export class CoreSettingsModule {
    constructor() {
        inject(CorePages).register(PAGES);
        const mainMenu = inject(CoreMainMenuDelegate);
        mainMenu.registerHandler({
            name: 'CoreSitePreferences',
            priority: 30,
            isEnabled: () => true,
            getDisplayData: () => ({
                icon: 'options-outline',
                title: 'core.settings.preferences',
                page: 'CoreSitePreferencesPage',
                onlyInMore: true,
            }),
        });
        mainMenu.registerHandler({
            name: 'CoreAppSettings',
            priority: 10,
            isEnabled: () => true,
            getDisplayData: () => ({
                icon: 'settings-outline',
                title: 'core.settings.appsettings',
                page: 'CoreAppSettingsPage',
                onlyInMore: true,
            }),
        });
        // Nothing waits for this: size and colours are read from the configuration asynchronously
        // and take effect after the constructor has ended.
        inject(CoreSettingsHelper).initDomSettings();
    }
}
