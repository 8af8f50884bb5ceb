import { TestBed } from '@angular/core/testing';
import { TranslateService } from '@ngx-translate/core';
import { Subject } from 'rxjs';

import { CoreLinks } from '@providers/links';
import { DeviceNetwork } from '@device/network';
import { CoreAppProvider } from '@providers/app';
import { CoreFileHelperProvider } from '@providers/file-helper';
import { provideTesting } from '@testing/providers';

import { CoreIframeUtilsProvider } from './iframe';
import { CoreUtilsProvider } from './utils';

const ONLINE = 'https://other.example/page/index.html';
const LOCAL = new URL('/stored/pack/index.html', document.baseURI).href;

describe('CoreIframeUtilsProvider', () => {
    let frames: CoreIframeUtilsProvider;
    let online: boolean;
    const connected = new Subject<void>();
    const links = { canHandleLink: vi.fn(async () => false), handleLink: vi.fn(async () => false) };
    const files = { isOpenableInApp: () => true };
    const openInBrowser = vi.fn();
    const openFile = vi.fn(async () => undefined);

    const createFrame = (url: string): HTMLIFrameElement => {
        const frame = document.createElement('iframe');
        frame.setAttribute('src', url);
        document.body.replaceChildren(frame);

        return frame;
    };

    beforeEach(() => {
        vi.clearAllMocks();
        online = true;
        TestBed.configureTestingModule({
            providers: [
                provideTesting(),
                {
                    provide: DeviceNetwork,
                    useValue: { onConnect: () => connected, onchange: () => connected, onDisconnect: () => connected },
                },
                { provide: CoreLinks, useValue: links },
                { provide: CoreFileHelperProvider, useValue: files },
            ],
        });
        TestBed.inject(TranslateService).setTranslation('en', {
            core: { networkerroriframemsg: 'Offline', viewembeddedcontent: 'View' },
        });
        vi.spyOn(TestBed.inject(CoreAppProvider), 'isOnline').mockImplementation(() => online);
        vi.spyOn(TestBed.inject(CoreUtilsProvider), 'openInBrowser').mockImplementation(openInBrowser);
        vi.spyOn(TestBed.inject(CoreUtilsProvider), 'openFile').mockImplementation(openFile);
        frames = TestBed.inject(CoreIframeUtilsProvider);
    });

    describe('offline', () => {
        beforeEach(() => {
            online = false;
        });

        it.each(['', 'about:blank', LOCAL])('leaves a frame on "%s" alone', (url) => {
            expect(frames.checkOnlineFrameInOffline(createFrame(url))).toBe(false);
        });

        it.each([
            [false, 'Offline', true],
            [true, 'View', false],
        ])('explains once, with the app able to open the content: %s', async (canHandle, text, hasIcon) => {
            links.canHandleLink.mockResolvedValue(canHandle);
            const frame = createFrame(ONLINE);
            frames.treatFrame(frame);
            frames.treatFrame(frame);
            await vi.waitUntil(() => frame.previousElementSibling);

            expect(document.querySelectorAll('.core-iframe-offline-warning')).toHaveLength(1);
            expect(frame.previousElementSibling?.textContent).toBe(text);
            expect(!!frame.previousElementSibling?.querySelector('svg')).toBe(hasIcon);

            const load = vi.spyOn(frame, 'src', 'set');
            online = true;
            connected.next();
            connected.next();
            expect(frame.previousElementSibling).toBeNull();
            expect(load).toHaveBeenCalledOnce();
            expect(frame.className).toBe('');
        });

        it('inserts no warning when the network is back before it is known which', async () => {
            const answer = Promise.withResolvers<boolean>();
            links.canHandleLink.mockReturnValue(answer.promise);
            const frame = createFrame(ONLINE);
            frames.treatFrame(frame);
            online = true;
            connected.next();
            answer.resolve(false);
            await new Promise((resolve) => setTimeout(resolve));

            expect(document.querySelector('.core-iframe-offline-warning')).toBeNull();
        });
    });

    it.each([
        ['a relative address', '../b.html', undefined, ONLINE, 'browser', 'https://other.example/b.html'],
        ['an address for the frame itself', 'b.html', '_self', ONLINE, 'frame', 'https://other.example/page/b.html'],
        ['a file beside a stored page', 'b.pdf', '', LOCAL, 'file', new URL('b.pdf', LOCAL).href],
        ['a file of the device from a page of the network', LOCAL, '', ONLINE, 'nothing', undefined],
        ['a file of the device inside a page of the network', LOCAL, '_self', ONLINE, 'nothing', undefined],
        ['a script', 'javascript:attack()', '', LOCAL, 'nothing', undefined],
        ['a script for the frame itself', 'javascript:attack()', '_self', LOCAL, 'nothing', undefined],
    ])('opens %s where it belongs', async (_name, url, name, frameUrl, place, opened) => {
        const frame = createFrame(frameUrl);
        await frames.windowOpen(url, name, frame);

        expect(openInBrowser.mock.calls).toEqual(place === 'browser' ? [[opened]] : []);
        expect(openFile.mock.calls).toEqual(place === 'file' ? [[opened]] : []);
        expect(frame.src).toBe(place === 'frame' ? opened : frameUrl);
    });

    it.each([
        ['a link to elsewhere', ONLINE, 'https://third.example/', '_blank', 'browser', true],
        ['a link inside a page of the network', ONLINE, 'https://third.example/', '', 'frame', true],
        ['a link out of a stored page', LOCAL, ONLINE, '', 'browser', true],
        ['a link between stored pages', LOCAL, new URL('b.html', LOCAL).href, '', 'nothing', false],
        ['a stored file that would replace the app', LOCAL, new URL('b.pdf', LOCAL).href, '_top', 'file', true],
        ['a script', LOCAL, 'javascript:x()', '', 'nothing', false],
        ['a link without an address', LOCAL, '', '', 'nothing', false],
    ])('follows %s where it belongs', async (_name, frameUrl, href, target, place, prevented) => {
        const frame = createFrame(frameUrl);
        const click = new Event('click', { cancelable: true });
        await frames.linkClicked({ href, target }, frame, click);

        expect(click.defaultPrevented).toBe(prevented);
        expect(openInBrowser).toHaveBeenCalledTimes(place === 'browser' ? 1 : 0);
        expect(openFile).toHaveBeenCalledTimes(place === 'file' ? 1 : 0);
        expect(frame.src).toBe(place === 'frame' ? href : frameUrl);
    });

    it('hears a link of a frame once, after the page itself', async () => {
        const frame = createFrame('about:blank');
        const page = frame.contentDocument!;
        page.body.innerHTML = '<a href="https://third.example/" target="_blank"><b>x</b></a>';
        frames.treatFrame(frame);
        frames.treatFrame(frame);
        const text = page.querySelector('b')!;
        text.click();
        expect(openInBrowser).toHaveBeenCalledExactlyOnceWith('https://third.example/');

        page.querySelector('a')!.addEventListener('click', (event) => event.preventDefault());
        frame.contentWindow!.open('https://fourth.example/');
        await vi.waitUntil(() => openInBrowser.mock.calls.length > 1);
        expect(openInBrowser).toHaveBeenLastCalledWith('https://fourth.example/');
    });

    it('obeys messages of treated frames only, and opens no file for a page of the network', async () => {
        const frame = createFrame('about:blank');
        const send = (source: unknown, url: string, data = {}) =>
            frames.handleIframeMessage({
                data: { environment: 'brelvoapp', context: 'iframe', action: 'window_open', url, ...data },
                source,
            } as MessageEvent);

        send(frame.contentWindow, 'https://a.example/');
        frames.treatFrame(frame);
        send(window, 'https://b.example/');
        send({}, 'https://c.example/');
        send(frame.contentWindow, LOCAL);
        send(frame.contentWindow, 'https://d.example/', { environment: 'other' });
        send(frame.contentWindow, 'https://e.example/');
        await vi.waitUntil(() => openInBrowser.mock.calls.length > 0);

        expect(openInBrowser.mock.calls).toEqual([['https://e.example/']]);
        expect(openFile).not.toHaveBeenCalled();
    });
});
