import { inject, Service, signal } from '@angular/core';
import { Platform } from '@ionic/angular/platform';
import { TranslateService } from '@ngx-translate/core';
import dayjs from 'dayjs';
import { firstValueFrom } from 'rxjs';

import { CoreConfigConstants } from '@configconstants';
import { DeviceGlobalization } from '@device/globalization';
import { keepTrying } from '@singletons/fetch-once';

import { CoreAppProvider } from './app';
import { CoreConfigProvider } from './config';
import { dateLocales } from './lang-locales';
import { CoreLangLayer, CoreLangTable, CoreLangTables, FALLBACK_LANGUAGE } from './lang-tables';

const CURRENT_LANGUAGE_SETTING = 'current_language';

/** Starts of keys as sites may still write them, each tested on the result of the one before. */
const renamedKeys: [oldStart: string, newStart: string][] = [
    ['bv.core', 'core'],
    ['bv.', 'core.'],
    ['bva.', 'addon.'],
    ['core.sidemenu', 'core.mainmenu'],
    ['addon.grades', 'core.grades'],
    ['addon.participants', 'core.user'],
];

/** The codes under which the app may have the language of a device, the best one first. */
function listCodes(tag: string): string[] {
    const preferred = tag.toLowerCase();
    const [language] = preferred.split('-');
    const isLatin = /\b(latn|me)\b/.test(preferred);
    const isTraditional = /\b(hant|tw|hk|mo)\b/.test(preferred);
    const others: Record<string, string> = {
        nb: 'no',
        nn: 'no',
        sr: isLatin ? 'sr-lt' : 'sr-cr',
        zh: isTraditional ? 'zh-tw' : 'zh-cn',
    };

    return [preferred, language, others[language]].filter(Boolean);
}

/** Decides which language the app speaks, and lays the texts of sites and site plugins over those that the app ships. */
@Service()
export class CoreLangProvider {
    private readonly config = inject(CoreConfigProvider);
    private readonly device = inject(DeviceGlobalization);
    private readonly platform = inject(Platform);
    private readonly tables = inject(CoreLangTables);
    private readonly translate = inject(TranslateService);

    private readonly fallbackLanguage = FALLBACK_LANGUAGE;
    private readonly defaultLanguage = CoreConfigConstants.default_lang || this.fallbackLanguage;
    private currentLanguage?: string;
    private customStringsRaw?: string;
    private readonly currentDateLocale = signal('en');

    /** The rules by which dates are written, for parts of the interface that want to be told. */
    readonly dateLocale = this.currentDateLocale.asReadonly();

    constructor() {
        this.translate.onLangChange.subscribe(({ lang }) => {
            document.documentElement.lang = lang;
            document.documentElement.dir = this.translate.instant('core.thisdirection').includes('rtl') ? 'rtl' : 'ltr';
        });
        this.translate.setFallbackLang(this.fallbackLanguage);
        this.translate.use(this.defaultLanguage);

        void this.useStartLanguage();
    }

    async getCurrentLanguage(): Promise<string> {
        if (!this.currentLanguage) {
            const detected = await this.detectLanguage();
            // The user may have chosen one meanwhile.
            this.currentLanguage ??= detected;
        }

        return this.currentLanguage;
    }

    getDefaultLanguage(): string {
        return this.defaultLanguage;
    }

    /** The language that has every text. */
    getFallbackLanguage(): string {
        return this.fallbackLanguage;
    }

    /** Switches the app to a language, for good. Fails when its texts can't be loaded or the choice can't be stored. */
    async changeCurrentLanguage(code: string): Promise<void> {
        await this.tables.load(code);
        await this.speak(code);
    }

    private async speak(code: string): Promise<void> {
        this.currentLanguage = code;

        await Promise.all([firstValueFrom(this.translate.use(code)), this.storeLanguage(code), this.useDateLocale(code)]);
    }

    /** All texts of a language, without switching to it. */
    getTranslationTable(code: string): Promise<CoreLangTable> {
        return this.tables.load(code);
    }

