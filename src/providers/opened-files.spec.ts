import { TestBed } from '@angular/core/testing';

import { DeviceFileTransferError } from '@device/file-transfer';
import { CoreConstants } from '@singletons/constants';
import { useActivities } from '@testing/activities';
import { setOnline } from '@testing/network';

import { CoreFileProvider } from './file';
import { CoreFileHelperProvider } from './file-helper';
import { CoreFilepoolFiles } from './filepool/files';
import { CoreUtilsProvider } from './utils/utils';
import { CoreWSProvider } from './ws';

const ASSIGNMENT = 'A letter to the harbour master';

describe('The file that somebody taps', () => {
    const tests = useActivities();
    let opened: string[];

    /** Opens an essay as the list of what a student has handed in does, and gives its text, or nothing if it does not open. */
    const open = async (fileurl: string, timemodified = 1): Promise<string | undefined> => {
        const filename = fileurl.split('/').at(-1);
        const id = tests.site.control.findModule(ASSIGNMENT);
        await TestBed.inject(CoreFileHelperProvider)
            .downloadAndOpenFile({ fileurl, filename, filesize: 10, timemodified }, 'bvaModAssign', id)
            .catch(() => undefined);
        const path = opened.pop();

        return path && (await TestBed.inject(CoreFileProvider).readFile(path));
    };
    const handIn = (student: number, filename: string) =>
        tests.site.control.addFile(
            ASSIGNMENT,
            `assignsubmission_file/submission_files/${student}/${filename}`,
            `By student ${student}`,
        );

    beforeEach(() => {
        opened = [];
        const utils = TestBed.inject(CoreUtilsProvider);
        vi.spyOn(utils, 'openFile').mockImplementation(async (path) => void opened.push(path));
        vi.spyOn(utils, 'openOnlineFile').mockRejectedValue(new Error('No app for it'));
    });

    const failures = ['error500', 'error403', 'error200', 'cut', 'html', 'time-out', 'no network'] as const;
    it.each(failures)("is never another student's, whatever comes of its download: %s", async (failure) => {
        const { control } = tests.site;
        const [first, second] = [handIn(1, 'essay.pdf'), handIn(2, 'essay.pdf')];
        expect(await open(first)).toBe('By student 1');

        if (failure === 'no network') {
            setOnline(false);
        } else if (failure === 'time-out') {
            const stalled = new DeviceFileTransferError(DeviceFileTransferError.CONNECTION_ERR, '', '');
            vi.spyOn(TestBed.inject(CoreWSProvider), 'downloadFile').mockRejectedValue(stalled);
        } else {
            control.fail(failure, 'essay.pdf');
        }
        expect(await open(second)).toBeUndefined();
        // An older copy of the very same file is better than nothing.
        expect(await open(first, Date.now())).toBe('By student 1');
    });

    it('opens before the films that were to be downloaded first', async () => {
        const pool = TestBed.inject(CoreFilepoolFiles);
        const ws = TestBed.inject(CoreWSProvider);
        const transfer = ws.downloadFile.bind(ws);
        const film = Promise.withResolvers<void>();
        vi.spyOn(ws, 'downloadFile').mockImplementation(async (url, ...args) => {
            await (url.includes('film') ? film.promise : undefined);

            return transfer(url, ...args);
        });
        const names = ['film.mp4', 'film 2.mp4', 'film 3.mp4', 'essay.pdf'];
        const files = names.map((name) => handIn(1, name));
        const downloads = files.map((url) => pool.addToQueueByUrl({ siteId: tests.siteId, url }));
        const essay = files.at(-1)!;
        await vi.waitUntil(
            async () => (await pool.getFileStateByUrl({ siteId: tests.siteId, url: essay })) === CoreConstants.DOWNLOADING,
        );

        expect(await open(essay)).toBe('By student 1');
        film.resolve();
        await Promise.all(downloads);
    });

    it.each(['essay.txt', 'essay.doc', 'crab.heic'])('is no page that a proxy sends in its place: %s', async (name) => {
        const { control } = tests.site;
        const file = handIn(1, name);
        control.fail('html', name);
        expect(await open(file)).toBeUndefined();
        control.behave();
        expect(await open(file)).toBe('By student 1');
    });
});
