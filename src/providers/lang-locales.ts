import dayjs from 'dayjs';

/**
 * The rules by which each language writes dates, loaded on first use. Languages that share rules name the same file.
 * American English is what the date library starts with.
 */
export const dateLocales: Record<string, { name: string; load: () => Promise<unknown> }> = {
    ar: { name: 'ar', load: () => import('dayjs/locale/ar') },
    bg: { name: 'bg', load: () => import('dayjs/locale/bg') },
    ca: { name: 'ca', load: () => import('dayjs/locale/ca') },
    cs: { name: 'cs', load: () => import('dayjs/locale/cs') },
    da: { name: 'da', load: () => import('dayjs/locale/da') },
    de: { name: 'de', load: () => import('dayjs/locale/de') },
    'de-du': { name: 'de', load: () => import('dayjs/locale/de') },
    el: { name: 'el', load: () => import('dayjs/locale/el') },
    en: { name: 'en-gb', load: () => import('dayjs/locale/en-gb') },
    'en-us': { name: 'en', load: () => Promise.resolve() },
    es: { name: 'es', load: () => import('dayjs/locale/es') },
    'es-mx': { name: 'es-mx', load: () => import('dayjs/locale/es-mx') },
    eu: { name: 'eu', load: () => import('dayjs/locale/eu') },
    fa: { name: 'fa', load: () => import('dayjs/locale/fa') },
    fi: { name: 'fi', load: () => import('dayjs/locale/fi') },
    fr: { name: 'fr', load: () => import('dayjs/locale/fr') },
    gl: { name: 'gl', load: () => import('dayjs/locale/gl') },
    he: { name: 'he', load: () => import('dayjs/locale/he') },
    hi: { name: 'hi', load: () => import('dayjs/locale/hi') },
    hr: { name: 'hr', load: () => import('dayjs/locale/hr') },
    hu: { name: 'hu', load: () => import('dayjs/locale/hu') },
    hy: { name: 'hy-am', load: () => import('dayjs/locale/hy-am') },
    id: { name: 'id', load: () => import('dayjs/locale/id') },
    it: { name: 'it', load: () => import('dayjs/locale/it') },
    ja: { name: 'ja', load: () => import('dayjs/locale/ja') },
    kn: { name: 'kn', load: () => import('dayjs/locale/kn') },
    ko: { name: 'ko', load: () => import('dayjs/locale/ko') },
    lt: { name: 'lt', load: () => import('dayjs/locale/lt') },
    lv: { name: 'lv', load: () => import('dayjs/locale/lv') },
    mn: { name: 'mn', load: () => import('dayjs/locale/mn') },
    mr: { name: 'mr', load: () => import('dayjs/locale/mr') },
    nl: { name: 'nl', load: () => import('dayjs/locale/nl') },
    no: { name: 'nb', load: () => import('dayjs/locale/nb') },
    pl: { name: 'pl', load: () => import('dayjs/locale/pl') },
    pt: { name: 'pt', load: () => import('dayjs/locale/pt') },
    'pt-br': { name: 'pt-br', load: () => import('dayjs/locale/pt-br') },
    ro: { name: 'ro', load: () => import('dayjs/locale/ro') },
    ru: { name: 'ru', load: () => import('dayjs/locale/ru') },
    sl: { name: 'sl', load: () => import('dayjs/locale/sl') },
    'sr-cr': { name: 'sr-cyrl', load: () => import('dayjs/locale/sr-cyrl') },
    'sr-lt': { name: 'sr', load: () => import('dayjs/locale/sr') },
    sv: { name: 'sv', load: () => import('dayjs/locale/sv') },
    tg: { name: 'tg', load: () => import('dayjs/locale/tg') },
    tr: { name: 'tr', load: () => import('dayjs/locale/tr') },
    uk: { name: 'uk', load: () => import('dayjs/locale/uk') },
    uz: { name: 'uz-latn', load: () => import('dayjs/locale/uz-latn') },
    vi: { name: 'vi', load: () => import('dayjs/locale/vi') },
    'zh-cn': { name: 'zh-cn', load: () => import('dayjs/locale/zh-cn') },
    'zh-tw': { name: 'zh-tw', load: () => import('dayjs/locale/zh-tw') },
};

