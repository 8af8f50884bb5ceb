import { KeyValueDiffers } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { TranslateService } from '@ngx-translate/core';

import { CoreConstants } from '@singletons/constants';
import { CoreAppProvider } from '@providers/app';
import { CoreEventsProvider } from '@providers/events';
import { CoreFileProvider } from '@providers/file';
import { TestOverlays } from '@testing/overlays';
import { provideTesting } from '@testing/providers';

import { CoreDomUtilsProvider } from './dom';
import { CoreDomUtilsProviderForScripts } from './dom-for-scripts';

const MB = 1024 * 1024;

describe('CoreDomUtilsProvider', () => {
    let dom: CoreDomUtilsProvider;
    let overlays: TestOverlays;
    const calculateFreeSpace = vi.fn<() => Promise<number>>();

    beforeEach(() => {
        TestBed.configureTestingModule({
            providers: [provideTesting(), { provide: CoreFileProvider, useValue: { calculateFreeSpace } }],
        });
        TestBed.inject(TranslateService).setTranslation('en', {
            core: { error: 'Fault &amp; error', networkerrormsg: 'No network', ok: 'OK' },
        });
        dom = TestBed.inject(CoreDomUtilsProvider);
        overlays = TestBed.inject(TestOverlays);
    });

    describe('errors', () => {
        const token = 'd41d8cd98f00b204e9800998ecf8427e';

        it.each([
            ['a text', 'Wrong &amp; broken', 'Wrong & broken'],
            ['a record', { message: 'Wrong', debuginfo: 'hidden' }, 'Wrong'],
            ['a record without a message', { code: 5 }, '{"code":5}'],
            ['a cancelled action', { coreCanceled: true, message: 'x' }, null],
            ['what is never shown', CoreConstants.DONT_SHOW_ERROR, null],
            ['a record of what is never shown', { message: CoreConstants.DONT_SHOW_ERROR }, null],
            [
                'several tokens',
                { message: `?token=${token}&a=1 privatetoken: "x" {"token":"abcdefgh1"} abcdefgh1` },
                '?token=secret&a=1 privatetoken: "secret" {"token":"secret"} secret',
            ],
            [
                'a token in a text',
                `https://site.example/tokenpluginfile.php/${token}/1?wstoken=${token}`,
                'https://site.example/tokenpluginfile.php/secret/1?wstoken=secret',
            ],
            [
                'an attack in entities',
                'No &lt;img src=x onerror=&quot;attack()&quot;&gt; <b>way</b>',
                'No &lt;img src=x onerror="attack()"&gt; <b>way</b>',
            ],
            ['marks that are meant', 'Use &lt;b&gt; here', '<span>Use &lt;b&gt; here</span>'],
            ['a sentence about a token', 'Invalid token: log in again', 'Invalid token: log in again'],
            ['what only looks like a tag', 'No user &lt;ann@example.org&gt;', 'No user <ann@example.org>'],
            ['nothing but an attack', '<script>attack()</script>1 < 2 & 3 > 2', '1 < 2 & 3 > 2'],
        ])('makes a message of %s', (_name, error, message) => {
            expect(dom.getErrorMessage(error)).toBe(message);
        });

        it('adds what helps to find the cause, when asked to', () => {
            dom.debugDisplay = true;

            expect(dom.getErrorMessage({ message: 'a < b', debuginfo: 'x < &amp; y', backtrace: 'one\ntwo' })).toBe(
                'a &lt; b<br><br>x &lt; &amp; y<br><br>one<br>two',
            );
            expect(dom.getErrorMessage({ debuginfo: 'x' })).toBe('{"debuginfo":"x"}');
        });

        it('shows a missing connection by a picture in the title', async () => {
            await dom.showErrorModal('core.networkerrormsg', true);
            await dom.showErrorModal('Other');
            const [offline, other] = overlays.alerts;

            expect(offline.querySelector('.alert-title svg')).toBeTruthy();
            expect(offline.querySelector('.alert-message')?.textContent).toBe('No network');
            expect(other.querySelector('.alert-title')?.textContent).toBe('Fault & error');
        });

        it('shows the default only for an error without a message of its own', async () => {
            await dom.showErrorModalDefault(dom.createCanceledError(), 'Default');
            await dom.showErrorModalDefault({ message: 'Own' }, 'Default');
            await dom.showErrorModalDefault(undefined, 'core.networkerrormsg', true);
            await dom.showErrorModalDefault({ code: 1 }, 'Default');

            expect(overlays.alerts.map((alert) => alert.options.message)).toEqual(['Own', 'No network', 'Default']);
        });
    });

    describe('before a download', () => {
        type Device = { android?: boolean; desktop?: boolean; limited?: boolean; free?: number };
        type Options = [message?: string, unknown?: string, wifi?: number, limited?: number, always?: boolean];
        type Case = [name: string, device: Device, size: number, total: boolean, options: Options, answer: string];

        const ask = async (device: Device, size: number, total: boolean, ...options: Options) => {
            const app = TestBed.inject(CoreAppProvider);
            vi.spyOn(app, 'isAndroid').mockReturnValue(!!device.android);
            vi.spyOn(app, 'isDesktop').mockReturnValue(!!device.desktop);
            vi.spyOn(app, 'isNetworkAccessLimited').mockReturnValue(!!device.limited);
            calculateFreeSpace.mockImplementation(async () => {
                if (device.free === undefined) {
                    throw new Error('The device does not tell.');
                }

                return device.free;
            });
            TestBed.inject(TranslateService).setTranslation('en', {
                core: {
                    course: {
                        availablespace: '(free)',
                        confirmdownload: 'known{{availableSpace}}',
                        confirmdownloadunknownsize: 'unknown{{availableSpace}}',
                        confirmdownloadzerosize: 'zero{{availableSpace}}',
                        confirmlimiteddownload: 'limited ',
                        confirmpartialdownloadsize: 'partial{{availableSpace}}',
                        insufficientavailablespace: 'full',
                    },
                    ok: 'OK',
                },
            });

            const allowed = dom.confirmDownloadSize({ size, total }, ...options).then(
                () => overlays.alerts.at(-1)?.options.message ?? 'starts',
                (error) => error,
            );
            await Promise.race([allowed, overlays.nextAlert().then((alert) => alert.press('OK'))]);

            return allowed;
        };

        it.each<Case>([
            ['a small size on Wi-Fi', {}, 1000, true, [], 'starts'],
            ['nothing measured', {}, -1, false, [], 'unknown'],
            ['nothing known', {}, 0, false, [], 'unknown'],
            ['a part known', {}, 5000, false, [], 'partial'],
            ['nothing to load, always asking', {}, 0, true, [undefined, undefined, undefined, undefined, true], 'zero'],
            ['a threshold of zero', {}, 1, true, [undefined, undefined, 0], 'known'],
            ['a middle size on a limited network', { limited: true }, 20 * MB, true, [], 'limited known'],
            ['a middle size on Wi-Fi', {}, 20 * MB, true, [], 'starts'],
            ['too little space on Android', { android: true, free: 100 * MB }, 95 * MB, true, [], 'full'],
            ['enough space on Android', { android: true, free: 900 * MB }, 200 * MB, true, [], 'known(free)'],
            ['ample space elsewhere', { free: 900 * MB }, 200 * MB, true, [], 'known'],
            ['space half used elsewhere', { free: 900 * MB }, 500 * MB, true, [], 'known(free)'],
            ['a desktop', { desktop: true, free: 1 }, 200 * MB, true, [], 'known'],
        ])('answers to %s', async (_name, device, size, total, options, answer) => {
            await expect(ask(device, size, total, ...options)).resolves.toBe(answer);
        });
    });

    it('reads forms as they are sent', () => {
        const form = document.createElement('form');
        form.innerHTML = `
            <input type="checkbox" name="a" checked><input type="checkbox" name="b">
            <input type="radio" name="c" value="1"><input type="radio" name="c" value="2" checked>
            <input type="radio" name="d" value="1"><textarea name="e">text</textarea>
            <fieldset name="f"><input value="nameless"></fieldset>
            <input type="submit" name="g" value="x"><button name="h" value="x">x</button>
            <ion-checkbox><input type="hidden" name="i" value="on"></ion-checkbox>
            <ion-toggle><input type="hidden" name="j" value=""></ion-toggle>`;
        Object.assign(form.querySelector('ion-checkbox')!, { checked: true });
        Object.assign(form.querySelector('ion-toggle')!, { checked: false });

        expect(dom.getDataFromForm(form)).toEqual({ a: true, b: false, c: '2', e: 'text', i: true, j: false });
        expect(dom.getDataFromForm(undefined)).toEqual({});
    });

    it('tells of forms that were sent or left', () => {
        const heard = vi.fn();
        TestBed.inject(CoreEventsProvider).on(CoreEventsProvider.FORM_ACTION, heard, 'site1');
        const nativeElement = document.createElement('form');
        dom.triggerFormSubmittedEvent(undefined, true, 'site1');
        dom.triggerFormSubmittedEvent({ nativeElement }, true, 'site1');
        dom.triggerFormCancelledEvent({ nativeElement }, 'site1');

        expect(heard.mock.calls).toEqual([
            [{ action: 'submit', form: nativeElement, online: true, siteId: 'site1' }],
            [{ action: 'cancel', form: nativeElement, siteId: 'site1' }],
        ]);
    });

    it('measures with and without what surrounds an element', () => {
        const element = document.createElement('div');
        element.style.cssText = 'padding: 0 10px; margin: 0 5px; border: 1px solid';
        Object.defineProperty(element, 'offsetWidth', { value: 100 });
        document.body.append(element);

        expect(dom.getElementWidth(element, true)).toBe(120);
        expect(dom.getElementWidth(element, true, true, true)).toBe(132);
        expect(dom.getElementWidth(element, true, false, false, true)).toBe(80);
        expect(dom.getElementWidth(element, false, false, false, true)).toBe(100);
        element.style.paddingLeft = '200px';
        expect(dom.getElementWidth(element, true, false, false, true)).toBe(0);
    });

    it.each([
        [5, '5px'],
        ['5', '5px'],
        ['50%', '50%'],
        ['auto', 'auto'],
        ['', ''],
        [undefined, ''],
    ])('makes a size for a style of %s', (size, expected) => {
        expect(dom.formatPixelsSize(size)).toBe(expected);
    });

    it('finds the component that lives on an element until it is gone', () => {
        const element = document.createElement('div');
        const component = {};
        const id = dom.storeInstanceByElement(element, component);

        expect(dom.getInstanceByElement(element)).toBe(component);
        dom.removeInstanceById(id);
        expect(dom.getInstanceByElement(element)).toBeUndefined();
    });

    it('marks only new members of a record as first changes', () => {
        const differ = TestBed.inject(KeyValueDiffers).find({}).create<string, unknown>();
        differ.diff({ changed: 1, removed: 2 });
        const changes = dom.createChangesFromKeyValueDiff(differ.diff({ changed: 3, added: 4 })!);

        expect(changes).toMatchObject({
            added: { previousValue: null, currentValue: 4, firstChange: true },
            changed: { previousValue: 1, currentValue: 3, firstChange: false },
            removed: { previousValue: 2, currentValue: null, firstChange: false },
        });
    });

    it('waits for an element, but not for ever', async () => {
        vi.useFakeTimers();
        const elements: HTMLElement[] = [];
        const found = TestBed.inject(CoreDomUtilsProviderForScripts).waitElementToExist(() => elements[0]);
        const missing = TestBed.inject(CoreDomUtilsProviderForScripts)
            .waitElementToExist(() => null)
            .catch((error) => ['missing', error]);
        await vi.advanceTimersByTimeAsync(250);
        elements.push(document.createElement('div'));
        await vi.advanceTimersByTimeAsync(50);

        await expect(found).resolves.toBe(elements[0]);
        await vi.advanceTimersByTimeAsync(10_000);
        await expect(missing).resolves.toEqual(['missing', undefined]);
        vi.useRealTimers();
    });

    describe('HTML', () => {
        it('neither runs nor loads what it parses', () => {
            const image = dom.convertToElement('<img src="x">').querySelector('img')!;

            expect(image.ownerDocument).not.toBe(document);
            expect(dom.convertToElement('<td>cell</td>').innerHTML).toBe('<td>cell</td>');
        });

        it('drops attributes without a valid name', () => {
            expect(TestBed.inject(CoreDomUtilsProviderForScripts).fixHtml('<p class="a"" / id="b"><i =>x</i></p>')).toBe(
                '<p class="a" id="b"><i>x</i></p>',
            );
        });

        it('removes one element or all', () => {
            const help = '<a class="helptooltip">?</a>';

            expect(TestBed.inject(CoreDomUtilsProviderForScripts).removeElementFromHtml(`${help}a${help}`, '.helptooltip')).toBe(
                `a${help}`,
            );
            expect(
                TestBed.inject(CoreDomUtilsProviderForScripts).removeElementFromHtml(`${help}a${help}`, '.helptooltip', true),
            ).toBe('a');
        });

        it('puts local addresses in place of those they are known by', () => {
            const links: string[] = [];
            const html = dom.restoreSourcesInHtml(
                '<img src="https://s.example/a%20b.png"><video poster="p"></video><a href="p">x</a><a href="toString">y</a>',
                { 'https://s.example/a b.png': '/stored/1', p: '/stored/2' },
                (_anchor, href) => links.push(href),
            );

            expect(html).toBe(
                '<img src="/stored/1"><video poster="/stored/2"></video><a href="/stored/2">x</a><a href="toString">y</a>',
            );
            expect(links).toEqual(['p']);
            expect(
                dom.restoreSourcesInHtml(
                    '<img src="a%3F.png?time=5"><video src="f.mp4#t=30"></video><iframe src="x.html?a#b"></iframe><object data="x.html"></object>',
                    { 'a?.png': '/1', 'f.mp4': '/2?rev=1', 'x.html': '/3' },
                ),
            ).toBe('<img src="/1"><video src="/2?rev=1#t=30"></video><iframe src="/3#b"></iframe><object data="/3"></object>');
        });

        it('finds the addresses in a style sheet', () => {
            const css = `a { b: url("1.png") } c { d: URL( '2.png' ), url(3.png), url(data:x,y), url('data:x,y'), url(a'b) }`;

            expect(TestBed.inject(CoreDomUtilsProviderForScripts).extractUrlsFromCSS(css)).toEqual([
                '1.png',
                '2.png',
                '3.png',
                'data:x,y',
            ]);
        });

        it('moves everything to the end or to the front, in order', () => {
            const from = dom.convertToElement('1<b>2</b>3');
            const to = dom.convertToElement('<i>4</i>');

            expect(dom.moveChildren(from, to, true)).toHaveLength(3);
            expect(to.innerHTML).toBe('1<b>2</b>3<i>4</i>');
        });

        it('waits for images, also for those whose address is still looked up', async () => {
            const element = document.createElement('div');
            element.innerHTML = '<img><img data-core-awaited-source>';
            const waited = vi.fn();
            void TestBed.inject(CoreDomUtilsProviderForScripts).waitForImages(element).then(waited);
            await Promise.resolve();
            expect(waited).not.toHaveBeenCalled();

            element.children[1].dispatchEvent(new Event('error'));
            await vi.waitUntil(() => waited.mock.calls.length);
            expect(waited).toHaveBeenCalledWith(true);
            await expect(
                TestBed.inject(CoreDomUtilsProviderForScripts).waitForImages(document.createElement('div')),
            ).resolves.toBe(false);
        });

        it('treats each tooltip once, if a touch can open it', () => {
            const element = dom.convertToElement(
                '<a data-toggle="tooltip" title="Help">?</a><a data-toggle="tooltip" data-trigger="manual" title="x">?</a>',
            );
            const listen = vi.spyOn(element.children[0], 'addEventListener');
            dom.handleBootstrapTooltips(element);
            dom.handleBootstrapTooltips(element);

            expect(listen).toHaveBeenCalledOnce();
            expect(element.innerHTML).toBe(
                '<a data-toggle="tooltip" title="" data-bstooltip-treated="true" data-original-title="Help">?</a>' +
                    '<a data-toggle="tooltip" data-trigger="manual" title="x">?</a>',
            );
        });
    });
});
