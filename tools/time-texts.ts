// How each language says how long something takes and how long ago it was, from the language data that the run time brings along.
import { languageTags } from './countries.ts';

const UNITS = ['year', 'month', 'day', 'hour', 'minute', 'second'] as const;
/** Numbers among which every language meets each of its plural forms. The usual ones come first. */
const SAMPLES = [2, 1, 5, 3, 0, 11, 20, 21, 100, 102];

/**
 * The texts `core.numdays`, `core.daysago` and so on, with their plural forms. English has its own words for them (`core.ago`,
 * `core.days` ...), which no other language could put together in one way.
 */
export function timeTexts(language: string): Record<string, Record<string, string>> {
    if (/^en\b/.test(language)) {
        return {};
    }
    const locale = new Intl.Locale(languageTags[language] ?? language, { numberingSystem: 'latn' });
    const past = new Intl.RelativeTimeFormat(locale);

    return Object.fromEntries(
        UNITS.flatMap((unit) => {
            const duration = new Intl.NumberFormat(locale, { style: 'unit', unit, unitDisplay: 'long' });

            return [
                [`core.num${unit}s`, getForms(locale, (amount) => duration.format(amount))],
                [`core.${unit}sago`, getForms(locale, (amount) => past.format(-amount, unit))],
            ];
        }),
    );
}

function getForms(locale: Intl.Locale, write: (amount: number) => string): Record<string, string> {
    const rules = new Intl.PluralRules(locale);
    const forms: Record<string, string> = {};
    for (const amount of SAMPLES) {
        forms[rules.select(amount)] ??= write(amount)
            // Hebrew has the number in its words, and once more behind them.
            .replace(` (${amount})`, '')
            .replace(String(amount), '{{$a}}');
    }
    // Whatever is chosen for a broken number, or where a browser knows fewer forms.
    forms['other'] ??= forms['many'] ?? forms['few'];

    return forms;
}
