import { ChangeDetectionStrategy, Component, PipeTransform, Type } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import dayjs from 'dayjs';
import 'dayjs/locale/en-gb';

import { CoreLangProvider } from '@providers/lang';
import { CoreLoggerProvider } from '@providers/logger';
import { provideTesting } from '@testing/providers';
import { useTexts } from '@testing/texts';

import { CoreBytesToSizePipe } from './bytes-to-size';
import { CoreCreateLinksPipe } from './create-links';
import { CoreDateDayOrTimePipe } from './date-day-or-time';
import { CoreDurationPipe } from './duration';
import { CoreFormatDatePipe } from './format-date';
import { CoreNoTagsPipe } from './no-tags';
import { CoreSecondsToHMSPipe } from './seconds-to-hms';
import { CoreTimeAgoPipe } from './time-ago';
import { CoreToLocaleStringPipe } from './to-locale-string';

describe('Display pipes', () => {
    const now = new Date(2021, 4, 12, 15, 0).getTime();
    const logError = vi.fn();
    const day = (date: number, hour = 9) => new Date(2021, 4, date, hour, 5).getTime() / 1000;
    const show = (pipe: Type<PipeTransform>, ...params: unknown[]): unknown =>
        TestBed.runInInjectionContext(() => new pipe().transform(params[0], ...params.slice(1)));

    beforeEach(() => {
        vi.useFakeTimers({ now });
        dayjs.locale('en-gb');
        TestBed.configureTestingModule({
            providers: [
                provideTesting(),
                { provide: CoreLangProvider, useValue: {} },
                { provide: CoreLoggerProvider, useValue: { getInstance: () => ({ error: logError }) } },
            ],
        });
        useTexts();
    });

    afterEach(() => vi.useRealTimers());

    it.each<[Type<PipeTransform>, unknown[], string]>([
        [CoreBytesToSizePipe, [0], '0 bytes'],
        [CoreBytesToSizePipe, ['2048'], '2 KB'],
        [CoreBytesToSizePipe, [undefined], 'n/a'],
        [CoreDateDayOrTimePipe, [day(12)], '9:05 AM'],
        [CoreDateDayOrTimePipe, [String(day(11, 23))], 'Tue'],
        [CoreDateDayOrTimePipe, [day(6, 0)], 'Thu'],
        [CoreDateDayOrTimePipe, [day(5, 23)], '05/05/21'],
        [CoreDateDayOrTimePipe, [day(13)], 'Thursday 09:05'],
        [CoreDateDayOrTimePipe, [day(19)], '19/05/21'],
        [CoreDateDayOrTimePipe, [null], ''],
        [CoreDurationPipe, [3661], '1 hour 1 min'],
        [CoreDurationPipe, ['-59'], '59 secs'],
        [CoreDurationPipe, [undefined], 'now'],
        [CoreFormatDatePipe, [0], 'Wednesday, 12 May 2021, 3:00 PM'],
        [CoreFormatDatePipe, [now, 'strftimedate'], '12 May 2021'],
        [CoreFormatDatePipe, [now, 'dflastweekdate'], 'Wed'],
        [CoreFormatDatePipe, [String(now), 'YYYY', false], '2021'],
        [CoreSecondsToHMSPipe, [3725], '01:02:05'],
        [CoreSecondsToHMSPipe, [59.9], '00:00:59'],
        [CoreSecondsToHMSPipe, ['-3'], '00:00:00'],
        [CoreSecondsToHMSPipe, [86401], '24:00:01'],
        [CoreTimeAgoPipe, [now / 1000 - 7200], '2 hours ago'],
        [CoreTimeAgoPipe, [undefined], ''],
        [CoreToLocaleStringPipe, [now], '12/05/21, 15:00'],
        [CoreToLocaleStringPipe, [now / 1000], '12/05/21, 15:00'],
        [CoreToLocaleStringPipe, [-1], ''],
        [CoreNoTagsPipe, ['a <b class="x">c</b> 1 < 2 &amp;'], 'a c 1 < 2 &amp;'],
    ])('%o shows %j as %j', (pipe, params, text) => {
        expect(show(pipe, ...params)).toBe(text);
    });

    it('show a text without a number as it is, and log it', () => {
        const pipes = [
            CoreBytesToSizePipe,
            CoreDateDayOrTimePipe,
            CoreDurationPipe,
            CoreFormatDatePipe,
            CoreSecondsToHMSPipe,
            CoreTimeAgoPipe,
            CoreToLocaleStringPipe,
        ];

        expect(pipes.map((pipe) => show(pipe, 'soon'))).toEqual(pipes.map(() => 'soon'));
        expect(logError.mock.calls).toEqual(pipes.map(() => ['Invalid value received', 'soon']));
    });

    it('tell times anew when people come back to the app', async () => {
        @Component({
            template: '{{ time | coreTimeAgo }}',
            changeDetection: ChangeDetectionStrategy.OnPush,
            imports: [CoreTimeAgoPipe],
        })
        class Page {
            protected readonly time = now / 1000;
        }
        const fixture = TestBed.createComponent(Page);
        fixture.detectChanges();
        vi.setSystemTime(now + 7_200_000);
        document.dispatchEvent(new Event('visibilitychange'));
        fixture.detectChanges();
        expect(fixture.nativeElement.textContent).toBe('2 hours ago');
    });

    it.each([
        [
            'See https://a.b/c?d=1&e, or (FTP://x.y).',
            'See <a href="https://a.b/c?d=1&e">https://a.b/c?d=1&e</a>, or (<a href="FTP://x.y">FTP://x.y</a>).',
        ],
        ['<a href="http://a.b">http://a.b</a> <img src="http://a.b/c">', undefined],
        ['http://a.b<br>x', '<a href="http://a.b">http://a.b</a><br>x'],
    ])('makes links in %j', (text, linked = text) => {
        expect(show(CoreCreateLinksPipe, text)).toBe(linked);
    });
});
