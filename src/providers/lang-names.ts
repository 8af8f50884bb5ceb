import dayjs from 'dayjs';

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
    km: [[/ច័ន្ទ/, 'ចន្ទ']],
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

/** What stands for the first and the second half of a day, where the library writes them otherwise or takes noon for morning. */
const HALF_DAYS: Record<string, [string, string]> = {
    ar: ['ص', 'م'],
    el: ['π.μ.', 'μ.μ.'],
    km: ['AM', 'PM'],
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
    const halfDays = HALF_DAYS[language];
    if (halfDays) {
        rules.meridiem = (hour) => halfDays[hour < 12 ? 0 : 1];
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
