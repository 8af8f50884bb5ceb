import { TestBed } from '@angular/core/testing';
import { zipSync } from 'fflate';

import { DeviceFileError, DeviceFiles } from '@device/files';
import { MemoryFile } from '@testing/files';
import { provideTesting } from '@testing/providers';

import { CoreFileProvider } from './file';
import { CoreFileProviderForScripts } from './file-for-scripts';

describe('CoreFileProvider', () => {
    let files: CoreFileProvider;

    beforeEach(() => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        files = TestBed.inject(CoreFileProvider);
    });

    afterEach(() => (MemoryFile.isDiskFull = false));

    const failure = (work: Promise<unknown>) => work.then(() => 'done').catch((error) => error.code ?? error);

    it('writes, adds to, reads and removes files, making their folders', async () => {
        await TestBed.inject(CoreFileProviderForScripts).createFile('tmp/a/b.txt');
        await files.writeFile('tmp/a/b.txt', 'a long text');
        await files.writeFile('tmp/a/b.txt', 'text');
        await TestBed.inject(CoreFileProviderForScripts).createFile('tmp/a/b.txt');
        await files.writeFile('/tmp/a/b.txt', new TextEncoder().encode(' é').buffer, true);

        expect(await files.readFile('tmp/a/b.txt')).toBe('text é');
        expect(await files.readFile('tmp/a/b.txt', CoreFileProvider.FORMATBINARYSTRING)).toBe('text \u00c3\u00a9');
        expect(await files.readFile('tmp/a/b.txt', CoreFileProvider.FORMATDATAURL)).toContain(';base64,dGV4dCDDqQ==');
        expect(await failure(TestBed.inject(CoreFileProviderForScripts).createFile('tmp/a/b.txt', true))).toBe(
            DeviceFileError.PATH_EXISTS,
        );
        expect((await files.getDirectoryContents('tmp')).map(({ name, isDirectory }) => [name, isDirectory])).toEqual([
            ['a', true],
        ]);

        await files.removeFile('tmp/a/b.txt');
        expect(await failure(files.getFile('tmp/a/b.txt'))).toBe(DeviceFileError.NOT_FOUND);
        // What another window has there may belong to an open form.
        const other = vi.spyOn(TestBed.inject(DeviceFiles), 'areUsedElsewhere').mockResolvedValueOnce(true);
        await files.clearTmpFolder();
        await files.getDir('tmp');
        other.mockRestore();
        await files.clearTmpFolder();
        await files.clearTmpFolder();
        expect(await failure(files.getDir('tmp'))).toBe(DeviceFileError.NOT_FOUND);
    });

    it('takes a path, the address of a file, and an escaped path for the same file', async () => {
        const entry = await files.writeFile('sites/1/100% ça va #1?.html', 'x');

        expect(entry.toURL()).toMatch(/\/stored\/sites\/1\/100%25%20%C3%A7a%20va%20%231%3F\.html$/);
        expect(entry).toMatchObject({ name: '100% ça va #1?.html', fullPath: '/sites/1/100% ça va #1?.html' });
        expect(files.removeBasePath(entry.toURL())).toBe('sites/1/100% ça va #1?.html');
        expect(files.addBasePathIfNeeded('sites/1/100% ça va #1?.html')).toBe(entry.toURL());
        expect(files.removeBasePath('https://other.example/x')).toBe('');
        expect(await files.getFileSize(entry.toURL())).toBe(1);

        await files.writeFile('a b.txt', 'x');
        await files.removeFile('a%20b.txt');
        expect(await failure(files.getFile('a b.txt'))).toBe(DeviceFileError.NOT_FOUND);
    });

    it('never leaves its folder, whatever the names', async () => {
        for (const path of ['../x', 'sites/../../x', 'sites/1/..', '..', '']) {
            expect(await failure(files.writeFile(path, 'x')), path).toBe(DeviceFileError.SECURITY);
        }
        expect(await failure(files.removeDir(''))).toBe(DeviceFileError.SECURITY);

        const names = ['a\\b', 'C:', '"quoted"', 'x'.repeat(400), '🎓 çà', '\u202egpj.exe', 'dot.', ' ', 'line\nbreak'];
        for (const name of names) {
            const entry = await files.writeFile(`odd/${name}`, name);
            expect([entry.name, await files.readFile(entry.toURL())]).toEqual([name, name]);
        }
        expect((await files.getDirectoryContents('odd')).map(({ name }) => name)).toEqual(names);
        // The same accent, written in two ways.
        expect(await files.readFile('odd/🎓 c\u0327a\u0300')).toBe('🎓 çà');
    });

    it('copies and moves files and folders over what is there', async () => {
        await files.writeFile('a/one.txt', 'one');
        await files.writeFile('a/deep/two.txt', 'two!');
        await files.writeFile('c/one.txt', 'old');

        await files.copyDir('a', 'b/copy');
        await files.moveFile('a/one.txt', 'c/one.txt');
        await files.moveDir('a', 'd');

        expect(await files.readFile('b/copy/deep/two.txt')).toBe('two!');
        expect(await files.readFile('c/one.txt')).toBe('one');
        expect(await files.readFile('d/deep/two.txt')).toBe('two!');
        expect(await failure(files.getDir('a'))).toBe(DeviceFileError.NOT_FOUND);
        expect(await files.getDirectorySize('b')).toBe(7);
        expect(await failure(files.moveDir('b', 'b/inside'))).toBe(DeviceFileError.INVALID_MODIFICATION);
        expect(await files.getDirectorySize('b')).toBe(7);
    });

    it('writes big files piece by piece, and leaves none of a file that could not be written whole', async () => {
        const chunk = CoreFileProvider.CHUNK_SIZE;
        const loaded: number[] = [];
        const big = new Blob([new Uint8Array(chunk * 2.5)]);
        await files.writeFileDataInFile(big, 'big', (progress) => loaded.push(progress.loaded));
        expect(loaded).toEqual([chunk, chunk * 2, chunk * 2.5]);
        expect(await files.getFileSize('big')).toBe(chunk * 2.5);

        await files.writeFile('kept', 'old');
        const fillDisk = () => (MemoryFile.isDiskFull = true);
        expect(await failure(files.writeFileDataInFile(big, 'new', fillDisk))).toBe(DeviceFileError.QUOTA_EXCEEDED);
        expect(await failure(files.writeFile('kept', 'new'))).toBe(DeviceFileError.QUOTA_EXCEEDED);
        expect(await failure(files.getFile('new'))).toBe(DeviceFileError.NOT_FOUND);
        expect(await files.readFile('kept')).toBe('old');
    });

    it('reads JSON and says which file holds none', async () => {
        await files.writeFile('list.json', '[1]');
        await files.writeFile('page.json', '<p>');

        expect(await files.readFile('list.json', CoreFileProvider.FORMATJSON)).toEqual([1]);
        expect(await failure(files.readFile('page.json', CoreFileProvider.FORMATJSON))).toBe(
            'Error parsing JSON file: page.json',
        );
        expect(await files.readFileData(new Blob(['{"a":1}']), CoreFileProvider.FORMATJSON)).toEqual({ a: 1 });
        expect(await failure(files.readFileData(new Blob(['<p>']), CoreFileProvider.FORMATJSON))).toBe(
            'Error parsing JSON file.',
        );
    });

    it('replaces text, and leaves a file alone where there is nothing to replace', async () => {
        await files.writeFile('page', 'a a');
        expect(await TestBed.inject(CoreFileProviderForScripts).replaceInFile('page', 'b', 'c')).toBeUndefined();
        await TestBed.inject(CoreFileProviderForScripts).replaceInFile('page', /a/g, 'b');
        expect(await files.readFile('page')).toBe('b b');
    });

    it('finds a free name', async () => {
        await files.writeFile('used/report.pdf', '');
        await files.writeFile('used/report(1).pdf', '');
        const cases: [string, string, string | undefined, string][] = [
            ['used', 'Report.PDF', undefined, 'Report(2).pdf'],
            ['used', 'photo', 'jpg', 'photo.jpg'],
            ['used', 'Photo.PDF', undefined, 'Photo.pdf'],
            ['missing', 'photo', 'jpg', 'photo'],
            ['missing', 'Photo.PDF', undefined, 'Photo.PDF'],
            ['used', '..%2F..%2Fx', undefined, '.._.._x'],
            ['used', '', undefined, 'file'],
        ];
        for (const [folder, name, extension, expected] of cases) {
            expect(await files.getUniqueNameInFolder(folder, name, extension)).toBe(expected);
        }
        for (const [folder, ending] of [
            ['used', '.pdf'],
            ['used', '.drawing'],
            ['missing', '.pdf'],
        ]) {
            const long = await files.getUniqueNameInFolder(folder, `${'é🎓'.repeat(100)}${ending}`);
            expect(new TextEncoder().encode(long).length).toBeLessThan(210);
            expect(long.endsWith(ending)).toBe(true);
        }
        expect(files.calculateUniqueName({ notes: 1 }, 'notes')).toBe('notes(1)');
    });

    it('keeps of a folder what is in use', async () => {
        const used = await files.writeFile('offline/a', '');
        await files.writeFile('offline/b', '');
        await files.removeUnusedFiles('offline', [used, {}]);
        await files.removeUnusedFiles('missing', []);

        expect((await files.getDirectoryContents('offline')).map(({ name }) => name)).toEqual(['a']);
    });

    describe('unpacks archives', () => {
        const text = (content: string) => new TextEncoder().encode(content);
        const pack = (content: Parameters<typeof zipSync>[0]) => files.writeFile('sites/s/pkg.pdf', zipSync(content).slice());

        it('with folders that are only named by their files, into a folder that is emptied first', async () => {
            await files.writeFile('sites/s/out/old.txt', 'old');
            await pack({ 'a/b/ü.txt': text('deep'), 'plain.txt': [text('stored'), { level: 0 }], 'empty/': new Uint8Array() });
            const progress: number[] = [];
            await TestBed.inject(CoreFileProviderForScripts).unzipFile('sites/s/pkg.pdf', 'sites/s/out', ({ loaded, total }) =>
                progress.push(loaded, total),
            );

            expect(progress).toEqual([1, 3, 2, 3, 3, 3]);
            expect(await files.readFile('sites/s/out/a/b/ü.txt')).toBe('deep');
            expect(await files.readFile('sites/s/out/plain.txt')).toBe('stored');
            expect((await files.getDirectoryContents('sites/s/out')).map(({ name }) => name).sort()).toEqual([
                'a',
                'empty',
                'plain.txt',
            ]);

            await files.writeFile('sites/s/pkg/old.txt', 'old');
            await TestBed.inject(CoreFileProviderForScripts).unzipFile('sites/s/pkg.pdf');
            expect(await files.readFile('sites/s/pkg/old.txt')).toBe('old');
            expect(await files.readFile('sites/s/pkg/plain.txt')).toBe('stored');
        });

        it('of older programs, which write umlauts and folders in a way of their own', async () => {
            const zipped = zipSync({ 'a\\K~ste.txt': text('sand') });
            await files.writeFile('sites/s/pkg.pdf', zipped.map((byte) => (byte === 0x7e ? 0x81 : byte)).slice());
            await TestBed.inject(CoreFileProviderForScripts).unzipFile('sites/s/pkg.pdf', 'sites/s/out');
            expect(await files.readFile('sites/s/out/a/Küste.txt')).toBe('sand');

            const entry = await files.unpackFile('sites/s/pkg.pdf', 'a/Küste.txt', 'tmp/Küste.txt');
            expect(await files.readFile(entry.fullPath)).toBe('sand');
        });

        it('but none that are damaged or lead out of their folder', async () => {
            for (const name of ['../../evil.txt', 'a/../../evil.txt', '..\\evil.txt']) {
                await pack({ 'good.txt': text('x'), [name]: text('x') });
                expect(
                    await failure(TestBed.inject(CoreFileProviderForScripts).unzipFile('sites/s/pkg.pdf', 'sites/s/out')),
                ).toBe('Unzip failed.');
                expect(await files.getDirectoryContents('sites/s/out')).toEqual([]);
            }

            const whole = zipSync({ 'a.txt': [text('x'.repeat(1000)), { level: 0 }] });
            for (const damaged of [whole.slice(0, 500), text('no archive')]) {
                await files.writeFile('sites/s/pkg.pdf', damaged.slice());
                expect(
                    await failure(TestBed.inject(CoreFileProviderForScripts).unzipFile('sites/s/pkg.pdf', 'sites/s/out')),
                ).toBe('Unzip failed.');
            }
        });
    });
});
