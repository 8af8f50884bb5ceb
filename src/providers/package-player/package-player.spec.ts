import { TestBed } from '@angular/core/testing';

import { DeviceFileError, DeviceFiles } from '@device/files';
import { storedFilesBase } from '@device/stored-files';
import { CoreSitesProvider } from '@providers/sites';
import { provideTesting } from '@testing/providers';

import type { MessageToApp, MessageToPlayer, PlayerStart } from '../../player/messages';
import { CorePackageOrigins } from './package-origins';
import { CorePackagePlayer } from './package-player';

const folder = `${storedFilesBase()}sites/1/filepool`;

describe('CorePackagePlayer', () => {
    /** What is stored, by path under the pool. */
    const stored = ['package/a b/start.html', 'package/data.xml', 'other/secret.html', 'packed.zip', 'single.html'];
    const files = {
        getFile: async (base: string, name: string) => {
            const path = `${decodeURI(base)}/${name}`.replace(`${folder}/`, '').replace(/\/$/, '');
            if (!stored.includes(path)) {
                throw new DeviceFileError(DeviceFileError.NOT_FOUND, path);
            }

            return { file: async () => path };
        },
    };

    /** Plays the part of the page in the frame. */
    const play = async (path: string, options: Parameters<CorePackagePlayer['play']>[2] = {}) => {
        const origins = { enter: async (_place: object, start: () => unknown) => start() };
        TestBed.configureTestingModule({
            providers: [
                provideTesting(),
                { provide: DeviceFiles, useValue: files },
                { provide: CorePackageOrigins, useValue: origins },
            ],
        });
        const window = { postMessage: vi.fn<(start: PlayerStart, origin: string, ports: MessagePort[]) => void>() };
        const frame = document.createElement('iframe');
        Object.defineProperty(frame, 'contentWindow', { value: window });
        await TestBed.inject(CorePackagePlayer).play(frame, `${folder}/${path}`, options);
        const greet = (source: unknown, origin: string) => {
            const event = new MessageEvent('message', { origin });
            Object.defineProperty(event, 'source', { value: source });
            globalThis.window.dispatchEvent(event);
        };
        greet({}, new URL(frame.src).origin);
        greet(window, 'https://evil.example');
        expect(window.postMessage).not.toHaveBeenCalled();
        greet(window, new URL(frame.src).origin);
        const [start, origin, [port]] = window.postMessage.mock.calls[0];
        expect(origin).toBe(new URL(frame.src).origin);

        const say = (message: MessageToApp, ports: MessagePort[] = []) => port.postMessage(message, ports);
        const find = (file: string) =>
            new Promise<unknown>((resolve) => {
                const { port1, port2 } = new MessageChannel();
                port1.onmessage = ({ data }) => {
                    port1.close();
                    resolve(data);
                };
                say({ type: 'file', path: file }, [port2]);
            });

        return { start, say, find, port, origin, frame };
    };

    it.each([
        ['package/start.html?a=1.png#b', true],
        ['package/start.xhtml#b', true],
        ['package/leaflet.pdf#page=2', false],
    ])('tells what needs it: %s', (path, expected) => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });

        expect(TestBed.inject(CorePackagePlayer).isPlayable(`${folder}/${path}`)).toBe(expected);
    });

    it('hands a package its own files', async () => {
        const { start, find, origin } = await play('package/a%20b/start.html?x=1#y');

        expect(start).toMatchObject({ start: 'a%20b/start.html?x=1#y', archive: undefined });
        expect(await find('a b/start.html')).toBe('package/a b/start.html');
        expect(await find('data.xml')).toBe('package/data.xml');
        expect(await find('none.xml')).toBeNull();
        TestBed.resetTestingModule();
        expect((await play('package/data.xml')).origin).toBe(origin);
    });

    it('hands a single page nothing but itself, on an origin of its own', async () => {
        const { find, origin } = await play('single.html');

        expect(await find('single.html')).toBe('single.html');
        expect(await find('packed.zip')).toBeNull();
        expect(await find('other/secret.html')).toBeNull();
        TestBed.resetTestingModule();
        expect((await play('other/secret.html')).origin).not.toBe(origin);
    });

    it('hands over a package that is stored as one file', async () => {
        expect((await play('packed.zip/pages/1.html')).start).toMatchObject({ archive: 'packed.zip', start: 'pages/1.html' });
    });

    it('opens pages of the web alone, and only for a user who taps', async () => {
        const onOpen = vi.fn();
        // In a browser that does not say in which frame the tap was.
        const userActivation = { isActive: true };
        vi.stubGlobal('navigator', { userActivation });
        const { say, find, frame } = await play('single.html', { onOpen });
        const open = async (url: string) => {
            say({ type: 'open', url });
            await find('none');
        };
        await open('https://site.example/the-tap-was-in-the-app');
        vi.spyOn(document, 'activeElement', 'get').mockReturnValue(frame);
        userActivation.isActive = false;
        await open('https://site.example/nobody-tapped');
        userActivation.isActive = true;
        for (const url of [
            'javascript:attack()',
            `${folder}/other/secret.html`,
            '/index.html',
            'https://site.example/2',
            'https://site.example/the-same-tap',
        ]) {
            await open(url);
        }
        vi.unstubAllGlobals();

        expect(onOpen.mock.calls).toEqual([['https://site.example/2']]);
    });

    it('confirms changes when they are stored, and not before', async () => {
        const results = [() => Promise.reject(new Error('Full')), () => Promise.resolve()];
        const store = vi.fn((_changes: object) => results.shift()!());
        const { say, port, start } = await play('single.html', {
            packageInterface: { name: 'scores', begin: async () => ({ data: { score: '1' } }), store },
        });
        const confirmed = new Promise<MessageToPlayer>((resolve) => (port.onmessage = ({ data }) => resolve(data)));
        say({ type: 'changes', number: 1, changes: { score: '2' } });
        say({ type: 'changes', number: 2, changes: { score: '3' } });

        expect(start.interface).toEqual({ name: 'scores', data: { score: '1' } });
        expect(await confirmed).toEqual({ type: 'stored', number: 2 });
        expect(store.mock.calls).toEqual([[{ score: '2' }], [{ score: '3' }]]);
    });

    it('gets players ready later that could not be at once, and keeps nobody waiting for each of them', async () => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        vi.spyOn(TestBed.inject(CoreSitesProvider), 'getSitesIds').mockResolvedValue(['1']);
        const player = TestBed.inject(CorePackagePlayer);
        vi.stubGlobal('navigator', { serviceWorker: {}, onLine: true });
        let isReady = (_origin: string) => false;
        const asked: string[] = [];
        // Plays the part of the players in hidden frames.
        vi.spyOn(document.body, 'append').mockImplementation((node) => {
            const frame = node as HTMLIFrameElement;
            const { origin } = new URL(frame.src);
            const answer: MessageToApp = isReady(origin) ? { type: 'closed' } : { type: 'failed', reason: 'No network' };
            const source = { postMessage: (_start: unknown, _origin: string, [port]: MessagePort[]) => port.postMessage(answer) };
            Object.defineProperty(frame, 'contentWindow', { value: source });
            asked.push(origin);
            queueMicrotask(() => {
                const event = new MessageEvent('message', { origin });
                Object.defineProperty(event, 'source', { value: source });
                window.dispatchEvent(event);
            });
        });

        await player.prepare({ id: 'a', siteId: '1' });
        await player.prepare({ id: 'b', siteId: '1' });
        expect(asked).toHaveLength(1);

        // One that never answers does not keep the others back.
        const [silent] = asked.splice(0);
        isReady = (origin) => origin !== silent;
        await player.prepareLeft();
        expect(new Set(asked.splice(0)).size).toBe(2);
        isReady = () => true;
        await player.prepareLeft();
        expect(asked.splice(0)).toEqual([silent]);
        await player.prepareLeft();
        expect(asked).toEqual([]);
        vi.unstubAllGlobals();
        vi.restoreAllMocks();
    });
});
