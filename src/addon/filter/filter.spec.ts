import { TestBed } from '@angular/core/testing';

import { CoreSite } from '@providers/site';
import { CoreLangProvider } from '@providers/lang';
import { provideTesting } from '@testing/providers';

import { AddonFilterMediaPluginHandler } from './mediaplugin/providers/handler';
import { AddonFilterMultilangHandler } from './multilang/providers/handler';

describe('Filters of texts', () => {
    beforeEach(() => TestBed.configureTestingModule({ providers: [provideTesting()] }));

    it('keep one language, also over several lines, where the site has not done it', async () => {
        vi.spyOn(TestBed.inject(CoreLangProvider), 'getCurrentLanguage').mockResolvedValue('en');
        const handler = TestBed.inject(AddonFilterMultilangHandler);
        const text = '<span lang="es" class="multilang">Hola,\n<b>tú</b></span><span lang="en">Hello,\nyou</span>!';
        expect(await handler.filter(text, {} as never, {})).toBe('Hello,\nyou!');

        const site = (release: number) => ({ isVersionGreaterEqualThan: () => release >= 3.7 }) as unknown as CoreSite;
        expect(handler.shouldBeApplied({}, site(3.7))).toBe(false);
        expect(handler.shouldBeApplied({}, site(3.6))).toBe(true);
        expect(handler.shouldBeApplied({ wsNotFiltered: true }, site(3.8))).toBe(true);
    });

    const setup = (src: string, tech = 'youtube') => JSON.stringify({ techOrder: [tech], sources: [{ src }] });
    const film = setup('https://www.youtube.com/watch?v=abcdefghijk&start=5');

    it('show films of a video service in its own frame', () => {
        const handler = TestBed.inject(AddonFilterMediaPluginHandler);
        const text = `<p>a <video id="one" class="video-js" data-setup='${film}'><source src="x"></video> b</p>
            <video class="video-js" data-setup="" data-setup-lazy='${film}'></video>`;
        const src = 'src="https://www.youtube.com/embed/abcdefghijk?start=5"';
        const rest = 'frameborder="0" allowfullscreen="1" width="100%" height="300"></iframe>';
        expect(handler.filter(text).replace(/\s+/g, ' ')).toBe(
            `<p>a <iframe id="one" ${src} ${rest} b</p> <iframe id="" ${src} ${rest}`,
        );
    });

    it.each([
        ['another player', `class="other" data-setup='${film}'`],
        ['another technology', `class="video-js" data-setup='${setup('https://youtu.be/abcdefghijk', 'html5')}'`],
        ['no film', `class="video-js" data-setup='${setup('https://youtu.be/abc')}'`],
        ['another address', `class="video-js" data-setup='${setup('https://evil.example/watch?v=abcdefghijk')}'`],
        ['a broken description', 'class="video-js" data-setup="{"'],
        ['an empty description', 'class="video-js" data-setup="null"'],
    ])('leave a film as it is with %s', (_name, attributes) => {
        expect(TestBed.inject(AddonFilterMediaPluginHandler).filter(`<video ${attributes}></video>`)).toContain('<video');
    });
});
