import { createRequire } from 'node:module';
import { resolve } from 'node:path';

import { TestBed } from '@angular/core/testing';

import { DeviceDatabases } from '@device/databases';
import { DeviceFiles, FileEntry } from '@device/files';
import { CoreFileProvider } from '@providers/file';
import { useActivities } from '@testing/activities';

import { CoreH5PStorage } from './storage';

const { buildPackage, choice } = createRequire(resolve('package.json'))(
    './demo-site/h5p/packages.ts',
) as typeof import('../../../../demo-site/h5p/packages.ts');

describe('Packages of interactive content on the device', () => {
    const tests = useActivities();
    const storage = () => TestBed.inject(CoreH5PStorage);
    const pack = (question: string, options = {}) =>
        buildPackage(question, ['Demo.Choice'], choice(question, { Yes: true }), options);

    const put = (name: string, data: Uint8Array): Promise<FileEntry> =>
        TestBed.inject(CoreFileProvider).writeFile(`sites/${tests.siteId}/filepool/${name}`, new Blob([new Uint8Array(data)]));
    const save = async (name: string, data: Uint8Array) => storage().save(await put(name, data), tests.siteId);
    /** The question that is asked, and the patch of the library that helps to ask it. */
    const play = async (name: string): Promise<string> => {
        const entry = await TestBed.inject(CoreFileProvider).getFile(`sites/${tests.siteId}/filepool/${name}`);
        const { content } = await storage().open(entry, tests.siteId);
        const libraries = await storage().openLibraries(
            content.libraries.map((library) => library.name),
            tests.siteId,
        );
        const [kit, archive] = libraries.get('Demo.Kit-1.0')!;
        const script = await (await archive.get(`${kit.folder}/kit.js`))!.text();

        return `${/<p>(.*)<\/p>/.exec(content.params)![1]} ${/patch: (\d+)/.exec(script)![1]}`;
    };

    it('share their libraries, each in its newest patch', async () => {
        await save('one.h5p', pack('One?'));
        await save('two.h5p', pack('Two?', { kitPatch: 3 }));
        await save('three.h5p', pack('Three?', { kitPatch: 2 }));

        expect([await play('one.h5p'), await play('two.h5p'), await play('three.h5p')]).toEqual(['One? 3', 'Two? 3', 'Three? 3']);

        await storage().deleteContent(`sites/${tests.siteId}/filepool/two.h5p`, tests.siteId);
        expect(await play('one.h5p')).toBe('One? 3');

        // What is gone is made of the packages again.
        await storage().deleteAll(tests.siteId);
        expect(await play('one.h5p')).toBe('One? 1');
    });

    it('are there whole, the old one or the new one, wherever the app is killed', async () => {
        await save('other.h5p', pack('Other?'));
        await save('mine.h5p', pack('Old?'));
        let step = 0;
        for (let isDone = false; !isDone;) {
            const data = pack(`New ${++step}?`, { kitPatch: step + 1 });
            const before = await play('mine.h5p');
            const { death, revive } = dieBefore(step);
            const saving = save('mine.h5p', data).then(() => true);
            isDone = await Promise.race([saving, death.then(() => false)]);
            revive();
            await tests.restart();

            expect([before, `New ${step}? ${step + 1}`]).toContain(await play('mine.h5p'));
            expect(await play('other.h5p')).toMatch(/^Other\? \d+$/);
        }
        expect(step).toBeGreaterThan(3);
    });

    const kit = (more: object) => ({
        'Demo.Kit-1.0/library.json': JSON.stringify({
            machineName: 'Demo.Kit',
            majorVersion: 1,
            minorVersion: 0,
            patchVersion: 1,
            ...more,
        }),
    });

    it('may write their versions as texts', async () => {
        const more = kit({ majorVersion: '1', minorVersion: '0', patchVersion: '10', preloadedJs: [{ path: 'kit.js' }] });
        await save('old.h5p', pack('Old?', { kitPatch: 9 }));
        await save('text.h5p', pack('Text?', { more }));

        expect(await play('old.h5p')).toBe('Old? 1');
    });

    it.each([
        ['plainly', '\\$\\d+\\$', true],
        ['between slashes', '/\\$X?\\D*\\d+\\$/i', true],
        ['for other texts', '/\\$\\d+\\$\\$/', false],
        ['wrongly', '\\$(', false],
    ])('play with add-ons that name their texts %s', async (_how, regex, isPlayed) => {
        const sums = { machineName: 'Demo.Sums', majorVersion: 1, minorVersion: 0, patchVersion: 1, title: 'Sums' };
        const addTo = { content: { types: [{ text: { regex } }] } };
        const more = { 'Demo.Sums-1.0/library.json': JSON.stringify({ ...sums, addTo }) };
        const entry = await put('sums.h5p', pack('What is $12$?', { more }));
        const { content } = await storage().open(entry, tests.siteId);

        expect(content.libraries.some(({ name }) => name === 'Demo.Sums-1.0')).toBe(isPlayed);
    });

    it('try thousands of patterns with one worker at a time', async () => {
        let open = 0;
        let most = 0;
        vi.stubGlobal(
            'Worker',
            class {
                onmessage?: (event: { data: boolean }) => void;
                constructor() {
                    most = Math.max(most, ++open);
                }
                postMessage() {
                    queueMicrotask(() => this.onmessage?.({ data: false }));
                }
                terminate() {
                    open--;
                }
            },
        );
        const sums = { machineName: 'Demo.Sums', majorVersion: 1, minorVersion: 0, patchVersion: 1, title: 'Sums' };
        const addTo = { content: { types: Array.from({ length: 2000 }, (_, index) => ({ text: { regex: `${index}` } })) } };
        const more = { 'Demo.Sums-1.0/library.json': JSON.stringify({ ...sums, addTo }) };
        await storage().open(await put('patterns.h5p', pack('How many?', { more })), tests.siteId);
        vi.unstubAllGlobals();

        expect(most).toBe(1);
    });

    it.each([
        ['files outside of their folder', { '../../other/filepool/x': 'x' }, 'outside of its folder'],
        ['libraries whose names are paths', kit({ machineName: '../x' }), 'not valid'],
        ['scripts outside of their library', kit({ preloadedJs: [{ path: '../../x.js' }] }), 'not valid'],
        ['versions that are none', kit({ majorVersion: '1/..' }), 'not valid'],
        ['parameters that are none', { 'content/content.json': '{' }, 'Error parsing JSON file: content/content.json'],
        ['a library that describes nothing', { 'Demo.Choice-1.0/semantics.json': '' }, 'does not describe'],
    ])('are refused with %s, and leave nothing', async (_what, more, reason) => {
        await expect(save('bad.h5p', pack('Bad?', { more }))).rejects.toThrow(reason);
        await expect(play('bad.h5p')).rejects.toThrow();
    });
});

/** Has the app die before it stores anything for the nth time from now on. */
function dieBefore(step: number): { death: Promise<void>; revive(): void } {
    const { promise: death, resolve: die } = Promise.withResolvers<void>();
    let count = 0;
    const mayGoOn = () => {
        if (++count >= step) {
            die();

            return new Promise<never>(() => undefined);
        }

        return undefined;
    };
    const databases = TestBed.inject(DeviceDatabases);
    const run = databases.run.bind(databases);
    databases.run = async (name, statements) => {
        if (statements.some(([sql]) => /^(?!SELECT).*h5p_/is.test(sql))) {
            await mayGoOn();
        }

        return run(name, statements);
    };
    const files = TestBed.inject(DeviceFiles);
    const writeFile = files.writeFile.bind(files);
    files.writeFile = async (...args) => {
        await mayGoOn();
        const written = await writeFile(...args);
        await mayGoOn();

        return written;
    };

    return { death, revive: () => Object.assign(files, { writeFile }) && Object.assign(databases, { run }) };
}