    /** Replaces the site's own texts: a line for each, of the form key|text|language. */
    loadCustomStrings(strings?: string): void {
        if (strings === this.customStringsRaw) {
            return;
        }

        const changed = new Set(this.tables.clearLayer('custom'));
        this.customStringsRaw = strings || undefined;

        for (const line of (strings ?? '').split(/\r\n|\r|\n/)) {
            const [key, text, language] = line.split('|');
            if (language === undefined) {
                continue;
            }

            const code = this.toAppCode(language);
            this.tables.getLayer('custom', code)[this.renameKey(key)] = text;
            changed.add(code);
        }

        void this.refresh(changed).then((refreshed) => {
            if (this.currentLanguage && refreshed.includes(this.currentLanguage)) {
                // Announces the language once more, for those who keep translated texts.
                this.translate.use(this.currentLanguage);
            }
        });
    }

    clearCustomStrings(): void {
        this.loadCustomStrings(undefined);
    }

    /** Adds texts of a site plugin. The site's own texts win over them. */
    addSitePluginsStrings(lang: string, strings: Record<string, string>, prefix: string): void {
        const code = this.toAppCode(lang);
        const layer: CoreLangLayer = 'sitePlugins';

        for (const [key, text] of Object.entries(strings)) {
            this.tables.getLayer(layer, code)[prefix + key] = this.convertPlaceholders(text);
        }

        void this.refresh([code]);
    }

    /** Each start comes by here, and need not write what is there. */
    private async storeLanguage(code: string): Promise<void> {
        if ((await this.config.get<string>(CURRENT_LANGUAGE_SETTING).catch(() => undefined)) !== code) {
            await this.config.set(CURRENT_LANGUAGE_SETTING, code);
        }
    }

    private async useStartLanguage(): Promise<void> {
        await this.platform.ready();
        let code = this.fallbackLanguage;
        if (!CoreAppProvider.isAutomated()) {
            // The first screen of a new user does not wait for the database, which may know better.
            this.translate.use(await this.findDeviceLanguage());
            code = await this.getCurrentLanguage();
        }
        await this.speak(code).catch(() => undefined);
    }

    private async detectLanguage(): Promise<string> {
        const stored = await this.config.get<string>(CURRENT_LANGUAGE_SETTING).catch(() => undefined);

        return stored || this.findDeviceLanguage();
    }

    private async findDeviceLanguage(): Promise<string> {
        if (CoreConfigConstants.default_lang && CoreConfigConstants.forcedefaultlanguage) {
            return CoreConfigConstants.default_lang;
        }

        const { value } = await this.device.getPreferredLanguage().catch(() => ({ value: '' }));
        const offered = listCodes(value).find((code) => Object.hasOwn(CoreConfigConstants.languages, code));

        return offered ?? this.defaultLanguage;
    }

    private async useDateLocale(code: string): Promise<void> {
        const locale = dateLocales[code];
        // Whoever reads English need not load what other languages want.
        const fetchRules = () => Promise.all([code.startsWith('en') ? undefined : import('./lang-names'), locale?.load()]);
        const use = ([names]: Awaited<ReturnType<typeof fetchRules>>): void => {
            if (locale && this.currentLanguage === code) {
                names?.correctNames(locale.name);
                dayjs.locale(locale.name);
                this.currentDateLocale.set(locale.name);
            }
        };
        try {
            use(await fetchRules());
        } catch {
            // Dates in the wrong language are better than no app.
            void keepTrying(fetchRules).then(use);
        }
    }

    /** Puts changed texts into the tables that were loaded before, and gives their languages; all others get theirs on loading. */
    private async refresh(codes: Iterable<string>): Promise<string[]> {
        const loaded = await this.tables.findLoaded(codes);

        await Promise.all(loaded.map(async (code) => this.translate.setTranslation(code, await this.tables.load(code)))).catch(
            () => undefined,
        );

        return loaded;
    }

    private toAppCode(code: string): string {
        return code.replaceAll('_', '-');
    }

    private renameKey(key: string): string {
        return renamedKeys.reduce(
            (name, [oldStart, newStart]) => (name.startsWith(oldStart) ? newStart + name.slice(oldStart.length) : name),
            key,
        );
    }

    /** Sites write `{$a->name}` where the app writes `{{$a.name}}`. */
    private convertPlaceholders(text: string): string {
        return text.replaceAll('$a->', '$a.').replace(/\{+([^{}\s]+)\}+/g, '{{$1}}');
    }
}
