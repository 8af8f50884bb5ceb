import { TestBed } from '@angular/core/testing';

import { registerFolderHandler } from '@testing/filepool';
import { provideTesting } from '@testing/providers';

import { CoreFilepoolIdentity, fixComponentId, withoutKeys } from './identity';

const site = 'https://school.example';
const file = '4000012/mod_folder/content';

describe('names of stored files', () => {
    let identity: CoreFilepoolIdentity;

    beforeEach(() => {
        for (const level of ['log', 'debug', 'warn'] as const) {
            vi.spyOn(console, level).mockReturnValue();
        }
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        registerFolderHandler();
        identity = TestBed.inject(CoreFilepoolIdentity);
    });

    afterEach(() => vi.restoreAllMocks());

    it('stay the same for every form, revision and key of an address', () => {
        const ids = [
            `${site}/pluginfile.php/${file}/0/a%20b.pdf`,
            `${site}/webservice/pluginfile.php/${file}/3/a%20b.pdf?token=abc&offline=1`,
            `${site}/webservice/pluginfile.php/${file}/4/a%20b.pdf?forcedownload=1&token=def`,
            `${site}/tokenpluginfile.php/0123abc/${file}/5/a b.pdf?offline=1`,
            `${site}/pluginfile.php/${file}/5/a%20b.pdf?time=1700000000000`,
            `${site}/pluginfile.php/${file}/5/a%20b.pdf#page=12`,
        ].map((url) => identity.getFileIdByUrl(url));
        expect(new Set(ids).size).toBe(1);
        expect(ids[0]).toMatch(/^a b_[0-9a-f]{32}$/);

        const others = ['\u4e0a/a b.pdf', '\u5e0a/a b.pdf', 'a b.pdf?preview=thumb', 'a b.txt', 'A b.pdf'].map((name) =>
            identity.getFileIdByUrl(`${site}/pluginfile.php/${file}/0/${name}`),
        );
        expect(new Set([...ids, ...others]).size).toBe(6);
    });

    it('hold all of a name, whatever stands in it', () => {
        const names = ['Who am I? Sheet 2.docx', 'Who am I? Sheet 3.docx', 'C# 1.pdf', 'C# 2.pdf'];
        const ids = names.map((name) => identity.getFileIdByUrl(`${site}/pluginfile.php/${file}/0/${encodeURIComponent(name)}`));
        expect(ids[0]).toMatch(/^Who am I_ Sheet 2_[0-9a-f]{32}$/);
        expect(new Set(ids).size).toBe(4);
    });

    it('stay as they were for what is stored', () => {
        const stored = {
            [`${site}/pluginfile.php/${file}/0/a%20b.pdf`]: 'a b_7b0456b2260f69301839d360887238ea',
            [`${site}/pluginfile.php/${file}/0/Lamps%20%26%20tides.pdf`]: 'Lamps & tides_ee656f5b139f129d386d766868c38682',
            [`${site}/pluginfile.php/${file}/0/Who%20am%20I%3F.docx`]: 'Who am I__8f993930ee8086a7eb046cf484af21be',
            [`${site}/pluginfile.php/${file}/0/100%25.txt`]: '100%_3777fc6417a48a14adcc621acebdc486',
            [`${site}/pluginfile.php/${file}/0/x%5Cy.txt`]: 'x_y_c80357fb3e426924f6647091deaf778f',
            [`${site}/pluginfile.php/${file}/0/a.pdf?preview=thumb`]: 'a_0b9ac247530ae456d6b21c2f752e3f8c',
            [`https://School.example/pluginfile.php/${file}/0/a.pdf`]: 'a_442d3fd6e9243f4390b6dae199348e3a',
            [`${site}/webservice/pluginfile.php?file=/${file}/0/a%20b.pdf&token=5`]: 'a b_dea5cc7804ed9267b3650bca08d2000a',
            'https://secure.gravatar.com/avatar/f00d?s=100&d=https%3A%2F%2Fschool.example%2Fpix%2Fu%2Ff1.png':
                'gravatar_f00d_c7e460be758c1f43239d24b10b69e829',
        };
        expect(Object.keys(stored).map((url) => identity.getFileIdByUrl(url))).toEqual(Object.values(stored));
    });

    const essay = `${site}/pluginfile.php/12/assignsubmission_file/submission_files/7/essay.txt`;
    const own = '12/assignsubmission_file/submission_files/8/essay.txt';

    it.each([
        `${essay}%3Ftoken=/../../8/essay.txt`,
        `${essay}%3Ftoken=/..\\../8/essay.txt`,
        `${essay}%3Ftoken=/%2e%2E/.\t./8/essay.txt`,
        `${essay}%3Ftoken=%2F..%2F..%2F8%2Fessay.txt`,
        `${essay}%253Ftoken=/../../8/essay.txt`,
        `${essay}&num;token=/../../8/essay.txt`,
        `${site}//pluginfile.php/${own}?x=/../../7/essay.txt`,
        `${site}/PluginFile.php/${own}#/../../7/essay.txt`,
        `http://${encodeURIComponent(essay)}@thief.example/essay.txt`,
        `http://${encodeURIComponent(`${essay}?token=`)}@thief.example/essay.txt`,
        `https://${encodeURIComponent(`${essay.slice('https://'.length)}?token=`)}@thief.example/essay.txt`,
        `http:\\\\thief.example\\${encodeURIComponent(essay)}`,
        `http://thief.example/essay.txt?${essay}`,
        `http://thief.example/essay.txt#${essay}`,
        `${essay.replace('school', 'SCHOOL:8443')}`,
        `${essay.replace('/pluginfile', '/2023/pluginfile')}`,
    ])('belong to the file that an address leads to: %s', (url) => {
        for (const other of [essay, essay.replace('pluginfile', 'webservice/pluginfile'), `${essay}?forcedownload=1`]) {
            expect(identity.getFileIdByUrl(url)).not.toBe(identity.getFileIdByUrl(other));
        }
    });

    it.each([
        ['a&b.txt', 'a&amp;b.txt'],
        ['a', 'a?token=1'],
        ['a?rev=5', 'a'],
        ['a.txt', 'a%2Etxt'],
    ])('tell "%s" from "%s"', (...names) => {
        const ids = names.map((name) => identity.getFileIdByUrl(`${site}/pluginfile.php/${file}/0/${encodeURIComponent(name)}`));
        expect(ids[0]).not.toBe(ids[1]);
        expect(ids[0]).not.toBe(identity.getFileIdByUrl(`${site}/pluginfile.php/${file}/0/a?rev=5`));
    });

    it('differ where somebody calls a file as another one is stored', () => {
        const [folder, name] = [`${site}/webservice/pluginfile.php/${file}/0/`, 'rules'];
        const id = identity.getFileIdByUrl(`${folder}${name}.txt`);
        expect(identity.getFileIdByUrl(`${folder}${id}.txt`)).not.toBe(id);
    });

    it.each([
        [`${site}/webservice/pluginfile.php?file=/1/mod_x/y/photo.jpg`, 'photo'],
        [`${site}/files/photo.jpg#section#2`, 'photo_section_2'],
        [`${site}/files/version.1.2`, 'version.1.2'],
        ['https://secure.gravatar.com/avatar/f00d?s=100', 'gravatar_f00d'],
        [`${site}/theme/image.php/boost/core/1700000000/u/f1.png`, 'default_1700000000_f1'],
        [`${site}/files/..`, '_'],
        [`${site}/files/a:b|c".pdf`, 'a_b_c_'],
        [`${site}/files/${'é'.repeat(400)}.pdf`, 'é'.repeat(75)],
    ])('can be read: %.80s', (url, name) => {
        expect(identity.guessFilenameFromUrl(url)).toBe(name);
    });

    it('get no second digest when they come back from the site', () => {
        const [folder, name] = [`${site}/draftfile.php/`, 'notes'];
        const id = identity.addHashToFilename(`${folder}${name}.txt`, name);
        expect(identity.addHashToFilename(`${folder}${id}.txt`, id)).toBe(id);
        expect(identity.addHashToFilename(`${folder}else/${id}.txt`, id)).toHaveLength(id.length + 33);
    });

    it.each([
        [`${site}/pluginfile.php/${file}/7/a.pdf`, 7],
        [`${site}/tokenpluginfile.php/0123abc/${file}/7/a.pdf`, 7],
        [`${site}/pluginfile.php/4000012/mod_folder/intro/7/a.pdf`, 0],
        [`${site}/pluginfile.php/4000012/mod_page/content/7/a.pdf`, 0],
        [`${site}/pluginfile.php/4000012/mod_folder`, 0],
    ])('tell the revision in %s', (url, revision) => {
        expect(identity.getRevisionFromUrl(url)).toBe(revision);
        expect(identity.removeRevisionFromUrl(url)).toBe(revision ? url.replace('/7/', '/0/') : url);
    });

    it('are given to the folders of packages', () => {
        const page = identity.getPackageDirNameByUrl(`${site}/mod/resource/view.php?id=5`);
        expect(page).toMatch(/^[0-9a-f]{32}$/);
        const names = ['1/a.zip?token=a&offline=1', '2/a.zip?token=b'].map((path) =>
            identity.getPackageDirNameByUrl(`${site}/webservice/pluginfile.php/${file}/${path}`),
        );
        expect(names[0]).toBe(names[1]);
        expect(names[0]).toMatch(/^[0-9a-f]{32}\.zip$/);
    });

    it('are stored without keys', () => {
        const plain = `${site}/webservice/pluginfile.php/${file}/1/a.pdf`;
        expect(withoutKeys(`${plain}?token=a&offline=1`)).toBe(plain);
        expect(withoutKeys(`${plain}?token=a&forcedownload=1&offline=1`)).toBe(`${plain}?forcedownload=1`);
        expect(withoutKeys(`${site}/tokenpluginfile.php/0123abc/${file}/1/a.pdf?offline=1`)).toBe(plain);
    });

    it.each([
        ['12', 12],
        ['5abc', 5],
        ['abc', 'abc'],
        ['', ''],
        [0, 0],
        [undefined, -1],
        [null, -1],
    ])('have the component id %j as %j', (given, fixed) => {
        expect(fixComponentId(given)).toBe(fixed);
    });
});
