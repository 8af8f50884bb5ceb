// How each language of the app writes dates and numbers, from the language data that the run time brings along.
import { languageTags } from './countries.ts';

const day = { day: '2-digit', month: 'long' } as const;
const date = { ...day, year: 'numeric' } as const;
const shortDate = { day: '2-digit', month: '2-digit', year: '2-digit' } as const;
const time = { hour: '2-digit', minute: '2-digit' } as const;

const dateFormats: Record<string, Intl.DateTimeFormatOptions> = {
    strftimedate: date,
    strftimedatefullshort: shortDate,
    strftimedatetime: { ...date, ...time },
    strftimedatetimeshort: { ...shortDate, ...time },
    strftimedaydate: { ...date, weekday: 'long' },
    strftimedaydatetime: { ...date, ...time, weekday: 'long' },
    strftimedayshort: { ...day, weekday: 'long' },
    strftimemonthyear: { month: 'long', year: 'numeric' },
    strftimerecentfull: { ...date, ...time, weekday: 'short', month: 'short' },
    strftimetime: time,
    strftimetime12: { ...time, hour12: true },
    strftimetime24: { ...time, hour12: false },
};

/** The texts `core.strftime*`, `core.decsep` and `core.thisdirection`. Texts that somebody wrote for a language win over them. */
export function formatTexts(language: string): Record<string, string> {
    // The date library writes all numbers in these digits.
    const locale = new Intl.Locale(languageTags[language] ?? language, { calendar: 'gregory', numberingSystem: 'latn' });
    const formats = Object.entries(dateFormats).map(([key, options]) => [`core.${key}`, getDateFormat(locale, options)]);
    const decimal = new Intl.NumberFormat(locale).formatToParts(0.5).find(({ type }) => type === 'decimal')!.value;

    return { ...Object.fromEntries(formats), 'core.decsep': decimal, 'core.thisdirection': getDirection(locale) };
}

/** The compiler does not know yet what locales tell of their texts. */
function getDirection(locale: Intl.Locale): string {
    return (locale as Intl.Locale & { getTextInfo(): { direction: string } }).getTextInfo().direction;
}

/** In the codes in which sites write such formats. */
function getDateFormat(locale: Intl.Locale, options: Intl.DateTimeFormatOptions): string {
    const format = new Intl.DateTimeFormat(locale, options);
    const codes: Partial<Record<Intl.DateTimeFormatPartTypes, string>> = {
        weekday: options.weekday === 'short' ? '%a' : '%A',
        day: '%d',
        month: options.month === 'short' ? '%b' : '%B',
        year: options.year === '2-digit' ? '%y' : '%Y',
        hour: format.resolvedOptions().hour12 ? '%I' : '%H',
        minute: '%M',
        dayPeriod: '%p',
    };

    return (
        format
            .formatToParts(new Date(2026, 4, 5, 15, 4))
            .map(({ type, value }) => (type === 'month' && /^\d+$/.test(value) ? '%m' : (codes[type] ?? value)))
            .join('')
            // Where months have numbers for names, this sign belongs to the name.
            .replace('%m月', '%b')
            // No line ends between a time and its half of the day.
            .replace(/(?<=%M) (?=%p)|(?<=%p) (?=%I)/, '\u00a0')
    );
}
