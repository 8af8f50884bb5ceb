import { Service } from '@angular/core';

import { makeSingleton } from '@singletons/core.singletons';

@Service()
export class CoreLangProvider {
    getCurrentLanguage(): Promise<string> {
        throw new Error('Not built yet.');
    }

    getDefaultLanguage(): string {
        throw new Error('Not built yet.');
    }

    getFallbackLanguage(): string {
        throw new Error('Not built yet.');
    }

    getTranslationTable(_code: string): Promise<Record<string, string>> {
        throw new Error('Not built yet.');
    }
}

export class CoreLang extends makeSingleton(CoreLangProvider) {}
