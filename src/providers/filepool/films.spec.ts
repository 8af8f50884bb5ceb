import { TestBed } from '@angular/core/testing';
import type { MockInstance } from 'vitest';

import { DeviceFileTransferError } from '@device/file-transfer';
import { CoreAppProvider } from '@providers/app';
import { CoreFileProvider } from '@providers/file';
import { whenSettled } from '@singletons/idle';
import { provideTesting } from '@testing/providers';

import { CoreFilepoolFilms } from './films';

describe('Films that nobody has asked for', () => {
    let films: CoreFilepoolFilms;
    let isFree: MockInstance<CoreAppProvider['isDataFree']>;
    let freeSpace: MockInstance<CoreFileProvider['calculateFreeSpace']>;
    let begun: string[];
    /** Has the one that is on its way come to its end. */
    let end: () => void;

    const add = (name: string, arrives: (time: number) => number = (time) => time * 1e6) => {
        let times = 0;
        films.add(name, (signal, onProgress) => {
            begun.push(name);
            onProgress({ lengthComputable: false, loaded: arrives(++times), total: 0 });

            return new Promise((resolve, reject) => {
                end = () => resolve(undefined);
                signal.addEventListener('abort', reject);
            });
        });
    };
    const wish = () => {
        const { promise, resolve } = Promise.withResolvers<void>();
        films.giveWayTo(promise);

        return resolve;
    };
    const tellNetwork = (isFreeNow: boolean) => {
        isFree.mockReturnValue(isFreeNow);
        window.dispatchEvent(new Event('online'));
    };

    beforeEach(() => {
        TestBed.configureTestingModule({ providers: provideTesting() });
        isFree = vi.spyOn(TestBed.inject(CoreAppProvider), 'isDataFree').mockReturnValue(true);
        freeSpace = vi.spyOn(TestBed.inject(CoreFileProvider), 'calculateFreeSpace').mockResolvedValue(1e9);
        films = TestBed.inject(CoreFilepoolFilms);
        begun = [];
    });

    it.each<[string, () => () => void]>([
        ['a download', wish],
        [
            'a film that plays',
            () => {
                const player = document.body.appendChild(document.createElement('video'));
                player.dispatchEvent(new Event('play'));

                return () => player.dispatchEvent(new Event('pause'));
            },
        ],
        [
            'a connection that costs',
            () => {
                tellNetwork(false);

                return () => tellNetwork(true);
            },
        ],
    ])('come one by one, and give way to %s', async (_what, begin) => {
        const isOver = wish();
        ['one', 'two'].forEach((name) => add(name));
        await whenSettled();
        expect(begun).toEqual([]);
        isOver();
        await vi.waitFor(() => expect(begun).toEqual(['one']));

        const giveBack = begin();
        await whenSettled();
        expect(begun).toEqual(['one']);
        giveBack();
        await vi.waitFor(() => expect(begun).toEqual(['one', 'one']));
        end();
        await vi.waitFor(() => expect(begun).toEqual(['one', 'one', 'two']));
    });

    it('do not begin anew with each tap where the site gives no rest of a file', async () => {
        add('whole', () => 1000);
        add('anew', (time) => 1000 / time);
        await vi.waitFor(() => expect(begun).toEqual(['whole']));
        end();
        for (const count of [2, 3]) {
            await vi.waitFor(() => expect(begun).toHaveLength(count));
            wish()();
        }
        await whenSettled();
        await whenSettled();
        expect(begun).toEqual(['whole', 'anew', 'anew']);
    });

    it.each([
        ['nothing moved any more', DeviceFileTransferError.CONNECTION_ERR, undefined],
        ['no request got through', -1, 0],
    ])('go on where %s, once another one has come', async (_what, code, status) => {
        films.add('lost', () => {
            begun.push('lost');

            return Promise.reject(new DeviceFileTransferError(code, '', '', status));
        });
        add('other');
        await vi.waitFor(() => expect(begun).toEqual(['lost', 'other']));
        end();
        await vi.waitFor(() => expect(begun).toEqual(['lost', 'other', 'lost']));
        // Others may be no more to be had.
        await whenSettled();
        await whenSettled();
        expect(begun).toHaveLength(3);
    });

    it('leave room for what people ask for, and do not come after these have deleted something', async () => {
        ['one', 'two'].forEach((name) => add(name));
        await vi.waitFor(() => expect(begun).toEqual(['one']));
        freeSpace.mockResolvedValue(200e6);
        end();
        await whenSettled();
        freeSpace.mockResolvedValue(1e9);
        add('three');
        await vi.waitFor(() => expect(begun).toEqual(['one', 'three']));
        films.forget();
        await whenSettled();
        await whenSettled();
        expect(begun).toEqual(['one', 'three']);
    });
});
