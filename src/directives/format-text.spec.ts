import { ChangeDetectionStrategy, Component, signal } from '@angular/core';
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { TranslateService } from '@ngx-translate/core';

import type { NavController } from '@navigation/nav-controller';
import { CoreModals } from '@navigation/modals';
import { CoreFilepoolFiles } from '@providers/filepool/files';
import { CoreSite } from '@providers/site';
import { CoreLinks } from '@providers/links';
import { CoreFilterDefaultHandler } from '@providers/filter/default-filter';
import { CoreFilterDelegate } from '@providers/filter/delegate';
import { CoreEventsProvider } from '@providers/events';
import { CoreFileProvider } from '@providers/file';
import { CoreFileHelperProvider } from '@providers/file-helper';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { wrapFormulas } from '@addon/filter/mathjaxloader/classes/formula-marker';
import { provideTesting } from '@testing/providers';

import { CoreFormatTextDirective } from './format-text';
import { CoreLinkOpener } from './link-opener';

const SITE = 'https://site.example';
/**
 * Resolved against the base of the test page, so that it is a whole address and can be compared as
 * text with what stands in the attribute.
 */
const STORED = new URL('/stored/a.png', document.baseURI).href;
/**
 * It ends in a.png, which the mocks cut out as the stored name. The part /webservice matters in
 * the link test, where the download is expected to go without it.
 */
const FILE = `${SITE}/webservice/pluginfile.php/1/a.png`;

/**
 * Since the inputs are signals that the template reads, setting one is enough for the next change
 * detection to reach the directive, although the host is OnPush. The count behind afterRender is
 * what tests wait on.
 */
