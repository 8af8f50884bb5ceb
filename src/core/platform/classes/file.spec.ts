import { TestBed } from '@angular/core/testing';

import { DeviceFiles } from '@device/files';
import { provideTesting } from '@testing/providers';

import { CoreStoreHealth } from '../providers/store-health';
import { BrowserFile } from './file';

describe('Files where the browser gives no storage', () => {
    const workers = Object.assign(new EventTarget(), { getRegistration: vi.fn(() => Promise.resolve()) });

    beforeEach(() => {
        vi.stubGlobal('navigator', {
            userAgent: navigator.userAgent,
            language: 'en',
            serviceWorker: workers,
            storage: { getDirectory: () => Promise.reject(new DOMException('', 'UnknownError')) },
        });
        TestBed.configureTestingModule({ providers: [provideTesting(), { provide: DeviceFiles, useClass: BrowserFile }] });
    });

    afterEach(() => vi.unstubAllGlobals());

    it('last as long as the page, which hands them to the service worker', async () => {
        TestBed.inject(CoreStoreHealth).isKept.set(false);
        const files = TestBed.inject(DeviceFiles);
        const base = await files.load();
        await files.writeFile(base, 'tmp/a b.txt', 'one');
        await files.writeFile(base, 'tmp/a b.txt', ' two', { append: true });

        expect(await files.readAsText(base, 'tmp/a b.txt')).toBe('one two');
        const answers = ['a b.txt', 'none.txt'].map((name) => {
            const { promise, resolve } = Promise.withResolvers<File | null>();
            const data = { type: 'storedfile', names: ['tmp', name] };
            workers.dispatchEvent(Object.assign(new Event('message'), { data, ports: [{ postMessage: resolve }] }));

            return promise;
        });
        expect((await Promise.all(answers)).map((file) => file?.name)).toEqual(['a b.txt', undefined]);
    });

    it('stay on the site when the browser refuses the service worker too, which would give them addresses', async () => {
        TestBed.inject(CoreStoreHealth).isKept.set(false);
        workers.getRegistration.mockRejectedValueOnce(new Error('refused'));
        const files = TestBed.inject(DeviceFiles);
        await expect(files.load()).rejects.toThrow();

        expect(files.isAvailable()).toBe(false);
    });

    it('are not begun anew while others are kept', async () => {
        await expect(TestBed.inject(DeviceFiles).load()).rejects.toThrow();
    });
});