/** Languages whose months change when they stand with a day, which the date library does not know of them. */
const CHANGING_MONTHS = ['ca', 'cs', 'el', 'fi'];

/** Languages that write days and months small within a text, and the date library does not. */
const SMALL_INITIALS = ['ca', 'mn', 'ro', 'sr', 'sr-cyrl', 'uz-latn'];

/** What people spell otherwise than the date library. */
const SPELLINGS: Record<string, [RegExp, string][]> = {
    ar: [[/إثنين/, 'اثنين']],
    el: [
        [/^Τρι$/, 'Τρί'],
        [/^Πεμ$/, 'Πέμ'],
        [/^Σαβ$/, 'Σάβ'],
    ],
    he: [[/^(ראשון|שני|שלישי|רביעי|חמישי|שישי)$/, 'יום $1']],
    hi: [
        [/म्ब/, 'ंब'],
        [/गुरू/, 'गुरु'],
    ],
    mn: [
        [/зургадугаар/, 'зургаадугаар'],
        [/долдугаар/, 'долоодугаар'],
    ],
    mr: [[/गुरू/, 'गुरु']],
    pt: [[/^sab$/, 'sáb']],
    ru: [[/^(вс|пн|вт|ср|чт|пт|сб)[кдрвнт]$/, '$1']],
    tr: [
        [/^Pts$/, 'Pzt'],
        [/^Cts$/, 'Cmt'],
    ],
    uk: [[/^(нд|пн|вт|ср|чт|пт|сб)[лдрвнт]$/, '$1']],
};

type DateNames = Partial<Record<'months' | 'monthsShort' | 'weekdays' | 'weekdaysShort', unknown>> & {
    meridiem?: (hour: number) => string;
};

/** Has days and months of a language called as people write them: "13. ledna", not "13. leden". Its rules must be loaded. */
export function correctNames(language: string): void {
    const rules = dayjs.Ls[language] as DateNames | undefined;
    if (!rules) {
        return;
    }
    const spell = (name: string) =>
        (SPELLINGS[language] ?? []).reduce(
            (text, [wrong, right]) => text.replace(wrong, right),
            SMALL_INITIALS.includes(language) ? name.toLocaleLowerCase(language) : name,
        );
    for (const kind of ['months', 'monthsShort', 'weekdays', 'weekdaysShort'] as const) {
        const names = rules[kind];
        if (Array.isArray(names)) {
            rules[kind] = (names as string[]).map(spell);
        }
    }
    if (language === 'el') {
        rules.meridiem = (hour) => (hour < 12 ? 'π.μ.' : 'μ.μ.');
    }
    if (language === 'hy-am' && Array.isArray(rules.months)) {
        // Here the library knows the names that go with days.
        const namesOfDays = rules.months as string[];
        rules.months = changeMonths(
            namesOfDays.map((name) => name.replace(/ի$/, '')),
            namesOfDays,
        );
    } else if (CHANGING_MONTHS.includes(language) && Array.isArray(rules.months)) {
        rules.months = changeMonths(rules.months as string[], nameMonthsOfDays(language, rules.months as string[]));
    } else if (typeof rules.months === 'function') {
        // Some look for a plain space between day and month, where formats of sites have a marked one.
        const { s: names, f: namesOfDays } = rules.months as unknown as { s?: string[]; f?: string[] };
        rules.months = names && namesOfDays ? changeMonths(names, namesOfDays) : rules.months;
    }
}

function nameMonthsOfDays(language: string, names: string[]): string[] {
    const format = new Intl.DateTimeFormat(language, { day: 'numeric', month: 'long' });

    return names.map(
        (name, month) => format.formatToParts(new Date(2026, month, 5)).find(({ type }) => type === 'month')?.value ?? name,
    );
}

function changeMonths(names: string[], namesOfDays: string[]): unknown {
    const choose = (date: dayjs.Dayjs, pattern: string) =>
        (pattern.replace(/\[[^[\]]*\]/g, '').includes('D') ? namesOfDays : names)[date.month()];

    // What asks for the names alone, such as calendars, finds them here.
    return Object.assign(choose, { s: names, f: namesOfDays });
}
