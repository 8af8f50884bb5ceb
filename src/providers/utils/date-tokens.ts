import dayjs, { Dayjs, PluginFunc } from 'dayjs';
import advancedFormat from 'dayjs/plugin/advancedFormat';
import dayOfYear from 'dayjs/plugin/dayOfYear';
import isoWeek from 'dayjs/plugin/isoWeek';
import localeData from 'dayjs/plugin/localeData';
import localizedFormat from 'dayjs/plugin/localizedFormat';
import weekday from 'dayjs/plugin/weekday';
import weekOfYear from 'dayjs/plugin/weekOfYear';
import relativeTime from 'dayjs/plugin/relativeTime';
import weekYear from 'dayjs/plugin/weekYear';

const tokens: Record<string, (date: Dayjs) => string> = {
    DDDD: (date) => String(date.dayOfYear()).padStart(3, '0'),
    E: (date) => String(date.isoWeekday()),
    e: (date) => String(date.weekday()),
    GG: (date) => String(date.isoWeekYear() % 100).padStart(2, '0'),
    SS: (date) => String(Math.floor(date.millisecond() / 10)).padStart(2, '0'),
};

/** Tokens that sites' date formats need and the library has no plugin for. */
const siteTokens: PluginFunc = (_options, dayjsClass) => {
    const format = dayjsClass.prototype.format;
    dayjsClass.prototype.format = function (this: Dayjs, template?: string) {
        // Literal texts and runs of other lengths are matched to be passed over whole.
        const parts = /\[[^\]]*]|D+|G+|S+|E|e/g;
        // Some languages change the name of a month that follows a day, which the library sees only if nothing but a blank parts them.
        const pattern = template?.replaceAll('[ ]', ' ');

        return format.call(this, this.isValid() ? pattern?.replace(parts, (part) => tokens[part]?.(this) ?? part) : pattern);
    };
};

/** Teaches the date library everything that the app's formats use. */
export function extendDates(): void {
    [
        localizedFormat,
        advancedFormat,
        weekOfYear,
        weekYear,
        isoWeek,
        weekday,
        dayOfYear,
        localeData,
        relativeTime,
        siteTokens,
    ].forEach((plugin) => dayjs.extend(plugin as PluginFunc));
}
