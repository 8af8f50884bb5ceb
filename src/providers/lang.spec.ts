import { TestBed } from '@angular/core/testing';
import { provideTranslateLoader, provideTranslateService, TranslateService } from '@ngx-translate/core';
import dayjs from 'dayjs';

import { DeviceGlobalization } from '@device/globalization';
import { provideTesting } from '@testing/providers';

import { CoreAppProvider } from './app';
import { CoreConfigProvider } from './config';
import { dateLocales } from './lang-locales';
import { CoreLangProvider } from './lang';
import { correctNames } from './lang-names';
import { CoreLangLoader, CoreLangTable } from './lang-tables';

const files: Record<string, CoreLangTable> = {
    en: { 'core.a': 'a', 'core.b': 'b', 'core.c': 'c', 'core.parentlanguage': '', 'core.thisdirection': 'ltr' },
    de: { 'core.a': 'a-de', 'core.b': 'b-de' },
    'de-du': { 'core.a': 'a-du', 'core.parentlanguage': 'de' },
    ar: { 'core.thisdirection': 'rtl' },
    cs: {},
    hy: {},
    km: {},
    pl: {},
    ro: {},
};

describe('CoreLangProvider', () => {
    let translate: TranslateService;
    const device = { value: 'en' };
    const texts = (...names: string[]) => names.map((name) => translate.instant(`core.${name}`));

    const start = async (stored?: string) => {
        if (stored) {
            await TestBed.inject(CoreConfigProvider).set('current_language', stored);
        }
        const lang = TestBed.inject(CoreLangProvider);
        translate = TestBed.inject(TranslateService);
        // The start-up switch ends when the choice is stored, and dates are written its way.
        const code = await lang.getCurrentLanguage();
        await vi.waitFor(async () => {
            expect(await TestBed.inject(CoreConfigProvider).get('current_language')).toBe(code);
            expect(dayjs.locale()).toBe(dateLocales[code]?.name ?? dayjs.locale());
        });

        return lang;
    };

    beforeEach(() => {
        vi.spyOn(CoreAppProvider, 'isAutomated').mockReturnValue(false);
        vi.spyOn(globalThis, 'fetch').mockImplementation(async (url) => {
            const table = files[String(url).replace(/.*\/|\.json$/g, '')];

            return new Response(JSON.stringify(table), { status: table ? 200 : 404 });
        });
        TestBed.configureTestingModule({
            providers: [
                provideTesting(),
                provideTranslateService({ fallbackLang: 'en', loader: provideTranslateLoader(CoreLangLoader) }),
                { provide: DeviceGlobalization, useValue: { getPreferredLanguage: async () => device } },
            ],
        });
    });

    afterEach(() => vi.restoreAllMocks());

    it.each([
        ['en-US', undefined, 'en-us'],
        ['pt-PT', undefined, 'pt'],
        ['es-ES', undefined, 'es'],
        ['sr-Latn-RS', undefined, 'sr-lt'],
        ['nb-NO', undefined, 'no'],
        ['zh-Hans-CN', undefined, 'zh-cn'],
        ['zh-Hant-HK', undefined, 'zh-tw'],
        ['xx-YY', undefined, 'en'],
        ['de', 'fr', 'fr'],
        ['', undefined, 'en'],
    ])('speaks, on a device set to "%s" with %s stored, %s', async (preferred, stored, expected) => {
        device.value = preferred;
        const lang = await start(stored);

        expect(await lang.getCurrentLanguage()).toBe(expected);
    });

    it('looks texts up in the language, its parent, and English, and writes dates its way', async () => {
        const lang = await start('en');
        await lang.changeCurrentLanguage('de-du');

        expect(texts('a', 'b', 'c')).toEqual(['a-du', 'b-de', 'c']);
        expect(dayjs('2026-03-02').format('MMMM')).toBe('März');

        await lang.changeCurrentLanguage('cs');
        expect(['D. MMMM', 'MMMM YYYY'].map((format) => dayjs('2026-01-13').format(format))).toEqual(['13. ledna', 'leden 2026']);
        await lang.changeCurrentLanguage('ro');
        expect(dayjs('2026-12-24').format('dddd, D MMMM')).toBe('joi, 24 decembrie');
        await lang.changeCurrentLanguage('pl');
        expect(dayjs('2026-12-24').format('D[ ]MMMM')).toBe('24 grudnia');
        await lang.changeCurrentLanguage('hy');
        expect(['MMMM D', 'YYYY MMMM'].map((format) => dayjs('2026-12-24').format(format))).toEqual([
            'դեկտեմբերի 24',
            '2026 դեկտեմբեր',
        ]);
        await lang.changeCurrentLanguage('km');
        expect(dayjs('2026-12-21T12:05').format('dddd, h:mm A')).toBe('ចន្ទ, 12:05 PM');
        await lang.changeCurrentLanguage('ar');
        expect(dayjs('2026-12-21').format('dddd')).toBe('الاثنين');
        expect(document.documentElement.dir).toBe('rtl');
        await lang.changeCurrentLanguage('en');
        expect(document.documentElement.dir).toBe('ltr');
        expect(dayjs('2026-03-02').format('L')).toBe('02/03/2026');
    });

    it.each(Object.entries(dateLocales))('tells noon from midnight in %s', async (_code, { name, load }) => {
        await load();
        correctNames(name);
        const tell = (hour: number) =>
            dayjs(new Date(2026, 11, 21, hour))
                .locale(name)
                .format('h A');

        expect([12, 13, 23].map(tell).filter((time, index) => time === tell([0, 1, 11][index]))).toEqual([]);
    });

    it('asks again for the texts that every screen falls back on, so that nobody is left with their keys', async () => {
        vi.useFakeTimers();
        vi.mocked(fetch).mockRejectedValueOnce(new Error('No network')).mockRejectedValueOnce(new Error('No network'));
        TestBed.inject(CoreLangProvider);
        const text = TestBed.inject(TranslateService).getAsync('core.a');

        await vi.advanceTimersByTimeAsync(5000);
        vi.useRealTimers();
        await expect(text).resolves.toBe('a');
    });

    it('keeps the language and its texts when another one cannot be loaded', async () => {
        const lang = await start('en');
        await lang.changeCurrentLanguage('de');

        await expect(lang.changeCurrentLanguage('fr')).rejects.toThrow();
        expect(texts('a')).toEqual(['a-de']);
        expect(dayjs('2026-03-02').format('MMMM')).toBe('März');
        expect(await lang.getCurrentLanguage()).toBe('de');
        expect(await TestBed.inject(CoreConfigProvider).get('current_language')).toBe('de');
    });

    it("lays the site's texts over those of site plugins, and both over its own, and takes them away again", async () => {
        const lang = await start('en');
        const shows = (expected: string[]) => vi.waitFor(() => expect(texts('a', 'b', 'c', 'new')).toEqual(expected));

        lang.loadCustomStrings('core.a|site|en\r\ncore.a|twice|en\nbv.new|new|en|ignored\nnonsense|x\nbv.a|du|de_du');
        lang.addSitePluginsStrings('en', { a: 'plugin', b: 'plugin' }, 'core.');
        await shows(['twice', 'plugin', 'c', 'new']);

        await lang.changeCurrentLanguage('de-du');
        await shows(['du', 'b-de', 'c', 'new']);

        await lang.changeCurrentLanguage('en');
        lang.clearCustomStrings();
        await shows(['plugin', 'plugin', 'c', 'core.new']);
    });

    it('shows texts for a language to those who already read a variant of it', async () => {
        const lang = await start('de-du');
        const shows = (expected: string[]) => vi.waitFor(() => expect(texts('a', 'b', 'new')).toEqual(expected));
        const announced: string[] = [];
        translate.onLangChange.subscribe((event) => announced.push(event.lang));

        lang.addSitePluginsStrings('en', { new: 'new' }, 'core.');
        lang.addSitePluginsStrings('de', { new: 'neu' }, 'core.');
        lang.loadCustomStrings('core.a|site|de\ncore.b|site|de');
        await shows(['a-du', 'site', 'neu']);
        await vi.waitFor(() => expect(announced).toEqual(['de-du']));

        lang.clearCustomStrings();
        await shows(['a-du', 'b-de', 'neu']);
    });

    it('turns the placeholders of sites into its own', async () => {
        const lang = await start('en');
        lang.addSitePluginsStrings('en', { a: '{$a->x}/{$a->y}', b: '{$a} of {{$a}}' }, 'core.');

        await vi.waitFor(() => expect(translate.instant('core.a', { $a: { x: 1, y: 2 } })).toBe('1/2'));
        expect(translate.instant('core.b', { $a: 3 })).toBe('3 of 3');
    });
});
