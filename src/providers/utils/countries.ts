import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreLangProvider } from '@providers/lang';

export interface CoreCountry {
    code: string;
    name: string;
}

const KEY_PREFIX = 'assets.countries.';

/** The countries of the world, as far as the texts of the app name them. */
@Service()
export class CoreCountries {
    private readonly translate = inject(TranslateService);
    private readonly lang = inject(CoreLangProvider);

    getName(code: string): string {
        const key = KEY_PREFIX + code;
        const name: string = this.translate.instant(key);

        return name === key ? code : name;
    }

    async getSortedList(): Promise<CoreCountry[]> {
        const keys = await this.getKeys();
        const language = await this.lang.getCurrentLanguage();
        const countries = keys.map((key) => key.slice(KEY_PREFIX.length)).map((code) => ({ code, name: this.getName(code) }));
        const { compare } = new Intl.Collator([language, 'en']);

        return countries.sort((a, b) => compare(a.name, b.name));
    }

    /** The translation keys. The current language may lack them, so the default one is asked, then the fallback. */
    async getKeys(): Promise<string[]> {
        const defaultLanguage = this.lang.getDefaultLanguage();
        const fallbackLanguage = this.lang.getFallbackLanguage();
        try {
            return await this.getKeysOf(defaultLanguage);
        } catch (error) {
            if (fallbackLanguage === defaultLanguage) {
                throw error;
            }

            return this.getKeysOf(fallbackLanguage);
        }
    }

    async getKeysOf(language: string): Promise<string[]> {
        const table = await this.lang.getTranslationTable(language).catch(() => ({}));
        const keys = Object.keys(table).filter((key) => key.startsWith(KEY_PREFIX));
        if (!keys.length) {
            throw new Error('Countries not found.');
        }

        return keys;
    }
}
