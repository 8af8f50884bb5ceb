import type { CoreLoggerInstance } from '@providers/logger';

import { AddonModQuizAutoSave } from './auto-save';

describe('Answers that are saved on the way', () => {
    const page = { read: vi.fn(), save: vi.fn(), canSave: vi.fn(), getDelay: vi.fn(), keepsFiles: vi.fn() };
    let answers: Record<string, string>;
    let autoSave: AddonModQuizAutoSave;
    const seconds = (count: number) => vi.advanceTimersByTimeAsync(count * 1000);

    beforeEach(() => {
        vi.useFakeTimers();
        answers = { one: '' };
        page.read.mockImplementation(() => ({ ...answers }));
        page.save.mockReset().mockResolvedValue(undefined);
        page.canSave.mockReset().mockReturnValue(true);
        page.getDelay.mockReset().mockReturnValue(60);
        page.keepsFiles.mockReset().mockReturnValue(false);
        autoSave = new AddonModQuizAutoSave(page, { warn: vi.fn() } as unknown as CoreLoggerInstance);
    });

    afterEach(() => {
        autoSave.stopCheckChangesProcess();
        vi.useRealTimers();
    });

    it('wait for a change, and go together with what follows it', async () => {
        autoSave.startCheckChangesProcess();
        await seconds(300);
        expect(page.save).not.toHaveBeenCalled();

        answers = { one: 'a' };
        await seconds(30);
        answers = { one: 'ab' };
        await seconds(36);
        expect(page.save).toHaveBeenCalledOnce();
        expect(autoSave.hasChanges()).toBe(false);
        await seconds(300);
        expect(page.save).toHaveBeenCalledOnce();
    });

    it('wait only where a request would be spared, also for somebody who never stops typing', async () => {
        autoSave.noteChange();
        await seconds(4);
        expect(page.save).not.toHaveBeenCalled();
        page.getDelay.mockReturnValue(0);
        for (const text of ['a', 'ab', 'abc', 'abcd', 'abcde']) {
            answers = { one: text };
            autoSave.noteChange();
            await seconds(0.3);
        }
        expect(page.save.mock.calls.length).toBeGreaterThan(1);
        await seconds(1);
        expect(autoSave.hasChanges()).toBe(false);
    });

    it('take files along into the store of the device, and leave those for the site to the page', async () => {
        autoSave.noteFiles();
        await seconds(300);
        expect(page.save).not.toHaveBeenCalled();
        expect(autoSave.hasChanges()).toBe(true);

        page.keepsFiles.mockReturnValue(true);
        page.getDelay.mockReturnValue(0);
        page.save.mockImplementationOnce(async () => autoSave.noteFiles());
        autoSave.noteFiles();
        await seconds(1);
        expect(page.save).toHaveBeenCalledTimes(2);
        expect(autoSave.hasChanges()).toBe(false);

        // A full device is not asked without end.
        page.save.mockReset().mockRejectedValue(new Error('no space'));
        autoSave.noteFiles();
        await seconds(11);
        expect(page.save.mock.calls.length).toBeLessThan(4);
        await expect(autoSave.handOver(() => Promise.reject(new Error('no space')))).rejects.toThrow();
        expect(autoSave.hasChanges()).toBe(true);
    });

    it('count a change that nothing announced', async () => {
        answers = { one: 'a' };
        autoSave.noteChange();
        expect(autoSave.hasChanges()).toBe(true);
        await seconds(66);
        expect(page.save).toHaveBeenCalledOnce();
    });

    it('are tried again until they arrive, and never after the page is left', async () => {
        page.save.mockRejectedValue(new Error('no network'));
        autoSave.startCheckChangesProcess();
        answers = { one: 'a' };
        await seconds(66);
        expect(autoSave.hasFailed()).toBe(true);
        await seconds(60);
        expect(page.save).toHaveBeenCalledTimes(2);
        page.save.mockResolvedValue(undefined);
        await seconds(60);
        expect(autoSave.hasFailed()).toBe(false);

        // One is on its way while the user goes on to another page.
        let fail: (error: unknown) => void;
        page.save.mockReset().mockReturnValue(new Promise((_resolve, reject) => (fail = reject)));
        answers = { one: 'b' };
        await seconds(66);
        autoSave.stopCheckChangesProcess();
        fail!(new Error('too late'));
        await seconds(300);
        expect(page.save).toHaveBeenCalledOnce();
        expect(autoSave.hasFailed()).toBe(false);
    });

    it('are not saved while they are handed in, nor after that', async () => {
        const handIn = Promise.withResolvers<string>();
        autoSave.startCheckChangesProcess();
        answers = { one: 'a' };
        const handingIn = autoSave.handOver(() => handIn.promise);
        vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
        document.dispatchEvent(new Event('visibilitychange'));
        await seconds(300);
        expect(page.save).not.toHaveBeenCalled();

        handIn.resolve('inprogress');
        expect(await handingIn).toBe('inprogress');
        await seconds(300);
        expect(page.save).not.toHaveBeenCalled();
    });

    it('are saved at once when the app leaves the screen, unless that may not be', async () => {
        vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
        autoSave.startCheckChangesProcess();
        answers = { one: 'a' };
        page.canSave.mockReturnValue(false);
        document.dispatchEvent(new Event('visibilitychange'));
        await seconds(1);
        expect(page.save).not.toHaveBeenCalled();
        page.canSave.mockReturnValue(true);
        document.dispatchEvent(new Event('visibilitychange'));
        await seconds(1);
        expect(page.save).toHaveBeenCalledOnce();
    });
});
