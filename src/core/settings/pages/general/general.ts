import { ChangeDetectionStrategy, Component, inject, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonToggle } from '@ionic/angular/ion-toggle';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreConfigConstants } from '@configconstants';
import { CoreScreen } from '@navigation/screen';
import { CoreHeaderComponent } from '@components/header/header';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CorePushNotificationsProvider } from '@core/pushnotifications/providers/pushnotifications';
import { CoreConfigProvider } from '@providers/config';
import { CoreEventsProvider } from '@providers/events';
import { CoreLangProvider } from '@providers/lang';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreConstants } from '@singletons/constants';

import { CoreColorScheme, CoreSettingsHelper } from '../../providers/settings-helper';

/** The size of the app's text, in pixels, where the device changes nothing. */
const TEXT_SIZE = 16;

/** Language, text size, colours and the like. Each change counts at once. */
@Component({
    selector: 'page-core-settings-general',
    templateUrl: './general.html',
    styleUrl: './general.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreHeaderComponent, CoreLoadingComponent, IonContent, IonToggle, TranslatePipe],
})
export class CoreSettingsGeneralPage {
    private readonly config = inject(CoreConfigProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly lang = inject(CoreLangProvider);
    private readonly pushNotifications = inject(CorePushNotificationsProvider);
    private readonly settings = inject(CoreSettingsHelper);
    private readonly screen = new CoreScreen();

    /** Before all is read, what somebody changes would show as it was. */
    protected readonly loaded = signal(false);
    protected readonly languages = Object.entries(CoreConfigConstants.languages)
        .map(([code, name]) => ({ code, name }))
        .sort((a, b) => a.name.localeCompare(b.name));
    protected readonly selectedLanguage = signal('');

    protected readonly fontSizes = CoreConfigConstants.font_sizes.map((size) => ({
        size,
        style: Math.round((TEXT_SIZE * size) / CoreConfigConstants.font_sizes[0]),
    }));
    protected readonly selectedFontSize = signal(CoreConfigConstants.font_sizes[0]);

    protected readonly colorSchemes: readonly CoreColorScheme[] = CoreConfigConstants.forceColorScheme
        ? []
        : this.settings.isColorSchemeDisabledInSite()
          ? ['light']
          : this.settings.getAllowedColorSchemes();
    protected readonly selectedScheme = signal<CoreColorScheme>('light');

    protected readonly rteSupported = this.domUtils.isRichTextEditorSupported();
    protected readonly richTextEditor = signal(true);
    protected readonly debugDisplay = signal(false);
    protected readonly analyticsSupported = !!CoreConfigConstants.enableanalytics;
    protected readonly analyticsEnabled = signal(true);

    constructor() {
        void Promise.allSettled([
            this.lang.getCurrentLanguage().then((code) => this.selectedLanguage.set(code)),
            this.read(CoreConstants.SETTINGS_FONT_SIZE, this.selectedFontSize, Number),
            this.read(CoreConstants.SETTINGS_RICH_TEXT_EDITOR, this.richTextEditor, Boolean),
            this.read(CoreConstants.SETTINGS_DEBUG_DISPLAY, this.debugDisplay, Boolean),
            this.read(CoreConstants.SETTINGS_ANALYTICS_ENABLED, this.analyticsEnabled, Boolean),
            this.colorSchemes.length > 1 &&
                this.read(CoreConstants.SETTINGS_COLOR_SCHEME, this.selectedScheme, (scheme) => scheme as CoreColorScheme),
        ]).then(() => this.loaded.set(true));
    }

    protected async changeLanguage(code: string): Promise<void> {
        const before = this.selectedLanguage();
        this.selectedLanguage.set(code);
        try {
            await this.lang.changeCurrentLanguage(code);
            this.events.trigger(CoreEventsProvider.LANGUAGE_CHANGED, code);
        } catch (error) {
            this.selectedLanguage.set(before);
            this.screen.showError(error, 'core.settings.errorlanguage');
        }
    }

    protected changeFontSize(size: number): void {
        this.selectedFontSize.set(size);
        this.settings.setFontSize(size);
        void this.config.set(CoreConstants.SETTINGS_FONT_SIZE, size);
    }

    protected changeColorScheme(scheme: CoreColorScheme): void {
        this.selectedScheme.set(scheme);
        this.settings.setColorScheme(scheme);
        void this.config.set(CoreConstants.SETTINGS_COLOR_SCHEME, scheme);
    }

    protected changeRichTextEditor(isOn: boolean): void {
        this.richTextEditor.set(isOn);
        void this.config.set(CoreConstants.SETTINGS_RICH_TEXT_EDITOR, isOn ? 1 : 0);
    }

    protected changeDebugDisplay(isOn: boolean): void {
        this.debugDisplay.set(isOn);
        this.domUtils.debugDisplay = isOn;
        void this.config.set(CoreConstants.SETTINGS_DEBUG_DISPLAY, isOn ? 1 : 0);
    }

    protected async changeAnalytics(isOn: boolean): Promise<void> {
        this.analyticsEnabled.set(isOn);
        await this.pushNotifications.enableAnalytics(isOn);
        await this.config.set(CoreConstants.SETTINGS_ANALYTICS_ENABLED, isOn ? 1 : 0);
    }

    private async read<Value>(name: string, shown: { (): Value; set(value: Value): void }, convert: (stored: unknown) => Value) {
        shown.set(convert(await this.config.get<unknown>(name, shown())));
    }
}
