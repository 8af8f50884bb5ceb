import { TestBed } from '@angular/core/testing';

import { CoreQuestionHelperProvider } from '@core/question/providers/question-helper';
import type { CoreQuestionAnswers, CoreQuestionRecord } from '@core/question/providers/records';
import { CoreFileProvider } from '@providers/file';
import { CoreSite } from '@providers/site';
import { logIn, startDemoSite } from '@testing/demo-site';
import { provideTesting } from '@testing/providers';

import { AddonQtypeEssayFiles } from './classes/essay-files';
import { readEssay } from './classes/essay-layout';
import { AddonQtypeEssayHandler } from './handlers/essay';

/** Where the essay with files stands in its quiz. */
const PAGE = 3;

describe('Essays', () => {
    let site: Awaited<ReturnType<typeof startDemoSite>>;
    let handler: AddonQtypeEssayHandler;
    let onScreen: AddonQtypeEssayFiles;
    let files: CoreFileProvider;
    let attemptid: number;
    const owner = { component: 'mod_quiz', componentId: 9, siteId: '' };

    beforeAll(async () => void (site = await startDemoSite({ port: 0, quiet: true })));
    afterAll(() => site.close());
    afterEach(() => vi.restoreAllMocks());

    beforeEach(async () => {
        TestBed.configureTestingModule({ providers: provideTesting() });
        site.control.reset();
        owner.siteId = await logIn(site.url);
        handler = TestBed.inject(AddonQtypeEssayHandler);
        onScreen = TestBed.inject(AddonQtypeEssayFiles);
        files = TestBed.inject(CoreFileProvider);
        const { quizzes } = await act<{ quizzes: { id: number; name: string }[] }>('get_quizzes_by_courses');
        const quizid = quizzes.find(({ name }) => name === 'Every kind of question')!.id;
        attemptid = (await act<{ attempt: { id: number } }>('start_attempt', { quizid })).attempt.id;
    });

    const act = <T>(name: string, params = {}) => site.control.act('student', `mod_quiz_${name}`, params) as Promise<T>;

    /** The essay as its site has it now. */
    const read = async (): Promise<CoreQuestionRecord> => {
        const { questions } = await act<{ questions: (CoreQuestionRecord & { settings: string })[] }>('get_attempt_data', {
            attemptid,
            page: PAGE,
        });

        return { ...questions[0], settings: JSON.parse(questions[0].settings) };
    };
    const prefix = ({ slot }: CoreQuestionRecord) => `q${attemptid}:${slot}_`;
    const send = (answers: CoreQuestionAnswers) =>
        act('process_attempt', {
            attemptid,
            data: Object.entries(answers).map(([name, value]) => ({ name, value: String(value) })),
        });
    const namesOf = ({ responsefileareas }: CoreQuestionRecord) =>
        responsefileareas?.find(({ area }) => area === 'attachments')?.files?.map(({ filename }) => filename);
    const uploads = () => site.control.requests().filter(({ path }) => path.endsWith('upload.php')).length;

    it('send each file once, however often they are saved, and take back what was removed', async () => {
        const question = await read();
        const list = await onScreen.open(question, owner);
        const [first, second] = await Promise.all(['a/crab.txt', 'b/crab.txt'].map((path) => files.writeFile(path, path)));
        list.push(first, second);
        const draft = readEssay(question, false).attachmentsDraftIdInput!;
        const answer = () => ({ [`${prefix(question)}answer`]: 'One\ntwo', [draft.name]: draft.value });

        const answers = answer();
        await handler.prepareAnswers(question, answers, false, owner);
        expect(answers[`${prefix(question)}answer`]).toBe('<p>One<br>two</p>');
        await handler.prepareAnswers(question, answer(), false, owner);
        expect(uploads()).toBe(2);

        list.splice(0, 1);
        await handler.prepareAnswers(question, answer(), false, owner);
        await send(answers);
        expect(namesOf(await read())).toEqual(['crab(1).txt']);
    });

    it.each([true, false])('follow the names of the site, also where its answers get lost; it tells them: %s', async (isTold) => {
        const { uploadFile } = CoreSite.prototype;
        vi.spyOn(CoreSite.prototype, 'uploadFile').mockImplementation(async function (this: CoreSite, ...args) {
            const hide = (answer: object) => (isTold ? answer : { ...answer, filename: undefined });

            return uploadFile.apply(this, args).then(hide, (error) => Promise.reject(hide(error))) as ReturnType<
                typeof uploadFile
            >;
        });
        const question = await read();
        const list = await onScreen.open(question, owner);
        for (const name of ["l'exposé.txt", 'lexposé.txt']) {
            list.push(await files.writeFile(`tmp/${name}`, name));
        }
        const draft = readEssay(question, false).attachmentsDraftIdInput!;
        const prepare = () => handler.prepareAnswers(question, { [draft.name]: draft.value }, false, owner);
        site.control.fail('truncated', '/webservice/upload.php', 1);
        await expect(prepare()).rejects.toBeTruthy();
        await prepare();
        list.shift();
        site.control.fail('truncated', 'core_files_delete_draft_files', 1);
        await expect(prepare()).rejects.toBeTruthy();
        await prepare();
        await send({ [draft.name]: draft.value });
        expect(namesOf(await read())).toEqual(['lexposé(1).txt']);
    });

    it('answered offline bring their files and pictures to the areas that the site gives later', async () => {
        const question = await read();
        const list = await onScreen.open(question, owner);
        list.push(await files.writeFile('tmp/crab.txt', 'crab'), await files.writeFile('tmp/snail.txt', 'snail'));
        const layout = readEssay(question, false);
        const draft = layout.attachmentsDraftIdInput!;
        const itemId = layout.hiddenFields.find(({ name }) => name.endsWith('answer:itemid'))!.value;
        const answers: CoreQuestionAnswers = { [draft.name]: draft.value };
        await handler.prepareAnswers(question, answers, true, owner);
        list.splice(0, 1);
        await handler.prepareAnswers(question, answers, true, owner);

        const stored: CoreQuestionAnswers = {
            answer: `<img src="${site.url}/draftfile.php/5/user/draft/${itemId}/a.png">`,
            'answer:itemid': itemId,
            attachments: draft.value,
            attachments_offline: answers[`${draft.name}_offline`],
        };
        expect(JSON.parse(String(stored['attachments_offline']))).toMatchObject({ online: [], offline: 1 });
        const later = await read();
        expect(await onScreen.open({ ...later, localAnswers: stored }, owner)).toHaveLength(1);

        await handler.prepareSyncData(later, stored, owner);
        expect(stored).not.toHaveProperty('attachments_offline');
        expect(stored['answer:itemid']).not.toBe(itemId);
        expect(stored['answer']).toContain(`/user/draft/${stored['answer:itemid']}/a.png`);
        await send(Object.fromEntries(Object.entries(stored).map(([name, value]) => [prefix(later) + name, value])));
        expect(namesOf(await read())).toEqual(['snail.txt']);
    });

    it('keep the files that the site had before, although it gives them other addresses later', async () => {
        const first = await read();
        const draft = readEssay(first, false).attachmentsDraftIdInput!;
        (await onScreen.open(first, owner)).push(await files.writeFile('tmp/crab.txt', 'crab'));
        const answers: CoreQuestionAnswers = { [draft.name]: draft.value };
        await handler.prepareAnswers(first, answers, false, owner);
        await send(answers);

        const question = await read();
        const list = await onScreen.open(question, owner);
        // The same question may be open in two places.
        await onScreen.open(await read(), owner);
        list.push(await files.writeFile('tmp/snail.txt', 'snail'));
        const stored = JSON.stringify(await onScreen.store(question, owner));

        const later = await read();
        const area = later.responsefileareas!.find((entry) => entry.area === 'attachments')!;
        area.files = area.files!.map((file) => ({ ...file, fileurl: `${file.fileurl}?step=2` }));
        const value = readEssay(later, false).attachmentsDraftIdInput!.value;
        const sent: CoreQuestionAnswers = { attachments: value, attachments_offline: stored };
        await handler.prepareSyncData(later, sent, owner);
        await send({ [draft.name]: value });
        expect(namesOf(await read())).toEqual(['crab.txt', 'snail.txt']);
    });

    it('answered offline take away the files that were removed from them, and none that another device has added since', async () => {
        const draftOf = (question: CoreQuestionRecord) => readEssay(question, false).attachmentsDraftIdInput!;
        const add = async (...names: string[]) => {
            const question = await read();
            const list = await onScreen.open(question, owner);
            list.push(...(await Promise.all(names.map((name) => files.writeFile(`tmp/${name}`, name)))));
            const { name, value } = draftOf(question);
            await handler.prepareAnswers(question, { [name]: value }, false, owner);
            await send({ [name]: value });
        };
        await add('blurred.txt', 'crab.txt');
        const question = await read();
        const list = await onScreen.open(question, owner);
        await add('whelk.txt');

        // Stored twice, as by people who come back to the page.
        list.splice(0, 1);
        const first = JSON.stringify(await onScreen.store(question, owner));
        const again = { ...question, localAnswers: { attachments_offline: first } };
        (await onScreen.open(again, owner)).push(await files.writeFile('tmp/snail.txt', 'snail'));
        const stored = { attachments_offline: JSON.stringify(await onScreen.store(again, owner)) };
        const later = await read();
        await handler.prepareSyncData(later, stored, owner);
        await send({ [draftOf(later).name]: draftOf(later).value });
        expect(namesOf(await read())?.sort()).toEqual(['crab.txt', 'snail.txt', 'whelk.txt']);
    });

    it('made online go on with the files that were left of them, whatever the site got unheard or from another device', async () => {
        const draftOf = (question: CoreQuestionRecord) => readEssay(question, false).attachmentsDraftIdInput!;
        const handIn = async (question: CoreQuestionRecord) => {
            const { name, value } = draftOf(question);
            await handler.prepareAnswers(question, { [name]: value }, false, owner);
            await send({ [name]: value });
        };
        const addAndHandIn = async (...names: string[]) => {
            const question = await read();
            const list = await onScreen.open(question, owner);
            list.push(...(await Promise.all(names.map((name) => files.writeFile(`tmp/${crypto.randomUUID()}/${name}`, name)))));
            await handIn(question);

            return { list, question };
        };
        await addAndHandIn('blurred.txt', 'crab.txt');
        const { list, question } = await addAndHandIn('crab.txt');
        await addAndHandIn('whelk.txt');
        list.splice(0, 1);
        list.push(await files.writeFile('tmp/snail.txt', 'snail'));
        const stored = { attachments_offline: JSON.stringify(await onScreen.store(question, owner)) };

        const later = await read();
        const shown = await onScreen.open({ ...later, localAnswers: stored }, owner);
        const expected = ['crab(1).txt', 'crab.txt', 'snail.txt', 'whelk.txt'];
        expect(shown.map((file) => ('name' in file && file.name) || ('filename' in file && file.filename)).sort()).toEqual(
            expected,
        );

        const before = uploads();
        await handler.prepareSyncData(later, stored, owner);
        await send({ [draftOf(later).name]: draftOf(later).value });
        expect(namesOf(await read())?.sort()).toEqual(expected);
        expect(uploads()).toBe(before + 1);
    });

    it('keep a file that is added while larger ones are being stored', async () => {
        const question = await read();
        const list = await onScreen.open(question, owner);
        const [film, picture] = await Promise.all(['film.mp4', 'crab.png'].map((name) => files.writeFile(`tmp/${name}`, name)));
        list.push(film);
        const storing = onScreen.store(question, owner);
        list.push(picture);
        const [, { stored: described }] = await Promise.all([storing, onScreen.store(question, owner)]);
        expect(described?.map(({ filename }) => filename).sort()).toEqual(['crab.png', 'film.mp4']);
        expect(list.map((file) => 'name' in file && file.name)).toEqual(['film.mp4', 'crab.png']);
        const stored = await TestBed.inject(CoreQuestionHelperProvider).getStoredQuestionFiles(question, owner);
        expect(stored.map(({ name }) => name).sort()).toEqual(['crab.png', 'film.mp4']);

        // The user may be about to remove one: it is still the one that they chose.
        expect(list).toEqual([film, picture]);
        list.splice(list.indexOf(film), 1);
        await onScreen.store(question, owner);
        const left = await TestBed.inject(CoreQuestionHelperProvider).getStoredQuestionFiles(question, owner);
        expect(left.map(({ name }) => name)).toEqual(['crab.png']);
    });

    it.each<[string, Record<string, string> | null, string, number, number, number]>([
        ['a text', { responseformat: 'editor', attachments: '0' }, '<p>x</p>', 0, 1, 1],
        ['a picture', { responseformat: 'editor', attachments: '0' }, '<p><img src="a"></p>', 0, 1, 1],
        ['an empty paragraph', { responseformat: 'editor', attachments: '0' }, '<p></p>', 0, 0, 0],
        ['a sign of a program', { responseformat: 'plain', attachments: '0' }, '<p>', 0, 1, 1],
        ['a text without its file', { responseformat: 'editor', attachments: '2', attachmentsrequired: '1' }, 'x', 0, 0, 1],
        ['only a file', { responseformat: 'noinline', attachments: '2', attachmentsrequired: '1' }, '', 1, 1, 1],
    ])('with %s are judged', async (_name, settings, answer, count, complete, gradable) => {
        const question: CoreQuestionRecord = { slot: 1, type: 'essay', html: '', settings, responsefileareas: [] };
        const list = await onScreen.open(question, owner);
        if (count) {
            list.push(await files.writeFile('tmp/a.txt', 'a'));
        }

        expect(handler.isCompleteResponse(question, { answer }, owner)).toBe(complete);
        expect(handler.isGradableResponse(question, { answer }, owner)).toBe(gradable);
    });

    it('with files are left to browsers where the site takes none from apps', () => {
        const html = `<div class="qtext"></div><textarea name="q7:1_answer">a&lt;b &amp;lt;</textarea><div id="filemanager-1"></div>`;
        const question: CoreQuestionRecord = { slot: 1, type: 'essay', html };

        expect(handler.getPreventSubmitMessage(question)).toBe('core.question.errorattachmentsnotsupportedinsite');
        expect(handler.isCompleteResponse(question, { answer: 'x' }, owner)).toBe(-1);
        expect(readEssay(question, false).textarea?.value).toBe('a<b &lt;');
    });
});
