import { TestBed } from '@angular/core/testing';
import dayjs from 'dayjs';
import 'dayjs/locale/de';
import 'dayjs/locale/en-gb';
import 'dayjs/locale/pl';

import { provideTesting } from '@testing/providers';
import { useTexts } from '@testing/texts';

import { CoreTimeUtilsProvider } from './time';
import { CoreTimeUtilsProviderForScripts } from './time-for-scripts';

describe('CoreTimeUtilsProvider', () => {
    let utils: CoreTimeUtilsProvider;
    // A place whose clocks change twice a year.
    const timeZone = process.env['TZ'];
    const date = () => new Date(2021, 0, 3, 5, 7, 9, 120);

    beforeEach(() => {
        process.env['TZ'] = 'Europe/Madrid';
        dayjs.locale('en-gb');
        TestBed.configureTestingModule({ providers: provideTesting() });
        useTexts();
        utils = TestBed.inject(CoreTimeUtilsProvider);
    });

    afterEach(() => {
        process.env['TZ'] = timeZone;
        vi.useRealTimers();
    });

    it.each([
        ['%A, %d %B %Y, %I:%M %p', 'dddd[, ]DD[ ]MMMM[ ]YYYY[, ]hh[:]mm[ ]A'],
        ['%Q', '%Q'],
        ['at %H', '[at ]HH'],
        ['100%', '[100]%'],
        [5 as unknown as string, ''],
    ])('converts the format %s', (format, pattern) => {
        expect(utils.convertPHPToMoment(format)).toBe(pattern);
    });

    it('has a pattern for each code that the date library understands', () => {
        const codes = Object.keys(utils.FORMAT_REPLACEMENTS).filter((code) => !'%n%t%%%s%C'.includes(code));
        const text = codes.map((code) => `${code}=${dayjs(date()).format(utils.FORMAT_REPLACEMENTS[code])}`).join('|');

        expect(text).toBe(
            '%a=Sun|%A=Sunday|%d=03|%e=3|%j=003|%u=7|%w=6|%U=53|%V=53|%W=53|%b=Jan|%B=January|%h=Jan|%m=01|' +
                '%g=20|%G=2020|%y=21|%Y=2021|%H=05|%k=5|%I=05|%l=5|%M=07|%p=AM|%P=am|%r=05:07:09 AM|%R=05:07|' +
                '%S=09|%T=05:07:09|%X=05:07:09|%z=+0100|%Z=+0100|%c=Sunday, 3 January 2021 05:07|%D=01/03/21|' +
                '%F=2021-01-03|%x=03/01/2021',
        );
    });

    it('makes formats fit for the picker', () => {
        expect(
            ['D MMM YYYY, h:mm A', '[at ]HH', ''].map((pattern) =>
                TestBed.inject(CoreTimeUtilsProviderForScripts).fixFormatForDatetime(pattern),
            ),
        ).toEqual(['D MMM YYYY, H:mm', 'at HH', '']);
    });

    it.each([
        [86400 + 3600 + 60 + 1, '1 day 1 hour'],
        [3600, '1 hour '],
        [-120, '2 mins '],
        [59, '59 secs'],
        [90.5, '1 min 30.5 secs'],
        [2 * 31536000 + 59, '2 years '],
        [0, 'now'],
        [NaN, 'now'],
    ])('writes %s seconds as %j', (seconds, text) => {
        expect(utils.formatTime(seconds)).toBe(text);
    });

    it('writes durations in words', () => {
        const duration = 86400 + 23 * 3600 + 50 * 60 + 5;

        expect(utils.formatDuration(duration)).toBe('1 day 23 hours 50 minutes');
        expect(utils.formatDuration(duration, 2)).toBe('1 day 23 hours');
        expect(utils.formatDuration(59)).toBe('');
        expect([59, 60].map((seconds) => utils.formatAnyDuration(seconds))).toEqual([utils.formatTime(59), '1 minute']);
        expect([207, 180, 60, 59, 0].map((seconds) => utils.formatDurationShort(seconds))).toEqual([
            "3' 27''",
            "3'",
            "1'",
            "59''",
            "0''",
        ]);
    });

    it('says times as the language does, where it has words for them as a whole', () => {
        const hours = { one: '{{$a}} Stunde', other: '{{$a}} Stunden' };
        useTexts({ 'core.numhours': hours, 'core.daysago': { one: 'vor {{$a}} Tag', other: 'vor {{$a}} Tagen' } });
        expect([utils.formatTime(3600).trim(), utils.formatDuration(7200)]).toEqual(['1 Stunde', '2 Stunden']);
        const now = Date.now() / 1000;
        expect([now - 86400 * 2, now - 7200].map((time) => utils.formatAgo(time))).toEqual(['vor 2 Tagen', '2 hours ago']);
    });

    it('writes dates for people', () => {
        const time = date().getTime();

        expect(utils.userDate(time)).toBe('Sunday, 3 January 2021, 5:07 AM');
        expect(utils.userDate(time, '%d/%m/%Y')).toBe('03/01/2021');
        expect(utils.userDate(time, '%d/%m/%Y %I', true, false, false)).toBe('03/01/2021 05');
        expect(utils.userDate(time, 'YYYY', false)).toBe('2021');
        expect(utils.userDate(0, '%Y')).toBe('1970');
        dayjs.locale('de');
        expect(utils.userDate(time, '%A')).toBe('Sonntag');
        expect(TestBed.inject(CoreTimeUtilsProviderForScripts).getLocalizedDateFormat('L')).toBe('DD.MM.YYYY');
        dayjs.locale('pl');
        expect(utils.userDate(time, '%d %B, %B')).toBe('3 stycznia, stycznia');
    });

    it('hands times to date-time inputs and back, whatever the clocks did since', () => {
        for (const month of [0, 6]) {
            const time = new Date(2021, month, 15, 10, 30).getTime();

            expect(utils.toDatetimeFormat(time)).toBe(`2021-0${month + 1}-15T10:30:00.000Z`);
            expect(utils.convertToTimestamp(utils.toDatetimeFormat(time))).toBe(time / 1000);
        }
        expect(utils.convertToTimestamp(date())).toBe(Math.floor(date().getTime() / 1000));
    });

    it('knows the time', () => {
        vi.useFakeTimers({ now: 1499 });
        expect(utils.timestamp()).toBe(1);
        vi.setSystemTime(1500);
        expect(utils.timestamp()).toBe(2);
        vi.setSystemTime(date());
        expect(utils.readableTimestamp()).toBe('20210103050709');

        const midnight = new Date(2021, 0, 3).getTime() / 1000;
        expect([
            TestBed.inject(CoreTimeUtilsProviderForScripts).getMidnightForTimestamp(),
            TestBed.inject(CoreTimeUtilsProviderForScripts).getMidnightForTimestamp(midnight - 1),
        ]).toEqual([midnight, midnight - 86400]);
    });
});
