import { TestBed } from '@angular/core/testing';
import { TranslateService } from '@ngx-translate/core';

import { CoreCanceledError } from '@classes/canceled-error';
import { CoreEventsProvider } from '@providers/events';
import type { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { TestOverlays } from '@testing/overlays';
import { provideTesting } from '@testing/providers';

import { CoreDomUtilsProvider } from './dom';

describe('Dialogs', () => {
    let dom: CoreDomUtilsProvider;
    let overlays: TestOverlays;

    beforeEach(() => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        TestBed.inject(TranslateService).setTranslation('en', {
            core: {
                cancel: 'Cancel',
                delete: 'Delete',
                loading: 'Loading',
                login: { password: 'Password' },
                ok: 'OK',
                sitesilent: 'No answer yet',
            },
        });
        dom = TestBed.inject(CoreDomUtilsProvider);
        overlays = TestBed.inject(TestOverlays);
    });

    afterEach(() => vi.useRealTimers());

    it('shows one alert at a time for a title and message', async () => {
        const [first, second] = await Promise.all([dom.showAlert('Title', 'Text'), dom.showAlert('Title', 'Text')]);
        expect(second).toBe(first);
        expect(overlays.alerts).toHaveLength(1);

        const closed = vi.fn();
        first.didDismiss.subscribe(closed);
        await overlays.alerts[0].press('OK');
        await dom.showAlert('Title', 'Text');

        expect(overlays.alerts).toHaveLength(2);
        expect(closed).toHaveBeenCalledOnce();
    });

    it('shows HTML without what attacks, and a plain text as it is', async () => {
        await dom.showAlert('<i>Title</i>', 'See <a href="https://site.example">it</a><img src="x" onerror="attack()">');
        await dom.showAlert('', 'x < 5 & y');
        const [html, plain] = overlays.alerts;

        expect(html.querySelector('.alert-title')?.textContent).toBe('<i>Title</i>');
        expect(html.querySelector('.alert-message')?.innerHTML).toBe('See <a href="https://site.example">it</a><img src="x">');
        expect(plain.querySelector('.alert-message')?.textContent).toBe('x < 5 & y');
    });

    it('closes by itself and then calls what a cancel button would', async () => {
        vi.useFakeTimers();
        const handler = vi.fn();
        const alert = await dom.showAlertWithOptions(
            { message: 'a', buttons: ['x', { text: 'y', role: 'cancel', handler }] },
            3000,
        );
        const closed = vi.fn();
        alert.didDismiss.subscribe(closed);

        await vi.advanceTimersByTimeAsync(2999);
        expect(overlays.alerts[0].isOpen).toBe(true);
        await vi.advanceTimersByTimeAsync(1);
        expect(closed).toHaveBeenCalledOnce();
        expect(handler).toHaveBeenCalledExactlyOnceWith(null);
    });

    it('asks somebody who taps twice once, and has it done once', async () => {
        const [first, second] = [dom.showConfirm('Sure?'), dom.showConfirm('Sure?')];
        await expect(second).rejects.toBeInstanceOf(CoreCanceledError);
        const alert = await overlays.nextAlert();
        expect(alert.options.cssClass).toEqual(['core-nohead']);
        await alert.press('OK', ['a', 'b']);

        await expect(first).resolves.toEqual(['a', 'b']);
        expect(overlays.alerts).toHaveLength(1);
    });

    it.each([
        ['the cancel button', (press: (text: string) => Promise<void>) => press('Cancel')],
        ['the back button', (_press: unknown, dismiss: () => Promise<boolean>) => dismiss()],
    ])('takes %s for a decline', async (_name, decline) => {
        const confirmed = dom.showDeleteConfirm();
        const prompted = dom.showPrompt('Password?', 'Title');
        await vi.waitUntil(() => overlays.alerts.length === 2);
        const failures = Promise.allSettled([confirmed, prompted]);
        for (const alert of overlays.alerts) {
            await decline(alert.press, alert.dismiss);
        }

        const [confirm, prompt] = (await failures) as PromiseRejectedResult[];
        expect(confirm.reason).toBeInstanceOf(CoreCanceledError);
        expect(dom.isCanceledError(confirm.reason)).toBe(true);
        expect(prompt).toEqual({ status: 'rejected', reason: undefined });
    });

    it.each([
        [undefined, 'Password'],
        ['', ''],
    ])('asks for a text with the placeholder %s', async (placeholder, shown) => {
        const prompt = dom.showPrompt('Text?', 'Title', placeholder, 'text');
        const alert = await overlays.nextAlert();
        expect(alert.options.inputs).toMatchObject([{ name: 'promptinput', type: 'text', placeholder: shown }]);
        await alert.press('OK', { promptinput: '' });

        await expect(prompt).resolves.toBe('');
    });

    it('lets nobody answer what another account was asked, and leaves notes alone', async () => {
        const answers = [dom.showConfirm('Complete the course?'), dom.showPrompt('Key')];
        await dom.showAlert('Title', 'Text');
        TestBed.inject(CoreEventsProvider).trigger(CoreEventsProvider.LOGOUT, {}, 'a');
        const results = await Promise.allSettled(answers);

        expect(results).toEqual([{ status: 'rejected', reason: expect.any(CoreCanceledError) }, { status: 'rejected' }]);
        expect(overlays.alerts.map(({ isOpen }) => isOpen).sort()).toEqual([false, false, true]);
    });

    it('covers the screen only for work that takes a moment', async () => {
        vi.useFakeTimers();
        const short = dom.showModalLoading();
        await vi.advanceTimersByTimeAsync(39);
        await short.dismiss();
        await vi.advanceTimersByTimeAsync(100);
        expect(overlays.loadings).toHaveLength(0);

        const long = dom.showModalLoading('');
        await vi.advanceTimersByTimeAsync(40);
        expect(overlays.loadings).toMatchObject([{ isOpen: true, options: { message: 'Loading' } }]);
        await Promise.all([long.dismiss(), long.dismiss()]);
        expect(overlays.loadings[0].isOpen).toBe(false);
    });

    it('says on it while the site is silent, and no longer', async () => {
        vi.useFakeTimers();
        const isSilent = vi.fn(() => true);
        const site = { isSilent, outlasts: async () => true } as unknown as CoreSite;
        vi.spyOn(TestBed.inject(CoreSitesProvider), 'getCurrentSite').mockReturnValue(site);
        const loading = dom.showModalLoading('Sending');
        await dom.explainSilence(Promise.resolve());
        await vi.advanceTimersByTimeAsync(3999);
        expect(overlays.loadings[0]).toMatchObject({ message: 'Sending' });
        await vi.advanceTimersByTimeAsync(1);
        expect(overlays.loadings[0]).toMatchObject({ message: 'No answer yet' });

        isSilent.mockReturnValue(false);
        await vi.advanceTimersByTimeAsync(4000);
        expect(overlays.loadings[0]).toMatchObject({ message: 'Sending' });
        await loading.dismiss();
        isSilent.mockClear();
        await vi.advanceTimersByTimeAsync(8000);
        expect(isSilent).not.toHaveBeenCalled();

        expect(overlays.toasts).toHaveLength(0);
        // At first a file is on its way.
        isSilent.mockReturnValueOnce(false).mockReturnValue(true);
        const answer = Promise.withResolvers<void>();
        const explained = dom.explainSilence(answer.promise);
        await vi.waitFor(() => expect(overlays.toasts).toMatchObject([{ isOpen: true }]));
        answer.resolve();
        await explained;
        await vi.waitFor(() => expect(overlays.toasts).toMatchObject([{ isOpen: false }]));
    });

    it('lets people go on with something else while what they changed may still arrive', async () => {
        vi.useFakeTimers();
        const isSilent = vi.fn(() => true);
        vi.spyOn(TestBed.inject(CoreSitesProvider), 'getCurrentSite').mockReturnValue({ isSilent } as unknown as CoreSite);
        const loading = dom.showModalLoading('Sending');
        await vi.advanceTimersByTimeAsync(30_000);
        expect(overlays.alerts).toHaveLength(0);
        await vi.advanceTimersByTimeAsync(4000);
        expect(overlays.loadings[0].isOpen).toBe(false);
        void overlays.alerts[0].press('OK');
        await vi.advanceTimersByTimeAsync(60_000);
        expect(overlays.alerts).toHaveLength(1);
        expect(loading.isLeft).toBe(false);
        document.dispatchEvent(new Event('ionViewWillLeave'));
        expect(loading.isLeft).toBe(true);
        await loading.dismiss();
    });

    it('lets people leave what only reads while the site is silent', async () => {
        vi.useFakeTimers();
        const silentSite = { isSilent: () => true } as unknown as CoreSite;
        vi.spyOn(TestBed.inject(CoreSitesProvider), 'getCurrentSite').mockReturnValue(silentSite);
        const left = dom.showModalLoading();
        const answer = left.orCancel(new Promise(() => undefined));
        await vi.advanceTimersByTimeAsync(9000);
        expect(overlays.loadings[0].isOpen).toBe(false);
        expect(overlays.alerts).toMatchObject([{ isOpen: true, options: { message: 'No answer yet' } }]);
        void overlays.alerts[0].press('Cancel');
        await expect(answer).rejects.toBeInstanceOf(CoreCanceledError);
        await left.dismiss();

        const answered = dom.showModalLoading();
        await expect(answered.orCancel(vi.advanceTimersByTimeAsync(4000).then(() => 1))).resolves.toBe(1);
        expect(overlays.alerts[1].isOpen).toBe(true);
        await answered.dismiss();
        expect(overlays.alerts[1].isOpen).toBe(false);
    });
});
