import type { CoreLoggerInstance } from '@providers/logger';

import { AddonModQuizAutoSave } from './auto-save';

describe('Answers that are saved on the way', () => {
    const page = { hasUnsaved: vi.fn(), hasSavable: vi.fn(), save: vi.fn(), canSave: vi.fn(), getDelay: vi.fn(), keep: vi.fn() };
    /** What is on screen, what is saved, and whether files are still on their way up. */
    let answer: string;
    let saved: string;
    let isUploading: boolean;
    let autoSave: AddonModQuizAutoSave;
    // Takes the answer as it is at the moment of the call, so whatever is typed later still counts
    // as unsaved.
    const save = async () => void (saved = answer);
    // The async variant also lets promises settle between timers, so a timer that is set only
    // after an awaited save still fires within the same stretch.
    const seconds = (count: number) => vi.advanceTimersByTimeAsync(count * 1000);

    beforeEach(() => {
        vi.useFakeTimers();
        answer = saved = '';
        isUploading = false;
        page.hasUnsaved.mockImplementation(() => answer !== saved);
        // While files are uploading there is something unsaved but nothing that can be saved,
        // which is how the two checks come to differ.
        page.hasSavable.mockImplementation(() => answer !== saved && !isUploading);
        // The mocks are shared by the tests, so calls and behaviour left by the one before have to
        // go first.
        page.save.mockReset().mockImplementation(save);
        page.canSave.mockReset().mockReturnValue(true);
        page.getDelay.mockReset().mockReturnValue(60);
        autoSave = new AddonModQuizAutoSave(page, { warn: vi.fn() } as unknown as CoreLoggerInstance);
    });

    afterEach(() => {
        // Has to come before the real timers are back, while the clock that its timers were set on
        // is still in place.
        autoSave.stopCheckChangesProcess();
        vi.useRealTimers();
    });

    it('wait for a change, and go together with what follows it', async () => {
        autoSave.startCheckChangesProcess();
        await seconds(300);
        expect(page.save).not.toHaveBeenCalled();

        answer = 'a';
        await seconds(30);
        answer = 'ab';
        // 66 seconds after the first change, but only 36 after the second. With a delay of 60, a
        // wait that began anew at each change would end at 90, and nothing would be saved yet.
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
        // Five changes 0.3 seconds apart take 1.5 seconds. More than one save must fall within
        // them, so waiting for a pause in the typing is not enough.
        for (const text of ['a', 'ab', 'abc', 'abcd', 'abcde']) {
            answer = text;
            autoSave.noteChange();
            await seconds(0.3);
        }
        expect(page.save.mock.calls.length).toBeGreaterThan(1);
        await seconds(1);
        expect(autoSave.hasChanges()).toBe(false);
    });

    it('wait for files that are on their way up, and ask a full device not without end', async () => {
        isUploading = true;
        answer = 'photo';
        autoSave.noteChange();
        await seconds(300);
        expect(page.save).not.toHaveBeenCalled();
        expect(autoSave.hasChanges()).toBe(true);

        isUploading = false;
        page.getDelay.mockReturnValue(0);
        // The answer changes while this save is still under way: 'photo' is stored, 'photos' is
        // not. Exactly one more save has to follow.
        page.save.mockImplementationOnce(async () => {
            await save();
            answer = 'photos';
            autoSave.noteChange();
        });
        autoSave.noteChange();
        await seconds(1);
        expect(page.save).toHaveBeenCalledTimes(2);
        expect(autoSave.hasChanges()).toBe(false);

        page.save.mockReset().mockRejectedValue(new Error('no space'));
        answer = 'more photos';
        autoSave.noteChange();
        // Even with a delay of 0, a save that keeps failing may be tried three times at most in
        // these 11 seconds.
        await seconds(11);
        expect(page.save.mock.calls.length).toBeLessThan(4);
        await expect(autoSave.handOver(() => Promise.reject(new Error('no space')))).rejects.toThrow();
        expect(autoSave.hasChanges()).toBe(true);
    });

    it('count a change that nothing announced', async () => {
        answer = 'a';
        // The regular check is not started here, so this call alone has to lead to the save.
        autoSave.noteChange();
        expect(autoSave.hasChanges()).toBe(true);
        await seconds(66);
        expect(page.save).toHaveBeenCalledOnce();
    });

    it('are tried again until they arrive, and never after the page is left', async () => {
        page.save.mockRejectedValue(new Error('no network'));
        autoSave.startCheckChangesProcess();
        answer = 'a';
        await seconds(66);
        expect(autoSave.hasFailed()).toBe(true);
        await seconds(60);
        expect(page.save).toHaveBeenCalledTimes(2);
        page.save.mockImplementation(save);
        await seconds(60);
        expect(autoSave.hasFailed()).toBe(false);

        // One is on its way while the user goes on to another page.
        let fail: (error: unknown) => void;
        // The executor runs at once, so `fail` is set before the save begins. The promise stays
        // open until the page has been left, and its late failure must neither cause another try
        // nor count as failed.
        page.save.mockReset().mockReturnValue(new Promise((_resolve, reject) => (fail = reject)));
        answer = 'b';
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
        answer = 'a';
        // `saved` catches up only when the hand-in settles. Until then there are unsaved changes,
        // and hiding the app would normally save them.
        const handingIn = autoSave.handOver(() => handIn.promise.finally(save));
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
        answer = 'a';
        page.canSave.mockReturnValue(false);
        document.dispatchEvent(new Event('visibilitychange'));
        await seconds(1);
        expect(page.save).not.toHaveBeenCalled();
        page.canSave.mockReturnValue(true);
        document.dispatchEvent(new Event('visibilitychange'));
        // One second is far below the delay of 60, so the save can only come from the app being
        // hidden.
        await seconds(1);
        expect(page.save).toHaveBeenCalledOnce();
    });
});
