import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import dayjs from 'dayjs';

import { CoreConstants } from '@singletons/constants';
import { makeSingleton } from '@singletons/core.singletons';

import { FORMAT_REPLACEMENTS } from './date-formats';
import { extendDates } from './date-tokens';

extendDates();

type CoreTimeUnit = 'year' | 'month' | 'day' | 'hour' | 'minute' | 'second';

/** How many seconds the units are long in which durations are told. */
const DURATION_UNITS: [CoreTimeUnit, number][] = [
    ['year', CoreConstants.SECONDS_YEAR],
    ['month', CoreConstants.SECONDS_YEAR / 12],
    ['day', CoreConstants.SECONDS_DAY],
    ['hour', CoreConstants.SECONDS_HOUR],
    ['minute', CoreConstants.SECONDS_MINUTE],
];

/** The last full second of UNIX time. `timestamp()` may be ahead of the clock, which hides what changes on the site right after. */
export function getLastSecond(): number {
    return Math.floor(Date.now() / 1000);
}

/** Dates and durations, in local time and in the writing of the current language. */
@Service()
export class CoreTimeUtilsProvider {
    readonly FORMAT_REPLACEMENTS = FORMAT_REPLACEMENTS;

    private readonly translate = inject(TranslateService);

    /** Turns one of the server's date formats into a pattern of the date library. */
    convertPHPToMoment(format: string): string {
        if (typeof format !== 'string') {
            return '';
        }

        return format.replace(/%[\s\S]?|[^%]+/g, (part) => (part[0] === '%' ? (FORMAT_REPLACEMENTS[part] ?? part) : `[${part}]`));
    }

    /** A duration in its two largest units. */
    formatTime(seconds: number): string {
        const amounts: [amount: number, one: string, many: string, unit: CoreTimeUnit][] = [];
        let rest = Math.abs(seconds) || 0;
        const take = (length: number, one: string, many: string, unit: CoreTimeUnit) => {
            const amount = length === 1 ? rest : Math.floor(rest / length);
            rest -= amount * length;
            amounts.push([amount, one, many, unit]);
        };
        take(CoreConstants.SECONDS_YEAR, 'core.year', 'core.years', 'year');
        take(CoreConstants.SECONDS_DAY, 'core.day', 'core.days', 'day');
        take(CoreConstants.SECONDS_HOUR, 'core.hour', 'core.hours', 'hour');
        take(CoreConstants.SECONDS_MINUTE, 'core.min', 'core.mins', 'minute');
        take(1, 'core.sec', 'core.secs', 'second');

        const largest = amounts.findIndex(([amount]) => amount > 0);
        if (largest === -1) {
            return this.translate.instant('core.now');
        }

        return amounts
            .slice(largest, largest + 2)
            .map(([amount, one, many, unit]) => (amount ? this.sayAmount(amount, unit, one, many) : ''))
            .join(' ');
    }

    /** A duration in words, in up to that many units, down to minutes. */
    formatDuration(duration: number, precision?: number): string {
        let rest = Math.max(0, duration);
        const take = ([unit, length]: (typeof DURATION_UNITS)[number]) => {
            const amount = Math.floor(rest / length);
            rest -= amount * length;

            return { unit, amount };
        };

        return DURATION_UNITS.map(take)
            .filter(({ amount }) => amount > 0)
            .slice(0, precision || DURATION_UNITS.length)
            .map(
                ({ unit, amount }) =>
                    this.sayWhole(`core.num${unit}s`, amount) ??
                    new Intl.NumberFormat('en', { style: 'unit', unit, unitDisplay: 'long' }).format(amount),
            )
            .join(' ');
    }

    /** As `formatDuration`, but with the seconds of what is shorter than a minute. */
    formatAnyDuration(duration: number, precision?: number): string {
        return this.formatDuration(duration, precision) || this.formatTime(duration);
    }

    /** How long ago a time in seconds was, in the largest unit that fits. */
    formatAgo(seconds: number): string {
        const past = Math.max(0, Date.now() / 1000 - seconds);
        const [unit, length] = DURATION_UNITS.find(([, size]) => past >= size) ?? DURATION_UNITS.at(-1)!;
        const amount = Math.max(1, Math.round(past / length));

        return (
            this.sayWhole(`core.${unit}sago`, amount) ??
            this.translate.instant('core.ago', { $a: dayjs(seconds * 1000).fromNow(true) })
        );
    }

    /** A duration in minutes and seconds, as 3' 27''. */
    formatDurationShort(duration: number): string {
        const minutes = Math.floor(duration / 60);
        const seconds = duration - minutes * 60;

        return [minutes > 0 && `${minutes}'`, (seconds > 0 || minutes <= 0) && `${seconds}''`].filter(Boolean).join(' ');
    }

    /**
     * Writes a date for people.
     *
     * @param timestamp In milliseconds; now if there is none.
     * @param format The translation key of a format of the server, or such a format.
     * @param convert Whether it is one of the server's; otherwise it is a pattern of the date library.
     * @param fixDay Whether the day loses its leading zero.
     * @param fixHour Whether an hour of a 12-hour time loses its leading zero.
     */
    userDate(
        timestamp?: number | null,
        format = 'core.strftimedaydatetime',
        convert = true,
        fixDay = true,
        fixHour = true,
    ): string {
        let pattern: string = this.translate.instant(format);
        // Beside a month in digits the day keeps its two.
        if (fixDay && !/%[mDxF]/.test(pattern)) {
            pattern = pattern.replaceAll('%d', '%e');
        }
        if (fixHour) {
            pattern = pattern.replace('%I', '%l');
        }

        return dayjs(timestamp ?? undefined).format(convert ? this.convertPHPToMoment(pattern) : pattern);
    }

    private sayAmount(amount: number, unit: CoreTimeUnit, one: string, many: string): string {
        return this.sayWhole(`core.num${unit}s`, amount) ?? `${amount} ${this.translate.instant(amount === 1 ? one : many)}`;
    }

    /** A phrase with a number as the language has it; English puts its phrases together from pieces. */
    private sayWhole(key: string, amount: number): string | undefined {
        const text: string = this.translate.instant(key, { $a: amount });

        return text === key ? undefined : text;
    }

    /** The current local time as 14 digits, for names of files. */
    readableTimestamp(): string {
        return dayjs().format('YYYYMMDDHHmmss');
    }

    /** The current UNIX time in seconds. */
    timestamp(): number {
        return Math.round(Date.now() / 1000);
    }

    /** The value of a date-time input for a time in milliseconds. It holds local time, although it ends in "Z". */
    toDatetimeFormat(timestamp?: number | null): string {
        return `${dayjs(timestamp || undefined).format('YYYY-MM-DDTHH:mm:ss.SSS')}Z`;
    }

    /** UNIX seconds of the value of a date-time input, or of another date. */
    convertToTimestamp(date: string | Date | number): number {
        // Such inputs hold local time, with the offset of that day and not of today.
        return dayjs(typeof date === 'string' ? date.replace(/Z$/, '') : date).unix();
    }
}

export class CoreTimeUtils extends makeSingleton(CoreTimeUtilsProvider) {}
