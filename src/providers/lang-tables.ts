import { inject, Service } from '@angular/core';
import { TranslateLoader, TranslationObject } from '@ngx-translate/core';
import { defer, Observable } from 'rxjs';

import { keepTrying } from '@singletons/fetch-once';

/** The language that has every text. */
export const FALLBACK_LANGUAGE = 'en';

/** The texts of one language, by key. */
export type CoreLangTable = Record<string, string>;

declare global {
    interface Window {
        /** The texts of the fallback language, which the page asks for before any script of the app is there (`tools/page.ts`). */
        quenlarkTexts?: Promise<CoreLangTable | undefined>;
    }
}

/** Names of the sets of texts that are laid over what the app ships. The later one wins. */
const layers = ['sitePlugins', 'custom'] as const;

export type CoreLangLayer = (typeof layers)[number];

/** Keeps what each language ships apart from what sites lay over it, so that either can change without the other. */
@Service()
export class CoreLangTables {
    private readonly shipped = new Map<string, Promise<CoreLangTable>>();
    private readonly laidOver: Record<CoreLangLayer, Record<string, CoreLangTable>> = { sitePlugins: {}, custom: {} };

    /** The texts of a language as the app shows them, over those of its parent language if it names one. */
    async load(code: string): Promise<CoreLangTable> {
        const own = await this.loadShipped(code);
        const parentCode = own['core.parentlanguage'];
        const parent = parentCode && parentCode !== code ? await this.load(parentCode).catch(() => ({})) : {};

        return Object.assign({}, parent, own, ...layers.map((layer) => this.laidOver[layer][code]));
    }

    /** Which of the languages that were asked for before show texts of one of these: it itself, or a variant of it. */
    async findLoaded(codes: Iterable<string>): Promise<string[]> {
        const wanted = new Set(codes);
        const showsOne = async (code: string): Promise<boolean> => {
            const parent = (await this.shipped.get(code)?.catch(() => undefined))?.['core.parentlanguage'];

            return wanted.has(code) || (!!parent && parent !== code && showsOne(parent));
        };
        const loaded = [...this.shipped.keys()];
        const found = await Promise.all(loaded.map(showsOne));

        return loaded.filter((_, index) => found[index]);
    }

    getLayer(layer: CoreLangLayer, code: string): CoreLangTable {
        return (this.laidOver[layer][code] ??= {});
    }

    /** Empties a layer and gives the languages that it had texts of. */
    clearLayer(layer: CoreLangLayer): string[] {
        const codes = Object.keys(this.laidOver[layer]);
        this.laidOver[layer] = {};

        return codes;
    }

    private loadShipped(code: string): Promise<CoreLangTable> {
        let table = this.shipped.get(code);
        if (!table) {
            table = this.fetchTable(code);
            this.shipped.set(code, table);
            table.catch(() => this.shipped.delete(code));
        }

        return table;
    }

    private async fetchTable(code: string): Promise<CoreLangTable> {
        if (code === FALLBACK_LANGUAGE) {
            const early = await window.quenlarkTexts;
            // Whoever asks again wants them afresh.
            window.quenlarkTexts = undefined;
            if (early) {
                return early;
            }
        }
        const response = await fetch(new URL(`assets/lang/${encodeURIComponent(code)}.json`, document.baseURI));
        if (!response.ok) {
            throw new Error(`The texts of the language '${code}' could not be loaded.`);
        }

        return response.json();
    }
}

/** Gives the translation service its texts. */
@Service()
export class CoreLangLoader implements TranslateLoader {
    private readonly tables = inject(CoreLangTables);

    getTranslation(code: string): Observable<TranslationObject> {
        // Without them people would see keys, or another language, until the next start.
        return defer(() => keepTrying(() => this.tables.load(code)));
    }
}