@Component({
    selector: 'core-test-host',
    template: `
        <core-format-text
            [text]="text()"
            [clean]="clean()"
            [singleLine]="singleLine()"
            [maxHeight]="maxHeight()"
            [fullOnClick]="fullOnClick()"
            [contextLevel]="contextLevel()"
            [contextInstanceId]="5"
            [wsNotFiltered]="wsNotFiltered()"
            (afterRender)="renders.set(renders() + 1)"
        />
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreFormatTextDirective],
})
class HostComponent {
    readonly text = signal('');
    readonly clean = signal(false);
    readonly singleLine = signal(false);
    readonly maxHeight = signal(0);
    readonly fullOnClick = signal(false);
    readonly wsNotFiltered = signal(false);
    /**
     * Undefined until a test names a context. The tests with filters set it, to course or module.
     */
    readonly contextLevel = signal<string | undefined>(undefined);
    /**
     * It only grows, so a test has to compare it with the value from before its own change, not
     * with a fixed number.
     */
    readonly renders = signal(0);
}

describe('CoreFormatTextDirective', () => {
    let fixture: ComponentFixture<HostComponent>;
    let element: HTMLElement;
    // What the mocked getElementHeight answers, read at the time of each call, so that a test can
    // change it between two measurements. 100 is more than the 80 that tests give as maxHeight, so
    // a text counts as too high unless a test says otherwise.
    let height: number;
    // It is cast to CoreSite where it is used, so the compiler does not tell when code under test
    // begins to need a member that is not here. Such a call fails only at run time.
    const site = {
        canDownloadFiles: vi.fn(() => true),
        // An undefined address gives false and not undefined, because of the double negation.
        containsUrl: (url?: string) => !!url?.startsWith(SITE),
        getId: () => 'site1',
        getSiteHomeId: () => 1,
        getToken: () => 'thetoken',
        getURL: () => SITE,
        isFeatureDisabled: () => false,
        isVersionGreaterEqualThan: vi.fn((_version: string) => true),
        openInBrowserWithAutoLogin: vi.fn(async () => undefined),
        wsAvailable: () => false,
    };
    // Both get their answers in beforeEach, so a test may replace one without changing the next
    // test. Pictures are answered by getSrc, addresses in styles and sources of players by getUrl.
    const filepool = { getSrc: vi.fn(), getUrl: vi.fn() };
    // False means that nothing in the app has taken the link, which lets a tap go on to the
    // browser, where the tests can see it arrive.
    const links = { handleLink: vi.fn(async () => false) };
    const files = { downloadAndOpenFile: vi.fn(async () => undefined) };

    // Gives the inner HTML once the directive has rendered. Inputs from an earlier call in the
    // same test stay as they were: after a call with clean, one with singleLine alone has both. A
    // call that changes no signal gives the directive nothing new to render, and the wait may run
    // into its timeout.
    const render = async (text: string, inputs: Partial<Record<keyof HostComponent, unknown>> = {}) => {
        const renders = fixture.componentInstance.renders();
        for (const [name, value] of Object.entries({ text, ...inputs })) {
            // The cast treats each input as a signal of strings, since the name is known only at
            // run time. Numbers and booleans pass through unchanged.
            fixture.componentInstance[name as 'text'].set(value as string);
        }
        fixture.detectChanges();
        // The count has to be taken before the signals are set, or a quick render would already be
        // in it and the wait would never end.
        await vi.waitUntil(() => fixture.componentInstance.renders() > renders, { interval: 1 });
        // Lookups of files begin after the text is in the page. One turn of the timer queue lets
        // the mocked promises settle, so that their addresses are in the HTML that is returned.
        await new Promise((resolve) => setTimeout(resolve));

        return element.innerHTML;
    };

    beforeEach(() => {
        // This forgets recorded calls but keeps implementations. Whatever a test changes for good
        // on the shared mocks has to be set again, as the next two lines do for the file pool.
        vi.clearAllMocks();
        filepool.getSrc.mockImplementation(async ({ url }: { url: string }) => `/stored/${url.split('/').at(-1)}`);
        filepool.getUrl.mockImplementation(async ({ url }: { url: string }) => `${url}?token=thetoken`);
        // Providers have to be complete before the first inject below, as the testing module
        // cannot be configured any more once it has been used.
        TestBed.configureTestingModule({
            providers: [
                provideTesting(),
                { provide: CoreFilepoolFiles, useValue: filepool },
                { provide: CoreFileProvider, useValue: { convertFileSrc: (url: string) => url } },
                { provide: CoreLinks, useValue: links },
                { provide: CoreFileHelperProvider, useValue: files },
            ],
        });
        // The second word is expected further down as the title of the page that shows a whole
        // text.
        TestBed.inject(TranslateService).setTranslation('en', { core: { showmore: 'Show more', description: 'Description' } });
        const sites = TestBed.inject(CoreSitesProvider);
        // All three ways to a site lead to the same one, so texts belong to the current site, and
        // frames with its address take the branch for people who are logged in.
        vi.spyOn(sites, 'getSite').mockResolvedValue(site as unknown as CoreSite);
        vi.spyOn(sites, 'getCurrentSite').mockReturnValue(site as unknown as CoreSite);
        vi.spyOn(sites, 'getCurrentSiteId').mockReturnValue('site1');
        height = 100;
        vi.spyOn(TestBed.inject(CoreDomUtilsProvider), 'getElementHeight').mockImplementation(() => height);

        // Made only after the spies, so that nothing the directive does while it is created gets
        // past them. Change detection does not run yet: the first render of a test does that.
        fixture = TestBed.createComponent(HostComponent);
        element = fixture.nativeElement.querySelector('core-format-text');
        // In the document, elements count as connected, selections work and events reach listeners
        // above. A picture outside it would be told an error after its lookup.
        document.body.append(fixture.nativeElement);
    });

    it('shows what is safe of a text, and hides nothing for good', async () => {
        // Nothing has been rendered here, as change detection has not run. The class has to be
        // gone after the first render, or the text would stay invisible.
        expect(element.classList).toContain('opacity-hide');

        expect(await render(' <p onclick="attack()">Text</p><script>attack()</script> ')).toBe('<p>Text</p>');
        expect(element.classList).not.toContain('opacity-hide');
        expect(await render('')).toBe('');
    });

    it('shows plain text as such, whatever its entities hide', async () => {
        // It holds a real tag, a line break and a tag written in entities. The first is dropped,
        // the second kept as a break or a space, and the third has to stay readable text: decoding
        // it before tags are taken out would lose it, and decoding it afterwards would make an
        // element of it.
        const text = '<b>a</b>\n&lt;img src=x onerror=attack()&gt; x &lt; 5';

        expect(await render(text, { clean: true })).toBe('a<br>&lt;img src=x onerror=attack()&gt; x &lt; 5');
        // The clean input is still on from the render above. What changes is the line break, which
        // becomes a space.
        expect(await render(text, { singleLine: true })).toBe('a &lt;img src=x onerror=attack()&gt; x &lt; 5');
    });

    it('is read from the side that most words of the newest text tell', async () => {
        // One Latin word stands against three Arabic ones. With dir auto, a browser would go by
        // the first letter with a direction, the H, and read the text from the left.
        await render('HTML هي لغة ترميز');
        expect(element.dir).toBe('rtl');
        await render('<p>HTML is a language.</p><ul><li>One</li></ul>');
        expect(element.dir).toBe('auto');
        // Here the direction stands on an item within the list and not on the text, and the text
        // as a whole has to follow it.
        await render('<ul><li dir="rtl">المد</li></ul>');
        expect(element.dir).toBe('rtl');
    });

    it('shows code among Arabic words as it was written, and no poem from the left', async () => {
        await render(
            '<p>اكتب <code>x = 5;</code> ثم:</p><pre>if (a) {\n  # نعم\n}</pre><pre>قفا نبك</pre><pre dir="rtl">HTML</pre>',
        );
        // In the order of the document: the inline code, the block whose only Arabic is in a
        // comment, the block with nothing but Arabic, and the block whose author has set a
        // direction, which is kept although its letters are Latin.
        expect(Array.from(element.querySelectorAll<HTMLElement>('code, pre'), ({ dir }) => dir)).toEqual([
            'ltr',
            'ltr',
            'rtl',
            'rtl',
        ]);
    });

    it('can be pushed aside where its lines do not break, as those of pasted code', async () => {
        const isWide = async (style: string) => {
            await render(`<div style="${style}">const a = 1;</div>`);

            return element.classList.contains('core-wide-text');
        };
        expect(await isWide('white-space:pre')).toBe(true);
        expect(await isWide('white-space: nowrap;')).toBe(true);
        // The value begins with the same three letters as the first one but lets lines break, so
        // looking for a mere beginning would be wrong.
        expect(await isWide('white-space: pre-wrap;')).toBe(false);
    });

    it('takes the side of the page where no letter tells a direction', async () => {
        // Digits, a slash and a full stop have no direction of their own. One Hebrew word in the
        // next text has to take the class away again.
        await render('<b>78.00</b> / 100.00');
        expect(element.classList).toContain('core-no-words');
        await render('<b>78.00</b> נקודות');
        expect(element.classList).not.toContain('core-no-words');
    });

    describe('with filters', () => {
        // Clearing mocks keeps implementations, so a test that lets texts reach this filter has to
        // say itself what it answers, and must not count on the answers of the test before.
        const filter = vi.fn<(text: string) => Promise<string>>();

        beforeEach(async () => {
            class Handler extends CoreFilterDefaultHandler {
                override filterName = 'test';
                override filter = filter;
            }
            const delegate = TestBed.inject(CoreFilterDelegate);
            delegate.registerHandler(new Handler());
            // Handlers take part only after this, so it has to be awaited before a test renders
            // anything.
            await delegate.updateHandlers();
        });

        it('drops what an earlier text becomes after a later one', async () => {
            // A promise that the test settles itself, to bring the two answers back in the wrong
            // order.
            const slow = Promise.withResolvers<string>();
            filter.mockReturnValueOnce(slow.promise).mockResolvedValueOnce('new');
            // Set by hand, because the helper would wait for a render while the filter still holds
            // this text back.
            fixture.componentInstance.text.set('old');
            fixture.componentInstance.contextLevel.set('module');
            fixture.detectChanges();
            // The first call has to have happened before the next text is set. Otherwise the later
            // text could take the slow answer, and the test would show nothing about the order.
            await vi.waitUntil(() => filter.mock.calls.length);

            expect(await render('newer')).toBe('new');
            slow.resolve('old');
            // Gives the late answer time to do harm. Without this turn the check would run before
            // anything could have replaced the text.
            await new Promise((resolve) => setTimeout(resolve));
            expect(element.innerHTML).toBe('new');
        });

        it('shows a name before its filters are known, but nothing that they may have to do with', async () => {
            // The filter never answers, so whatever appears was shown without it.
            filter.mockReturnValue(new Promise(() => undefined));
            fixture.componentInstance.contextLevel.set('course');
            // The text with a maxHeight of 120 is measured as 100 high and is therefore not
            // shortened. The last two hold marks that filters look for, languages and a formula,
            // and stay hidden, or people would see them raw for a moment.
            for (const [text, shown, maxHeight = 0] of [
                ['Life on the shore', 'Life on the shore'],
                ['<p>Come <b>early</b></p>', '<p>Come <b>early</b></p>', 120],
                ['<span lang="de">Strand</span><span lang="en">Shore</span>', ''],
                ['The length \\(x^2\\)', ''],
            ] as [string, string, number?][]) {
                // What the case before has shown must not pass for the result of this one. The
                // calls are cleared for the same reason: the wait below would end at once on an
                // old call.
                element.replaceChildren();
                filter.mockClear();
                fixture.componentInstance.maxHeight.set(maxHeight);
                fixture.componentInstance.text.set(text);
                fixture.detectChanges();
                await vi.waitUntil(() => filter.mock.calls.length);
                expect(element.innerHTML).toBe(shown);
            }
        });

        it('spares filters only what they would leave as it is', async () => {
            class Handler extends CoreFilterDefaultHandler {
                override filterName = 'test';
                override filter = filter;
                readonly needsMarks = true;
            }
            filter.mockImplementation(async (text) => text);
            const delegate = TestBed.inject(CoreFilterDelegate);
            // The entry that beforeEach has registered is replaced directly in the delegate's map,
            // which bracket access reaches whatever its visibility. The handlers have to be
            // updated afterwards for the new one to count.
            (delegate['handlers'] as Record<string, unknown>)['test'] = new Handler();
            await delegate.updateHandlers();
            fixture.componentInstance.contextLevel.set('course');

            expect(await render('<p>All <b>words</b></p>')).toBe('<p>All <b>words</b></p>');
            expect(filter).not.toHaveBeenCalled();
            // A formula, a language block and a link: one example for each kind of mark that has
            // to bring the filter into play. The text above has tags but none of these marks.
            for (const text of ['<p>\\(x\\)</p>', '<p>{mlang de}Strand{mlang}</p>', '<p><a>Shore</a></p>']) {
                filter.mockClear();
                await render(text);
                expect(filter).toHaveBeenCalledOnce();
            }
        });

        it('cleans what filters make, and shows the text when they fail', async () => {
            // What comes back from a filter goes through the same treatment as a text of the site:
            // the handler attribute goes, and the unknown element leaves its content behind.
            filter.mockResolvedValueOnce('<b onclick="x()">b</b><nolink>c</nolink>');
            expect(await render('a', { contextLevel: 'course' })).toBe('<b>b</b>c');

            // It fails as a whole here, not just one handler. The context is still course from the
            // render above, so filtering is tried.
            vi.spyOn(TestBed.inject(CoreFilterDelegate), 'filterText').mockRejectedValueOnce(new Error());
            expect(await render('text')).toBe('text');
        });
    });

    it('shows images from the device, and keeps those that are not found', async () => {
        filepool.getSrc.mockImplementation(async ({ url }: { url: string }) => {
            if (url.includes('missing')) {
                throw new Error('Not found.');
            }

            return STORED;
        });
        await render(`<img src="${FILE}" width="50%"><img src="${SITE}/missing.png"><img src="data:image/png;base64,AA">`);
        const [stored, missing, inline] = element.querySelectorAll('img');

        expect(stored.getAttribute('src')).toBe(STORED);
        expect(stored.getAttribute('data-original-src')).toBe(FILE);
        // The width attribute has become a style, which is how a percentage survives the box put
        // around the picture.
        expect(stored.style.width).toBe('50%');
        // Its address was taken out before the text came into the page and put back when the
        // lookup failed. The last picture never lost its own, as only addresses over HTTP are
        // taken out.
        expect(missing.getAttribute('src')).toBe(`${SITE}/missing.png`);
        expect(inline.getAttribute('src')).toBe('data:image/png;base64,AA');
    });

    it('keeps pictures in tables large enough to be seen, and icons as small as they were made', async () => {
        // Styles with the smallest width expected, which is the least of the natural width 500,
        // the limit 160 and the author's pixels. So 300px gives 160 and 40px gives 40. Percentages
        // count as no limit. A height alone, or a width in em, leaves the picture without a
        // smallest width, as its author has already made it small.
        const cases = {
            '': '160px',
            'width: 100%; height: auto': '160px',
            'max-width: 100%': '160px',
            'width: 300px; height: 200px': '160px',
            'width: 40px': '40px',
            'max-width: 32px': '32px',
            'height: 24px': '',
            'width: 2em': '',
        };
        const cells = Object.keys(cases).map((style) => `<td><img src="data:image/png;base64,AA" style="${style}"></td>`);
        await render(`<table><tbody><tr>${cells.join('')}</tr></tbody></table>`);
        const images = [...element.querySelectorAll('img')];
        for (const image of images) {
            // The data is no real picture and has no size. The width has to be there before the
            // load event, since the listener reads it then and listens only once.
            Object.defineProperty(image, 'naturalWidth', { value: 500 });
            image.dispatchEvent(new Event('load'));
        }

        expect(images.map(({ style }) => style.minWidth)).toEqual(Object.values(cases));
    });

    it('opens images larger than the text whole, by their own address', async () => {
        const viewImage = vi.spyOn(TestBed.inject(CoreDomUtilsProvider), 'viewImage').mockReturnValue(undefined as never);
        vi.stubGlobal('innerWidth', 320);
        // The entity in the markup is a plain ampersand in the attribute, and so it has to arrive
        // at the viewer.
        const image = (width: string) => `<img src="${FILE}?a=1&amp;b=2" alt="Map" width="${width}">`;
        await render(`${image('600')}<a href="${SITE}">${image('600')}</a>${image('50%')}`);
        vi.unstubAllGlobals();
        const buttons = element.querySelectorAll<HTMLElement>('.core-image-viewer-icon');
        buttons[0].click();

        // Of three pictures only the first gets a button: 600 pixels are wider than the window of
        // 320. The second already leads somewhere as part of a link, and the third follows the
        // width of the text.
        expect(buttons).toHaveLength(1);
        expect(viewImage).toHaveBeenCalledExactlyOnceWith(`${FILE}?a=1&b=2`, 'Map', undefined, undefined, true);
    });

    it.each([
        ['a link', `<a href="${FILE}">the worksheet</a>`, `<a href="${FILE}">the worksheet</a>`],
        ['a picture', `<img src="${FILE}" alt="A crab">`, `<a href="${FILE}">A crab</a>`],
        ['a picture in a link', `<a href="${SITE}/my/"><img src="${FILE}" alt="Tides"></a>`, `<a href="${SITE}/my/">Tides</a>`],
        ['a sound', `<audio><source src="${FILE}"></audio>`, `<a href="${FILE}">${FILE.split('/').at(-1)}</a>`],
        ['somebody', `<img src="${SITE}/pluginfile.php/5/user/icon/f1" alt="Ann">`, ''],
    ])('lets people open in a browser what the site keeps from the app: %s', async (_, text, shown) => {
        // It stays in force until it is set back below, as clearing the mocks would not undo it.
        site.canDownloadFiles.mockReturnValue(false);
        // The film comes from elsewhere and stays a player. Only its poster belongs to the site,
        // which would not hand it to the app.
        await render(`<p>See ${text}</p><video src="https://films.example/a.mp4" poster="${FILE}"></video>`);
        element.querySelector('a')?.click();
        // The picture of a person leaves no link behind, so there is nothing to tap and no call is
        // expected.
        await vi.waitFor(() => expect(site.openInBrowserWithAutoLogin).toHaveBeenCalledTimes(shown ? 1 : 0));
        site.canDownloadFiles.mockReturnValue(true);

        expect(element.querySelector('p')!.innerHTML).toBe(`See ${shown}`);
        expect(element.querySelector('video')!.hasAttribute('poster')).toBe(false);
    });

    it('replaces whole addresses in styles only', async () => {
        // The first address is the beginning of the second. Replacing it wherever it occurs would
        // make /stored/1?x of the other.
        filepool.getUrl.mockImplementation(async ({ url }: { url: string }) =>
            url.endsWith('a.png') ? '/stored/1' : '/stored/2',
        );
        await render(`<p style="background: url('${SITE}/a.png'), url('${SITE}/a.png?x')">x</p>`);

        // Browsers write a style back with quotes of their own choice, hence the optional ones.
        expect(element.querySelector('p')?.getAttribute('style')).toMatch(
            /url\(['"]?\/stored\/1['"]?\), url\(['"]?\/stored\/2['"]?\)/,
        );
    });

    it('gives players new sources, and downloads what is played', async () => {
        vi.spyOn(HTMLMediaElement.prototype, 'load').mockReturnValue();
        // The answer must not depend on what the browser running the tests can play. An empty
        // string means that it cannot.
        vi.spyOn(HTMLMediaElement.prototype, 'canPlayType').mockImplementation((type) => (type === 'video/mp4' ? 'maybe' : ''));
        const film = `<source src="${FILE}.mov" type="video/quicktime"><source src="${FILE}.mp4" type="video/mp4">`;
        await render(`<video>${film}</video>`);
        // Addresses of sources are first moved to another attribute, so one that has a src again
        // has been given its new address. The token in it comes from the mock of getUrl.
        const sources = [...element.querySelectorAll('source')].filter((source) => source.hasAttribute('src'));

        // Browsers play most films of iPhones, but only if they are not told of what type these are.
        expect(sources.map((source) => [source.getAttribute('src'), source.getAttribute('type')])).toEqual([
            [`${FILE}.mov?token=thetoken#brelvomobile-embedded`, null],
            [`${FILE}.mp4?token=thetoken#brelvomobile-embedded`, 'video/mp4'],
        ]);
    });

    it.each([
        ['of elsewhere', 'https://other.example/', true, 'https://other.example/'],
        [
            'of Vimeo',
            'https://player.vimeo.com/video/123',
            true,
            `${SITE}/media/player/vimeo/wsplayer.php?video=123&token=thetoken`,
        ],
        [
            'of Vimeo on an old site',
            'https://player.vimeo.com/video/123',
            false,
            `${SITE}/media/player/vimeo/wsplayer.php?video=123&token=thetoken&width=560&height=315`,
        ],
    ])('loads frames %s as they can be shown', async (_name, src, isNew, shown) => {
        // The old site still answers true for 3.4, from which on it has the player, and false for
        // 3.7. That second answer adds width and height to the address, here the 560 and 315 of
        // the frame.
        site.isVersionGreaterEqualThan.mockImplementation((version) => isNew || version !== '3.7');
        await render(`<iframe src="${src}" width="560" height="315"></iframe>`);
        // The address is set only after an asynchronous lookup, so the test waits for it. A wrong
        // address shows as a timeout, not as a difference.
        await vi.waitUntil(() => element.querySelector('iframe')?.src === shown);
    });

    it('opens framed pages of the site, where people are logged in, in a window', async () => {
        const url = `${SITE}/mod/page/view.php`;
        await render(`<iframe src="${url}" height="90" style="opacity: 0; position: absolute"></iframe>`);
        const button = element.querySelector<HTMLElement>('.core-frame-button');

        // The height attribute of the frame lives on as a style, but its own style does not, or
        // the button could be invisible or lie over other things.
        expect(button?.getAttribute('style')).toBe('height: 90px;');
        expect([element.querySelector('iframe'), site.openInBrowserWithAutoLogin.mock.calls]).toEqual([null, []]);
        button?.click();
        expect(site.openInBrowserWithAutoLogin).toHaveBeenCalledExactlyOnceWith(url);
    });

    it('leads from frames with a path to the site, and never to the app', async () => {
        // Five cases in one text: a path without a leading slash, an object, a site file, a path
        // with a tab in it, and a frame without an address. Browsers drop the tab when they read
        // an address, which leaves two slashes and the host of the app itself.
        await render(
            `<iframe title="a" src="mod/page/view.php?id=2"></iframe><object title="b" data="/mod/url/view.php"></object>` +
                `<iframe src="/webservice/pluginfile.php/1/tides.html"></iframe>` +
                `<iframe src="/\t/${location.host}/"></iframe><iframe></iframe>`,
        );
        element.querySelectorAll<HTMLElement>('.core-frame-button').forEach((button) => button.click());

        const opened = site.openInBrowserWithAutoLogin.mock.calls;
        // Exactly these two, in the order of the text. The file has become a link instead, and the
        // last two frames are gone without a button.
        expect(opened).toEqual([[`${SITE}/mod/page/view.php?id=2`], [`${SITE}/mod/url/view.php`]]);
        expect(element.querySelector('a')?.textContent).toBe('tides.html');
        expect(element.querySelector('iframe')).toBeNull();
    });

    it('links to documents that browsers refuse to show in a confined frame', async () => {
        const address = 'https://other.example/tide%20table.pdf';
        await render(`<iframe src="${address}#page=2"></iframe><object data="${address}"></object>`);

        expect(element.querySelector('iframe, object')).toBeNull();
        // The name is the last part of the path, without the fragment and with %20 decoded. The
        // frame and the object come to the same link.
        expect([...element.querySelectorAll('a')].map(({ textContent }) => textContent)).toEqual([
            'tide table.pdf',
            'tide table.pdf',
        ]);
    });

    it.each([
        ['a page of the site', `${SITE}/course/view.php?id=2`],
        ['a site file', FILE],
        ['another site', 'https://other.example/'],
    ])('opens a link to %s', async (name, href) => {
        const openInBrowser = vi.spyOn(TestBed.inject(CoreUtilsProvider), 'openInBrowser').mockReturnValue();
        await render(`<a href="${href}">x</a>`);
        // Without bubbles a listener further up would not hear it, and without cancelable
        // defaultPrevented would stay false whatever the code does.
        const click = new MouseEvent('click', { bubbles: true, cancelable: true });
        element.querySelector('a')!.dispatchEvent(click);
        // Whoever taps twice wants it once.
        element.querySelector('a')!.click();
        await new Promise((resolve) => setTimeout(resolve));

        expect(click.defaultPrevented).toBe(true);
        // A site file is not offered to the app's links at all. The other two are offered once
        // despite two taps, and refused by the mock.
        expect(links.handleLink.mock.calls).toEqual(name === 'a site file' ? [] : [[href, undefined, undefined, true, true]]);
        expect(site.openInBrowserWithAutoLogin.mock.calls).toEqual(name === 'a page of the site' ? [[href]] : []);
        // Only the first argument is compared. The address loses its /webservice part:
        // /webservice/pluginfile.php/1/a.png becomes /pluginfile.php/1/a.png.
        expect(files.downloadAndOpenFile.mock.calls.map(([file]: unknown[]) => file)).toEqual(
            name === 'a site file' ? [{ fileurl: href.replace('/webservice', ''), filename: 'a.png' }] : [],
        );
        expect(openInBrowser.mock.calls).toEqual(name === 'another site' ? [[href]] : []);
    });

    // Paths are resolved against the site's address with a slash at its end. Two leading slashes
    // name another host and take over only the protocol of the site. Fragments and addresses with
    // a scheme of their own stay as written.
    it.each([
        ['/course/view.php?id=2', `${SITE}/course/view.php?id=2`],
        ['mod/page/view.php?id=2', `${SITE}/mod/page/view.php?id=2`],
        ['//other.example/x', 'https://other.example/x'],
        ['#part', '#part'],
        ['mailto:a@b.example', 'mailto:a@b.example'],
    ])('leads from %s to the site, and not to the address of the app', async (href, whole) => {
        await render(`<a href="${href}">x</a>`);
        expect(element.querySelector('a')!.getAttribute('href')).toBe(whole);
    });

    it('scrolls to a place of the activity on screen, also where its whole address is given', async () => {
        const scroll = (Element.prototype.scrollIntoView = vi.fn());
        const params = { module: { id: 12, modname: 'page' } };
        const navCtrl = { active: () => ({ params }) } as unknown as NavController;
        // The first names a place that exists in the activity on screen. The second names a place
        // that is not in the text, and the third the same place in another activity, so both go
        // the usual way of links.
        const places = ['page/view.php?id=12#part2', 'page/view.php?id=12#gone', 'page/view.php?id=13#part2'];
        await render(places.map((place) => `<a href="${SITE}/mod/${place}">x</a>`).join('') + '<h2 id="part2">Part 2</h2>');
        for (const link of element.querySelectorAll('a')) {
            // Called directly and not by a tap, so that the navigation with its active page can be
            // handed in.
            await TestBed.inject(CoreLinkOpener).click(new Event('click'), link, { capture: true, navCtrl });
        }
        // The contexts of a mock are the objects it was called on, here the element that was
        // scrolled to.
        expect(scroll.mock.contexts).toEqual([element.querySelector('h2')]);
        expect(links.handleLink).toHaveBeenCalledTimes(2);
    });

    it('gives pictures an image map of their text, and makes no more areas of it than there are', async () => {
        const pictures = '<img src="data:," usemap="#ends">'.repeat(3);
        await render(`<map name="ends"><area href="https://a.b/"></map>${pictures}<map name="ends"></map>`);
        const maps = element.querySelectorAll('map');

        // A set of one value means that all three pictures point to the same map, under its new
        // name.
        expect(new Set([...element.querySelectorAll('img')].map(({ useMap }) => useMap))).toEqual(new Set([`#${maps[0].name}`]));
        // Browsers look up a map by its name in the whole document, so two texts with a map called
        // ends would otherwise get in each other's way.
        expect(maps[0].name).not.toBe('ends');
        expect(element.querySelectorAll('area')).toHaveLength(1);
    });

    it.each(['<a href="">x</a>', '<a href=" ">x</a>', '<map><area href=""></map>'])(
        'stays where it is with %s, whose address browsers take for that of the app',
        async (html) => {
            await render(html);
            const click = new MouseEvent('click', { bubbles: true, cancelable: true });
            element.querySelector('a, area')!.dispatchEvent(click);
            expect(click.defaultPrevented).toBe(true);
            expect(links.handleLink).not.toHaveBeenCalled();
        },
    );

    describe('that is high', () => {
        const tap = (target: Element = element) =>
            target.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true }));

        beforeEach(() => {
            // The width of a phone. On a large window the text would not be shortened at all, as a
            // test below shows.
            vi.stubGlobal('innerWidth', 375);
        });

        afterEach(() => {
            vi.unstubAllGlobals();
        });

        it('opens in its place, and closes again', async () => {
            await render('long', { maxHeight: 80 });
            // 100 is the measured height and 80 the limit.
            expect(element.classList).toContain('core-shortened');
            expect(element.style.maxHeight).toBe('80px');

            tap();
            expect(element.classList).not.toContain('core-shortened');
            tap();
            expect(element.classList).toContain('core-shortened');
        });

        it('opens by keyboard, behind the links in sight', async () => {
            // Two tops on either side of the limit of 80: the first link is in sight, the second
            // is cut off. The text of a link is its index in this list.
            const links = [10, 200].map((top) => ({ getBoundingClientRect: () => ({ top }) }));
            // A function and not an arrow, as it needs the link it is called on.
            vi.spyOn(HTMLAnchorElement.prototype, 'getBoundingClientRect').mockImplementation(function (this: Element) {
                return links[Number(this.textContent)].getBoundingClientRect() as DOMRect;
            });
            await render('<a href="https://a.example">0</a><a href="https://b.example">1</a>', { maxHeight: 80 });
            const strip = element.querySelector<HTMLElement>('.core-show-more')!;
            const reached = () => [...element.querySelectorAll('a')].map(({ tabIndex }) => tabIndex);
            // The hidden link is taken out of the tab order, or the focus would go to something
            // that nobody sees.
            expect(reached()).toEqual([0, -1]);

            strip.dispatchEvent(new KeyboardEvent('keydown', { key: ' ', bubbles: true, cancelable: true }));
            expect(element.classList).not.toContain('core-shortened');
            expect(strip.getAttribute('aria-expanded')).toBe('true');
            expect(reached()).toEqual([0, 0]);
        });

        it('stays whole on a large window', async () => {
            vi.stubGlobal('innerWidth', 1024);
            vi.stubGlobal('innerHeight', 768);

            expect(await render('long', { maxHeight: 80 })).toBe('long');
        });

        it('is measured again when its loading area has become visible', async () => {
            // A height of zero is what an area not yet visible gives. The text is then shortened
            // for the time being, since it cannot be known whether it fits.
            height = 0;
            fixture.nativeElement.id = 'core-loading-content-1';
            await render('short', { maxHeight: 80 });
            expect(element.classList).toContain('core-shortened');

            height = 40;
            const events = TestBed.inject(CoreEventsProvider);
            // Another loading area has finished, so the text must not be measured yet, although 40
            // would already fit.
            events.trigger(CoreEventsProvider.CORE_LOADING_CHANGED, { loaded: true, uniqueId: 'core-loading-content-2' });
            expect(element.classList).toContain('core-shortened');
            events.trigger(CoreEventsProvider.CORE_LOADING_CHANGED, { loaded: true, uniqueId: 'core-loading-content-1' });
            // 40 is below 80, so the strip for showing more has to be gone as well, not just the
            // class.
            expect(element.innerHTML).toBe('short');
        });

        it('opens whole in a page of its own when asked to', async () => {
            const viewText = vi.spyOn(TestBed.inject(CoreModals), 'viewText').mockResolvedValue();
            await render('<p>long</p><video src="data:,"></video>', { maxHeight: 80, fullOnClick: true, wsNotFiltered: true });
            // Players stop a click from going up to the text, so using one must not open the page.
            tap(element.querySelector('video')!);
            expect(viewText).not.toHaveBeenCalled();
            tap(element.querySelector('p')!);

            expect(viewText).toHaveBeenCalledWith(
                'Description',
                '<p>long</p><video src="data:,"></video>',
                expect.objectContaining({ wsNotFiltered: true }),
            );
        });
    });

    describe('when the site tells a text again', () => {
        // The id and the key in the address differ each time the site tells the text, though the
        // film is the same.
        const film = (id: string, key = 'a') =>
            `<div class="mediaplugin"><video id="${id}" controls><source src="https://films.example/a.mp4?token=${key}"></video></div>`;

        it('leaves in place what looks the same, however it is named, and changes the rest', async () => {
            await render(
                `<div class="no-overflow"><p>Watch it</p>${film('v1')}<p>Before</p><table><tr><td>1</td></tr></table></div>`,
            );
            const stays = [...element.querySelectorAll('video, p:first-child, table')];
            expect(stays).toHaveLength(3);

            await render(
                `<div class="no-overflow"><p>New</p><p>Watch it</p>${film('v2', 'b')}<p>After</p><table><tr><td>1</td></tr></table></div>`,
            );

            // The new paragraph has moved the first one to second place, hence another selector
            // than above for the same three elements.
            expect([...element.querySelectorAll('video, p:nth-child(2), table')]).toEqual(stays);
            expect(element.textContent).toBe('NewWatch itAfter1');
            // The table that stayed already has its box. Preparing the new text must not put a
            // second one around it.
            expect(element.querySelectorAll('.core-table-box')).toHaveLength(1);
        });

        it('leaves drawings whole that use parts of others', async () => {
            const draw = (text: string) =>
                `<svg><defs><linearGradient id="sea"><stop offset="1"></stop></linearGradient></defs></svg><p>${text}</p>` +
                '<svg><rect fill="url(#sea)"></rect></svg>';
            await render(draw('Before'));
            await render(draw('After'));

            expect(element.textContent).toBe('After');
            // The ids may be changed on the way into the page, so the reference is compared with
            // the id that the gradient has now.
            expect(element.querySelector('rect')!.getAttribute('fill')).toBe(
                `url(#${element.querySelector('linearGradient')!.id})`,
            );
        });

        it('makes formulas anew that were marked and not typeset yet', async () => {
            const write = (text: string) => `<p>${text}: \\[a<br>b<br>c\\] and the rest</p>`;
            await render(write('Before'));
            // It marks the formula but puts in an empty element and typesets nothing, which is the
            // state between the two steps that is to be tested.
            wrapFormulas(element, () => ({ element: document.createElement('span') }));
            await render(write('After'));

            expect(element.textContent).toBe('After: \\[abc\\] and the rest');
        });

        it('takes nothing away that somebody watches or selects, and does so afterwards', async () => {
            await render(`<p>One</p>${film('v1')}`);
            const video = element.querySelector('video')!;
            const isPaused = vi.spyOn(video, 'paused', 'get').mockReturnValue(false);

            // Set by hand, as a render that is held back would leave the helper waiting.
            fixture.componentInstance.text.set('<p>Two</p>');
            fixture.detectChanges();
            await new Promise((resolve) => setTimeout(resolve, 20));
            expect(video.isConnected).toBe(true);

            // The state has to change before the event is told, as with a real player. A listener
            // that asks whether the film still plays would otherwise hear that it does.
            isPaused.mockReturnValue(true);
            video.dispatchEvent(new Event('pause'));
            await vi.waitUntil(() => !video.isConnected, { interval: 1 });
            expect(element.innerHTML).toBe('<p>Two</p>');

            // Selected text holds back a change just as a playing film does, until the selection
            // is removed below.
            document.getSelection()!.selectAllChildren(element.querySelector('p')!);
            fixture.componentInstance.text.set('<p>Three</p>');
            fixture.detectChanges();
            await new Promise((resolve) => setTimeout(resolve, 20));
            expect(element.textContent).toBe('Two');

            document.getSelection()!.removeAllRanges();
            await vi.waitUntil(() => element.textContent === 'Three', { interval: 1 });
        });

        it('does not wait for the end of a film that moves for ever like a picture', async () => {
            await render('<table><tr><td>Room 1</td><td><video loop muted src="data:,"></video></td></tr></table>');
            const video = element.querySelector('video')!;
            // The attribute sets only how a player starts out, and may not count for one made by
            // script, so the property is set too.
            video.muted = true;
            vi.spyOn(video, 'paused', 'get').mockReturnValue(false);

            // The helper returns only after a render. If the film held the change back, this line
            // would run into its timeout.
            await render('<table><tr><td>Room 2</td><td><video loop muted src="data:,"></video></td></tr></table>');

            expect(element.textContent).toBe('Room 2');
        });

        it('replaces questions as a whole, whoever has selected something in them', async () => {
            await render('<p>1 + 1 = <input name="q1:1" value="3"></p><p>Again</p>');
            document.getSelection()!.selectAllChildren(element.querySelector('p')!);

            // In plain text the selection would hold this back. A question has to follow at once,
            // as its field has a new name and the old one would no longer fit.
            await render('<p>1 + 1 = <input name="q1:2" value=""></p><p>Again</p>');

            expect(element.querySelector('input')!.getAttribute('name')).toContain('q1:2');
        });
    });
});
