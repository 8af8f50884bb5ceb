import { TestBed } from '@angular/core/testing';

import { CoreCanceledError } from '@classes/canceled-error';
import { CoreModals } from '@navigation/modals';
import type { NavController } from '@navigation/nav-controller';
import { provideTesting } from '@testing/providers';

import { CoreFileTaps } from './file-taps';

describe('A tap that opens a file', () => {
    const NO_LINE = new Error('No line');
    let link: HTMLElement;
    let file: PromiseWithResolvers<void>;
    let opened: string[];

    const tap = (tapped: Element | undefined, name: string) =>
        TestBed.inject(CoreFileTaps).open(
            async (isWaiting) => {
                await file.promise;
                opened.push(isWaiting() ? name : `not ${name}`);
            },
            tapped,
            name,
        );

    beforeEach(() => {
        TestBed.configureTestingModule({ providers: provideTesting() });
        vi.spyOn(window, 'open').mockReturnValue(null);
        link = document.body.appendChild(document.createElement('a'));
        file = Promise.withResolvers();
        opened = [];
    });

    afterEach(() => link.remove());

    it('opens it once, and shows until then that it is coming', async () => {
        const taps = [tap(link, 'letter'), tap(link, 'letter')];
        expect(link.className).toBe('core-file-coming');
        file.resolve();
        await Promise.all(taps);

        expect(opened).toEqual(['letter']);
        expect(link.className).toBe('');
    });

    it('opens two from one place, as from a page in a frame', async () => {
        const taps = [tap(undefined, 'letter'), tap(undefined, 'picture')];
        file.resolve();
        await Promise.all(taps);

        expect(opened).toEqual(['letter', 'picture']);
        expect(document.querySelector('.core-file-coming')).toBeNull();
    });

    it('opens nothing over what was opened meanwhile, as a film', async () => {
        const taps = [tap(link, 'letter')];
        vi.spyOn(TestBed.inject(CoreModals), 'getTopStack').mockReturnValue({} as NavController);
        taps.push(tap(document.body, 'letter in it'));
        file.resolve();
        await Promise.all(taps);

        expect(opened).toEqual(['not letter', 'letter in it']);
    });

    it('says nothing to who has left', async () => {
        const seen = vi.spyOn(link, 'checkVisibility');
        const lost = tap(link, 'letter');
        file.reject(NO_LINE);
        await expect(lost).rejects.toBe(NO_LINE);

        file = Promise.withResolvers();
        const taps = [tap(link, 'letter')];
        seen.mockReturnValue(false);
        file.resolve();
        await Promise.all(taps);
        expect(opened).toEqual(['not letter']);

        file = Promise.withResolvers();
        const left = tap(link, 'letter');
        file.reject(NO_LINE);
        await expect(left).rejects.toBeInstanceOf(CoreCanceledError);
    });
});
