import { Service } from '@angular/core';
import { InterpolateFunction, TranslateDefaultParser, TranslateNoOpCompiler, TranslationObject } from '@ngx-translate/core';

/** A text that depends on a number: a form for each kind of number that its language tells apart. */
export type CorePluralForms = Partial<Record<Intl.LDMLPluralRule, string>> & { other: string };

/** Lets texts have plural forms. The number that decides is the placeholder that the form "other" names first. */
@Service()
export class CoreLangCompiler extends TranslateNoOpCompiler {
    private readonly parser = new TranslateDefaultParser();

    override compileTranslations(texts: TranslationObject, language: string): TranslationObject {
        const compiled: Record<string, unknown> = { ...texts };
        // To make them takes long, and the first screen needs none. Where a browser does not know the language, its texts follow the
        // rules of English.
        let rules: Intl.PluralRules | undefined;
        const findForm = (count: number) => (rules ??= new Intl.PluralRules([language, 'en'])).select(count);
        for (const [key, text] of Object.entries(texts)) {
            if (text !== null && typeof text === 'object' && 'other' in text) {
                compiled[key] = this.choose(text as CorePluralForms, findForm);
            }
        }

        return compiled as TranslationObject;
    }

    private choose(forms: CorePluralForms, findForm: (count: number) => Intl.LDMLPluralRule): InterpolateFunction {
        const [, path = ''] = /{{\s*([^{}\s]+)/.exec(forms.other) ?? [];
        const read = (value: unknown, name: string) => (value as Record<string, unknown> | undefined)?.[name];

        return (params) => {
            const count = Number(path.split('.').reduce(read, params));

            return this.parser.interpolate(forms[findForm(count)] ?? forms.other, params) ?? '';
        };
    }
}
