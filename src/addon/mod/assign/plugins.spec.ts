import { TestBed } from '@angular/core/testing';
import { TranslateService } from '@ngx-translate/core';

import { CoreFileUploaderProvider } from '@core/fileuploader/providers/fileuploader';
import { CoreFileProvider } from '@providers/file';
import { CoreFileSessionProvider } from '@providers/file-session';
import { CoreModals } from '@navigation/modals';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import { CoreSyncProvider } from '@providers/sync';
import { useActivities } from '@testing/activities';
import { logIn } from '@testing/demo-site';
import { setOnline } from '@testing/network';
import { WRITTEN_TEXT } from '@testing/written-text';

import { AddonModAssignModule } from './assign.module';
import { AddonModAssignBaseSubmissionHandler } from './classes/base-submission-handler';
import type { AddonModAssignSubmissionHandler } from './classes/submission-handler';
import { AddonModAssignIndexComponent } from './components/index/index';
import { AddonModAssignSubmissionComponent } from './components/submission/submission';
import { AddonModAssignGradingComponent } from './components/grading/grading';
import { AddonModAssignFeedbackCommentsComponent } from './feedback/comments/components/comments';
import { AddonModAssignFeedbackModule } from './feedback/feedback.module';
import { AddonModAssignProvider } from './providers/assign';
import { AddonModAssignPrefetchHandler } from './providers/assign-download';
import { AddonModAssignOfflineProvider } from './providers/assign-offline';
import { AddonModAssignSyncProvider } from './providers/assign-sync';
import { AddonModAssignFeedbackDelegate } from './providers/feedback-delegate';
import type { AddonModAssignPlugin, AddonModAssignPluginData, AddonModAssignSubmissionStatus } from './providers/records';
import { AddonModAssignSubmissionDelegate } from './providers/submission-delegate';
import { AddonModAssignSubmissionEditor } from './providers/submission-editor';
import { AddonModAssignWaitingData } from './providers/waiting-data';
import { AddonModAssignSubmissionFileHandler } from './submission/file/providers/handler';
import { AddonModAssignSubmissionModule } from './submission/submission.module';
import { toGrading } from './providers/assign-offline-for-scripts';

type Preparing = Parameters<NonNullable<AddonModAssignSubmissionHandler['prepareSubmissionData']>>;

const FRESH = CoreSitesReadingStrategy.OnlyNetwork;

describe('What students hand in and get back', () => {
    const tests = useActivities(AddonModAssignModule, AddonModAssignSubmissionModule, AddonModAssignFeedbackModule);
    const { COMPONENT } = AddonModAssignProvider;

    /** An assignment, opened in the editor. */
    const edit = async (name = 'A letter to the harbour master') => {
        const editor = TestBed.inject(AddonModAssignSubmissionEditor);
        const { id, course } = await tests.getModule(name);
        const assign = await TestBed.inject(AddonModAssignProvider).getAssignment(course!, id);
        const userId = TestBed.inject(CoreSitesProvider).getCurrentSiteUserId();
        const load = () => editor.load(assign, userId, false, tests.siteId);
        const submission = await load();
        const save = (text: string) => editor.save(assign, submission, { onlinetext_editor_text: text }, userId, tests.siteId);
        const setFiles = async (...names: string[]) => {
            const files = TestBed.inject(CoreFileProvider);
            const entries = await Promise.all(names.map((file) => files.writeFile(`tmp/${file}`, file)));
            TestBed.inject(CoreFileSessionProvider).setFiles(COMPONENT, assign.id, entries);
        };
        const readSite = async () => {
            const answer = await tests.site.control.act('student', 'mod_assign_get_submission_status', { assignid: assign.id });
            const { plugins = [] } = (answer as AddonModAssignSubmissionStatus).lastattempt!.submission!;
            const find = (wanted: string) => plugins.find(({ type }) => type === wanted)!;
            const { getSubmissionPluginAttachments: getFiles } = TestBed.inject(AddonModAssignProvider);

            return { text: find('onlinetext').editorfields![0].text, files: getFiles(find('file')).map((file) => file.filename) };
        };

        return { assign, submission, userId, load, save, setFiles, readSite };
    };

    /** An assignment with a part that a plug-in of the site brings. */
    const sound = async () => {
        tests.site.control.installPlugins(['assignsubmission_sounding']);
        const plugIn = async (operations: Partial<AddonModAssignSubmissionHandler>) => {
            const plugins = TestBed.inject(AddonModAssignSubmissionDelegate);
            const handler = new AddonModAssignBaseSubmissionHandler(TestBed.inject(TranslateService));
            const prepareSubmissionData = (...[, , , { depth }, data]: Preparing) => (data.sounding = depth);
            plugins.registerHandler(Object.assign(handler, { type: 'sounding', prepareSubmissionData }, operations));
            await plugins.updateHandlers();
        };
        const { assign, submission, userId } = await edit('How deep is the harbour?');
        const save = (depth: string) =>
            TestBed.inject(AddonModAssignSubmissionEditor).save(assign, submission, { depth }, userId, tests.siteId);
        const hasSounding = async (depth: string) => {
            const answer = await tests.site.control.act('student', 'mod_assign_get_submission_status', { assignid: assign.id });

            return (
                (answer as AddonModAssignSubmissionStatus).lastattempt!.submission!.plugins![0].editorfields![0].text === depth
            );
        };

        return { hasSounding, save, plugIn };
    };

    it('arrives whole when it was written offline, and files that the site has already are kept', async () => {
        const { setFiles, save, readSite } = await edit();
        await setFiles('shell.txt');
        expect(await save('One\ntwo')).toBe(true);
        expect(await readSite()).toEqual({ text: '<p>One<br>two</p>', files: ['shell.txt'] });

        const again = await edit();
        const files = TestBed.inject(AddonModAssignSubmissionDelegate);
        const plugin = again.submission.plugins!.find(({ type }) => type === 'file')!;
        const kept = TestBed.inject(AddonModAssignProvider).getSubmissionPluginAttachments(plugin);
        const added = await TestBed.inject(CoreFileProvider).writeFile('tmp/crab.txt', 'crab');
        const session = TestBed.inject(CoreFileSessionProvider);
        session.setFiles(COMPONENT, again.assign.id, [...kept]);
        expect(await files.hasPluginDataChanged(again.assign, again.submission, plugin, {})).toBe(false);
        session.setFiles(COMPONENT, again.assign.id, [...kept, added]);
        expect(await files.hasPluginDataChanged(again.assign, again.submission, plugin, {})).toBe(true);

        setOnline(false);
        expect(await again.save('<p>Three</p>')).toBe(false);
        // The form is closed, and its own copies go.
        await files.clearPluginTmpData(again.assign, again.submission, plugin, {});
        setOnline(true);
        await TestBed.inject(AddonModAssignSyncProvider).syncWaiting(tests.siteId);
        expect(await readSite()).toEqual({ text: '<p>Three</p>', files: ['shell.txt', 'crab.txt'] });
    });

    it.each(['opened', 'downloaded'])('can be begun offline where its assignment was only %s before', async (how) => {
        const name = 'A letter to the harbour master';
        const module = await tests.getModule(name);
        const readStored = async () => {
            const { id } = await TestBed.inject(AddonModAssignProvider).getAssignment(module.course!, module.id);
            const stored = { readingStrategy: CoreSitesReadingStrategy.OnlyCache };

            return TestBed.inject(AddonModAssignProvider).getSubmissionStatus(id, stored);
        };
        if (how === 'opened') {
            await tests.open<AddonModAssignIndexComponent>(name);
            await vi.waitUntil(async () => (await readStored()).lastattempt!.submission);
        } else {
            await TestBed.inject(AddonModAssignPrefetchHandler).prefetch(module, module.course, true);
        }
        setOnline(false);
        const { assign, readSite, save } = await edit(name);
        expect(await save('Dear Sir')).toBe(false);
        setOnline(true);
        expect((await TestBed.inject(AddonModAssignSyncProvider).syncAssign(assign.id, tests.siteId)).warnings).toEqual([]);
        expect((await readSite()).text).toBe('<p>Dear Sir</p>');
    });

    it('is refused before anything is sent if it has too many words, or two files of one name', async () => {
        const { assign, save, setFiles, userId } = await edit();
        tests.site.control.forgetRequests();
        await expect(save('word '.repeat(301))).rejects.toBe('The text has 301 words. At most 300 are allowed.');
        await setFiles('a.txt', 'a.txt');
        await expect(save('word '.repeat(300))).rejects.toBe('File name already exists: a.txt');
        expect(tests.site.control.requests()).toEqual([]);
        await expect(TestBed.inject(AddonModAssignOfflineProvider).getSubmission(assign.id, userId)).rejects.toBeDefined();
    });

    it.each([
        ['prepares nothing for later', {}],
        [
            'cannot be stored',
            {
                prepareSubmissionData: (...[, , , { depth }, data, offline]: Preparing) => {
                    if (offline) {
                        throw 'Only with a connection';
                    }
                    data.sounding = depth;
                },
                prepareSyncData: () => undefined,
            },
        ],
    ])('arrives with the part of a plug-in that %s', async (_what, operations) => {
        const { hasSounding, save, plugIn } = await sound();
        await plugIn(operations);
        expect(await save('12')).toBe(true);
        expect(await hasSounding('12')).toBe(true);
    });

    it('waits for the plug-in that a part of it belongs to', async () => {
        const { hasSounding, save, plugIn } = await sound();
        await plugIn({ canEditOffline: () => true });
        setOnline(false);
        expect(await save('13')).toBe(false);
        await tests.restart();
        setOnline(true);
        const sync = TestBed.inject(AddonModAssignSyncProvider);
        await expect(sync.syncWaiting(tests.siteId)).rejects.toBeDefined();
        expect(await hasSounding('')).toBe(true);

        await plugIn({});
        await sync.syncWaiting(tests.siteId);
        expect(await hasSounding('13')).toBe(true);
    });

    it('overwrites nothing newer from a full device, unless that may be its own', async () => {
        const [{ save, setFiles, readSite, assign }, uploader] = [await edit(), TestBed.inject(CoreFileUploaderProvider)];
        vi.spyOn(uploader, 'storeFilesToUpload').mockRejectedValue(new DOMException('', 'QuotaExceededError'));
        await setFiles('crab.txt');
        tests.site.control.fail('truncated', 'mod_assign_save_submission', 1);
        await expect(save('One')).rejects.toBeTruthy();
        expect(await save('Two')).toBe(true);

        const later = await edit();
        const plugindata = { onlinetext_editor: { text: '<p>From the desk</p>', format: 1, itemid: 0 } };
        await tests.site.control.act('student', 'mod_assign_save_submission', { assignmentid: assign.id, plugindata });
        await expect(later.save('Three')).rejects.toMatchObject({ message: expect.stringContaining('changed on the site') });
        expect((await readSite()).text).toBe('<p>From the desk</p>');
    });

    it('leaves the files that wait alone if the text is refused', async () => {
        const { save, setFiles, readSite } = await edit();
        setOnline(false);
        await setFiles('kept.txt');
        await save('One');
        await setFiles('other.txt');
        await expect(save('word '.repeat(301))).rejects.toContain('301 words');
        setOnline(true);
        await TestBed.inject(AddonModAssignSyncProvider).syncWaiting(tests.siteId);
        expect((await readSite()).files).toEqual(['kept.txt']);
    });

    it.each([
        ['no files', { plugins: ['onlinetext', 'comments'] }],
        ['fewer files', { maxfiles: 1 }],
        ['smaller files', { maxbytes: 8 }],
    ])('comes back with its files, before any is uploaded, where %s are taken by now', async (_, settings) => {
        const { assign, setFiles, save, readSite } = await edit();
        setOnline(false);
        await setFiles('crab.txt', 'shell.txt');
        await save('One');
        tests.site.control.changeModule(assign.cmid, { settings });
        setOnline(true);
        await TestBed.inject(AddonModAssignSyncProvider).syncWaiting(tests.siteId);
        const sync = TestBed.inject(CoreSyncProvider);
        const [refused] = await sync.getAllRefusedWork(tests.siteId);
        expect((await sync.getRefusedFiles(refused, tests.siteId)).map(({ name }) => name)).toEqual(['crab.txt', 'shell.txt']);
        expect(tests.site.control.requests().filter(({ path }) => path.endsWith('upload.php'))).toEqual([]);
        tests.site.control.changeModule(assign.cmid, { settings: { plugins: ['onlinetext', 'file', 'comments'] } });
        expect(await readSite()).toEqual({ text: '', files: [] });
    });

    it('knows its own files again after a lost answer, whatever the site calls them, and takes back what was removed', async () => {
        const { assign } = await edit();
        const contents = { '/Adas essay.txt': 'first', '/old.txt': 'old', '/x/old.txt': 'older' };
        await tests.site.control.act('student', 'mod_assign_save_submission', {
            assignmentid: assign.id,
            plugindata: { files_filemanager: tests.site.control.fillDraft('student', contents) },
        });
        const { readSite, save, submission } = await edit();
        const { getSubmissionPluginAttachments } = TestBed.inject(AddonModAssignProvider);
        const files = getSubmissionPluginAttachments(submission.plugins!.find(({ type }) => type === 'file')!);
        const added = await TestBed.inject(CoreFileProvider).writeFile("tmp/Ada's essay.txt", 'second');
        setOnline(false);
        const left = files.filter(({ filepath }) => filepath === '/');
        TestBed.inject(CoreFileSessionProvider).setFiles(COMPONENT, assign.id, [...left, added]);
        await save('One');
        setOnline(true);
        tests.site.control.fail('truncated', 'mod_assign_save_submission', 1);
        const sync = TestBed.inject(AddonModAssignSyncProvider);
        await expect(sync.syncWaiting(tests.siteId)).rejects.toBeDefined();
        await sync.syncWaiting(tests.siteId);

        expect((await readSite()).files.sort()).toEqual(['Adas essay(1).txt', 'Adas essay.txt', 'old.txt']);
        expect(await TestBed.inject(CoreSyncProvider).getAllRefusedWork(tests.siteId)).toEqual([]);
    });

    it.each([
        [false, 'there'],
        [true, 'there'],
        [true, 'over there'],
    ])(
        'brings a corrected file of the same name when its sending broke off, after a lost answer: %s, %s',
        async (isLost, corrected) => {
            // Whoever hears nothing from the site corrects it in the same form.
            const open = isLost ? await edit() : undefined;
            const hand = async (content: string) => {
                const { assign, save } = open ?? (await edit());
                const file = await TestBed.inject(CoreFileProvider).writeFile('tmp/essay.txt', content);
                TestBed.inject(CoreFileSessionProvider).setFiles(COMPONENT, assign.id, [file]);

                return save('One');
            };
            if (isLost) {
                tests.site.control.fail('truncated', 'mod_assign_save_submission', 1);
            }
            await hand('their');
            tests.site.control.fail('cut', 'mod_assign_save_submission', 1);
            expect(await hand(corrected)).toBe(false);
            await TestBed.inject(AddonModAssignSyncProvider).syncWaiting(tests.siteId);

            const { submission } = await edit();
            const plugin = submission.plugins!.find(({ type }) => type === 'file')!;
            const [{ fileurl }] = TestBed.inject(AddonModAssignProvider).getSubmissionPluginAttachments(plugin);
            expect(tests.site.control.readFile(fileurl!)).toBe(corrected);
        },
    );

    it.each([false, true])(
        'brings a corrected address of a link when its sending broke off, after a lost answer: %s',
        async (isLost) => {
            const open = isLost ? await edit() : undefined;
            const hand = async (page: string) =>
                (open ?? (await edit())).save(`<p>See <a href="https://harbour.example/${page}">my source</a></p>`);
            if (isLost) {
                tests.site.control.fail('truncated', 'mod_assign_save_submission', 1);
            }
            await hand('wrong');
            tests.site.control.fail('cut', 'mod_assign_save_submission', 1);
            expect(await hand('right')).toBe(false);
            await TestBed.inject(AddonModAssignSyncProvider).syncWaiting(tests.siteId);
            expect((await (await edit()).readSite()).text).toContain('harbour.example/right');
        },
    );

    it('belongs to the form that shows it, also where an assignment is open twice', async () => {
        const [first, second] = [await edit(), await edit()];
        const handler = TestBed.inject(AddonModAssignSubmissionFileHandler);
        const open = async ({ assign, submission }: typeof first, name: string) => {
            const plugin = submission.plugins!.find(({ type }) => type === 'file')!;
            handler.openForm(assign, plugin, [await TestBed.inject(CoreFileProvider).writeFile(`tmp/${name}`, name)]);

            return plugin;
        };
        await open(first, 'mine.txt');
        const plugin = await open(second, 'other.txt');
        handler.clearTmpData(second.assign, second.submission, plugin);
        await first.save('One');
        expect((await first.readSite()).files).toEqual(['mine.txt']);
    });

    it('keeps the pictures of a text that is changed', async () => {
        const { assign, submission } = await edit();
        const plugins = TestBed.inject(AddonModAssignSubmissionDelegate);
        const fileurl = `${tests.site.url}/webservice/pluginfile.php/9/assignsubmission_onlinetext/submissions_onlinetext/1/crab.png`;
        const plugin: AddonModAssignPlugin = {
            type: 'onlinetext',
            name: '',
            editorfields: [{ text: '<p>A crab:\r\n<img src="@@PLUGINFILE@@/crab.png"></p>' }],
            fileareas: [{ files: [{ filename: 'crab.png', filepath: '/', fileurl }] }],
        };
        const change = { onlinetext_editor_text: `<p>A crab:\n<img src="${fileurl}"></p>` };
        expect(await plugins.hasPluginDataChanged(assign, submission, plugin, change)).toBe(false);

        const stored: AddonModAssignPluginData = {};
        await plugins.preparePluginSubmissionData(assign, submission, plugin, change, stored, true);
        const sent: AddonModAssignPluginData = {};
        const once = vi.fn().mockResolvedValue(77);
        const waiting = { userid: 0, plugindata: stored };
        await plugins.preparePluginSyncData(assign, submission, plugin, waiting, sent, tests.siteId, once);
        const text = '<p>A crab:\n<img src="@@PLUGINFILE@@/crab.png"></p>';
        expect(sent).toEqual({ onlinetext_editor: { text, format: 1, itemid: 77 } });
    });

    it('loses no language that the device never knew', async () => {
        const { assign, readSite } = await edit();
        const both = '<p><span lang="en" class="multilang">A crab</span><span lang="de" class="multilang">Eine Krabbe</span></p>';
        const writeElsewhere = async () => {
            const plugindata = { onlinetext_editor: { text: both, format: 1, itemid: 0 } };
            await tests.site.control.act('student', 'mod_assign_save_submission', { assignmentid: assign.id, plugindata });
            await TestBed.inject(AddonModAssignProvider).getSubmissionStatus(assign.id, { readingStrategy: FRESH });
        };
        await writeElsewhere();
        const readStored = async () => {
            const status = await tests.site.control.readStored('student', 'mod_assign_get_submission_status', {
                assignid: assign.id,
            });
            const { plugins = [] } = (status as AddonModAssignSubmissionStatus).lastattempt!.submission!;

            return plugins.find(({ type }) => type === 'onlinetext')!.editorfields![0].text;
        };
        const goOn = async (text: string) => {
            setOnline(false);
            const offline = await edit();
            await offline.setFiles('shell.txt');
            expect(await offline.save(text)).toBe(false);
            setOnline(true);

            return TestBed.inject(AddonModAssignSyncProvider).syncAssign(assign.id, tests.siteId);
        };
        expect((await goOn('<p>Two crabs</p>')).warnings).toHaveLength(1);
        expect(await readStored()).toBe(both);
        expect((await goOn('<p>A crab</p>')).warnings).toEqual([]);
        expect(await readStored()).toBe(both);
        expect((await readSite()).files).toEqual(['shell.txt']);

        await (await edit()).save('<p>A lobster</p>');
        expect((await goOn('<p>Two lobsters</p>')).warnings).toEqual([]);
        expect(await readStored()).toBe('<p>Two lobsters</p>');
    });

    it.each(['the assignment was opened', 'it was downloaded', 'it was sent from here'])(
        'can be corrected offline in all languages, with its pictures, after %s',
        async (before) => {
            const name = 'A letter to the harbour master';
            const { assign, userId } = await edit(name);
            const write = (text: string) => {
                const itemid = tests.site.control.fillDraft('student', { '/crab.png': 'crab' });
                const plugindata = { onlinetext_editor: { text, format: 1, itemid } };

                return tests.site.control.act('student', 'mod_assign_save_submission', { assignmentid: assign.id, plugindata });
            };
            await write(WRITTEN_TEXT);
            if (before === 'it was downloaded') {
                const module = await tests.getModule(name);
                await TestBed.inject(AddonModAssignPrefetchHandler).prefetch(module, assign.course, true);
            } else if (before === 'the assignment was opened') {
                const fixture = TestBed.createComponent(AddonModAssignSubmissionComponent);
                fixture.componentRef.setInput('moduleId', assign.cmid);
                fixture.componentRef.setInput('courseId', assign.course);
                await fixture.componentInstance.loadData();
                await vi.waitFor(() => expect(isStored()).resolves.toBe(true));
            } else {
                const { save, submission } = await edit(name);
                await save(submission.plugins!.find(({ type }) => type === 'onlinetext')!.editorfields![0].text + '<p>!</p>');
            }
            setOnline(false);
            const offline = await edit(name);
            const text = offline.submission.plugins!.find(({ type }) => type === 'onlinetext')!.editorfields![0].text;
            expect(text).toContain(WRITTEN_TEXT);
            expect(await offline.save(text.replace('A crab', 'Two crabs'))).toBe(false);
            setOnline(true);
            const { warnings } = await TestBed.inject(AddonModAssignSyncProvider).syncAssign(assign.id, tests.siteId);
            expect(warnings).toEqual([]);
            const { plugins = [] } = (
                (await tests.site.control.readStored('student', 'mod_assign_get_submission_status', {
                    assignid: assign.id,
                })) as AddonModAssignSubmissionStatus
            ).lastattempt!.submission!;
            const plugin = plugins.find(({ type }) => type === 'onlinetext')!;
            expect(plugin.editorfields![0].text).toBe(text.replace('A crab', 'Two crabs'));
            expect(plugin.fileareas![0].files!.map(({ filename }) => filename)).toEqual(['crab.png']);

            async function isStored(): Promise<boolean> {
                const readingStrategy = CoreSitesReadingStrategy.OnlyCache;
                const options = { userId, readingStrategy, filter: false };
                const status = await TestBed.inject(AddonModAssignProvider)
                    .getSubmissionStatus(assign.id, options)
                    .catch(() => undefined);

                return JSON.stringify(status ?? '').includes(JSON.stringify(WRITTEN_TEXT).slice(1, -1));
            }
        },
    );

    it.each([
        ['their own', {}, true],
        ['that of their group', { userid: 0 }, true],
        ['that of somebody else', { userid: 5 }, false],
        ['that of somebody without a name', { userid: undefined, blindid: 7 }, false],
    ])('shows what waits of the user beside %s: %s, %s', async (_whose, owner, isShown) => {
        const { assign, submission, save } = await edit();
        setOnline(false);
        await save('<p>Mine</p>');
        const data = await TestBed.inject(AddonModAssignWaitingData).read(assign, { ...submission, ...owner });
        expect('onlinetext_editor' in data).toBe(isShown);
    });

    it('shows a comment that waits with its grade only as long as it waits', async () => {
        const { assign, submission } = await edit();
        const feedback = TestBed.inject(AddonModAssignFeedbackDelegate);
        const offline = TestBed.inject(AddonModAssignOfflineProvider);
        const plugin: AddonModAssignPlugin = { type: 'comments', name: '', editorfields: [{ text: '<p>Good.</p>' }] };
        const getDraft = (userId: number) => feedback.getPluginDraftData(assign.id, userId, plugin);
        const comment = { text: '<p>Better.</p>', format: 1 };
        await offline.grades.put(
            offline.createGrade(
                toGrading(assign.id, 5, assign.course, 1, 0, false, '', false, {}, { assignfeedbackcomments_editor: comment }),
            ),
        );
        expect([await getDraft(5), await getDraft(6)]).toEqual([comment, undefined]);
        const hasChanged = (text: string, userId: number) =>
            feedback.hasPluginDataChanged(assign, submission, plugin, { assignfeedbackcomments_editor: text }, userId);
        expect(await Promise.all([hasChanged(comment.text, 5), hasChanged(comment.text, 6), hasChanged('', 6)])).toEqual([
            false,
            true,
            true,
        ]);

        await offline.deleteSubmissionGrade(assign.id, 5);
        expect(await getDraft(5)).toBeUndefined();
        await feedback.saveFeedbackDraft(assign.id, 5, plugin, { text: 'Two\nlines', format: 1 });
        const data: AddonModAssignPluginData = {};
        await feedback.preparePluginFeedbackData(assign.id, 5, plugin, data);
        expect(data).toEqual({ assignfeedbackcomments_editor: { text: '<p>Two<br>lines</p>', format: 1 } });
        await feedback.discardPluginFeedbackData(assign.id, 5, plugin);
        expect(await getDraft(5)).toBeUndefined();
    });

    it('keeps a comment that was not given with a grade yet when the app is killed', async () => {
        const { assign } = await edit();
        const plugin: AddonModAssignPlugin = { type: 'comments', name: '' };
        const comment = { text: '<p>An hour of work</p>', format: 1 };
        await TestBed.inject(AddonModAssignFeedbackDelegate).saveFeedbackDraft(assign.id, 5, plugin, comment);
        await tests.restart();
        const feedback = TestBed.inject(AddonModAssignFeedbackDelegate);
        expect(await feedback.getPluginDraftData(assign.id, 5, plugin)).toEqual(comment);
    });

    it('shows a new comment also where its screen was drawn anew while it was written', async () => {
        const { assign } = await edit();
        const plugin: AddonModAssignPlugin = { type: 'comments', name: '', editorfields: [{ text: '<p>Good.</p>' }] };
        const fixture = TestBed.createComponent(AddonModAssignFeedbackCommentsComponent);
        const inputs = { assign, plugin, userId: 5, canEdit: true };
        Object.entries(inputs).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
        fixture.autoDetectChanges();
        const shows = (text: string) => vi.waitUntil(() => (fixture.nativeElement as HTMLElement).textContent.includes(text));
        await shows('Good.');

        const comment = { text: '<p>Better.</p>', format: 1 };
        await TestBed.inject(AddonModAssignFeedbackDelegate).saveFeedbackDraft(assign.id, 5, plugin, comment);
        await shows('Better.');
    });

    /** The comment on a work as a grader sees it, beside what opens the form for it. */
    const showComment = async (inputs: object) => {
        const fixture = TestBed.createComponent(AddonModAssignFeedbackCommentsComponent);
        Object.entries(inputs).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
        fixture.autoDetectChanges();
        await vi.waitUntil(() => fixture.componentInstance['loaded']());

        return fixture.componentInstance;
    };

    /** Has a grader write a comment in the form that opens next. */
    const writeNext = (change: (shown: string) => string) =>
        vi.spyOn(TestBed.inject(CoreModals), 'open').mockImplementationOnce(async (_page, given) => {
            const { read, save } = given as { read(): Promise<AddonModAssignPlugin>; save(data: object): Promise<void> };
            const shown = TestBed.inject(AddonModAssignProvider).getSubmissionPluginText(await read());
            await save({ assignfeedbackcomments_editor: change(shown) });
        });

    it('keeps what a colleague wrote of a comment, unless a grader changes it', async () => {
        await logIn(tests.site.url, 'teacher');
        const name = 'Sketches of a stone';
        const { id, course } = await tests.getModule(name);
        const assignments = TestBed.inject(AddonModAssignProvider);
        const assign = await assignments.getAssignment(course!, id);
        const [{ userid }] = (await assignments.getSubmissions(assign.id)).submissions!;
        const form = new URLSearchParams({ grade: '11', 'assignfeedbackcomments_editor[text]': WRITTEN_TEXT });
        const params = { assignmentid: assign.id, userid, jsonformdata: JSON.stringify(form.toString()) };
        await tests.site.control.act('teacher', 'mod_assign_submit_grading_form', params);
        const read = () => assignments.getSubmissionStatus(assign.id, { userId: userid, readingStrategy: FRESH });
        const gradeId = (await read()).feedback!.grade!.id;
        tests.site.control.addFile(name, `assignfeedback_comments/feedback/${gradeId}/crab.png`);
        const plugin = (await read()).feedback!.plugins!.find(({ type }) => type === 'comments')!;

        const shownComment = await showComment({ assign, plugin, userId: userid, canEdit: true });
        const edit = async (change: (text: string) => string) => {
            writeNext((shown) => {
                expect(shown).toContain(`/${gradeId}/crab.png"`);

                return change(shown);
            });
            await shownComment['editComment']();
            const data: AddonModAssignPluginData = {};
            await TestBed.inject(AddonModAssignFeedbackDelegate).preparePluginFeedbackData(assign.id, userid!, plugin, data);

            return data;
        };
        expect(await edit((text) => text)).toEqual({});
        expect(await edit((text) => text.replace('A crab', 'Two crabs'))).toEqual({
            assignfeedbackcomments_editor: { text: WRITTEN_TEXT.replace('A crab', 'Two crabs'), format: 1 },
        });
    });

    it('brings a corrected link of a comment also when its sending breaks off', async () => {
        const siteId = await logIn(tests.site.url, 'teacher');
        const { id, course } = await tests.getModule('Sketches of a stone');
        const assignments = TestBed.inject(AddonModAssignProvider);
        const assign = await assignments.getAssignment(course!, id);
        const [{ userid }] = (await assignments.getSubmissions(assign.id)).submissions!;
        const give = async (failure: 'truncated' | 'cut', page: string) => {
            tests.site.control.fail(failure, 'mod_assign_submit_grading_form', 1);
            const text = `<p>Read <a href="https://shore.example/${page}">this</a>.</p>`;
            const comment = { assignfeedbackcomments_editor: { text, format: 1 } };
            await assignments.submitGradingForm(toGrading(assign.id, userid!, course!, 11, 0, false, '', false, {}, comment));
        };
        await give('truncated', 'stones');
        await give('cut', 'shells');
        await TestBed.inject(AddonModAssignSyncProvider).syncWaiting(siteId);
        const status = await assignments.getSubmissionStatus(assign.id, { userId: userid, readingStrategy: FRESH });
        expect(JSON.stringify(status.feedback)).toContain('/shells');
    });

    it.each([
        ['takes what a plug-in of the site added for no change by others', 14, []],
        ['takes nothing over another grade', 18, [expect.stringContaining('changed on the site')]],
    ])('%s when the answer to a grade got lost', async (_what, points, warnings) => {
        tests.site.control.installPlugins(['local_regatta']);
        const siteId = await logIn(tests.site.url, 'teacher');
        const { id, course } = await tests.getModule('Sketches of a stone');
        const assignments = TestBed.inject(AddonModAssignProvider);
        const assign = await assignments.getAssignment(course!, id);
        const [{ userid }] = (await assignments.getSubmissions(assign.id)).submissions!;
        const data = { stamp: 'Well sounded', assignfeedbackcomments_editor: { text: '<p>Deep.</p>', format: 1 } };
        tests.site.control.fail('truncated', 'mod_assign_submit_grading_form', 1);
        await assignments.submitGradingForm(toGrading(assign.id, userid!, course!, 14, 0, false, '', false, {}, data));
        if (points !== 14) {
            const params = { assignmentid: assign.id, userid, jsonformdata: JSON.stringify(`grade=${points}`) };
            await tests.site.control.act('teacher', 'mod_assign_submit_grading_form', params);
        }

        const result = await TestBed.inject(AddonModAssignSyncProvider).syncAssign(assign.id, siteId);
        expect(result.warnings).toEqual(warnings);
        const { feedback } = await assignments.getSubmissionStatus(assign.id, { userId: userid, readingStrategy: FRESH });
        expect(Number(feedback!.grade!.grade)).toBe(points);
        expect(JSON.stringify(feedback!.plugins)).toContain('Well sounded');
    });

    it('takes no comment over one that the grader never saw, nor over languages that the device did not know', async () => {
        await logIn(tests.site.url, 'teacher');
        const { id, course } = await tests.getModule('Sketches of a stone');
        const assignments = TestBed.inject(AddonModAssignProvider);
        const assign = await assignments.getAssignment(course!, id);
        const [{ userid }] = (await assignments.getSubmissions(assign.id)).submissions!;
        const give = (text: string) => {
            const form = new URLSearchParams({ grade: '11', 'assignfeedbackcomments_editor[text]': text });
            const params = { assignmentid: assign.id, userid, jsonformdata: JSON.stringify(form.toString()) };

            return tests.site.control.act('teacher', 'mod_assign_submit_grading_form', params);
        };
        const readStatus = (options = {}) => assignments.getSubmissionStatus(assign.id, { userId: userid, ...options });
        const readComment = async () =>
            (await readStatus({ readingStrategy: FRESH, filter: false })).feedback!.plugins!.find(
                ({ type }) => type === 'comments',
            )!.editorfields![0].text;
        const open = async () => {
            const inputs = { assign, submitId: userid, status: await readStatus({ readingStrategy: FRESH }) };
            const fixture = TestBed.createComponent(AddonModAssignGradingComponent);
            Object.entries(inputs).forEach(([input, value]) => fixture.componentRef.setInput(input, value));
            fixture.autoDetectChanges();
            await vi.waitUntil(() => fixture.componentInstance['loaded']());

            return fixture.componentInstance;
        };
        const comment = async (text: string) => {
            const { feedback, lastattempt } = await readStatus();
            const plugin = feedback!.plugins!.find(({ type }) => type === 'comments')!;
            const submission = lastattempt!.submission;
            const shown = await showComment({ assign, submission, plugin, userId: userid, canEdit: true });
            writeNext(() => text);
            await shown['editComment']();
        };

        const german = '<span lang="de" class="multilang">Eine Krabbe</span>';
        const both = `<p><span lang="en" class="multilang">A crab</span>${german}</p>`;
        await give(both);
        await readStatus({ readingStrategy: FRESH });
        setOnline(false);
        await comment('<p>Two crabs</p>');
        setOnline(true);
        const form = await open();
        expect(await form.submitGrade()).toBe(false);
        expect(await readComment()).toBe(both);
        expect(await form.submitGrade()).toBe(true);
        expect(await readComment()).toBe(both.replace('A crab', 'Two crabs'));

        await comment('<p>Three crabs</p>');
        // In an earlier session, so that no form remembers it.
        const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 60_000);
        await give('<p>A lobster</p>');
        clock.mockRestore();
        const later = await open();
        expect(await later.submitGrade()).toBe(false);
        expect(await readComment()).toBe('<p>A lobster</p>');
        expect(await later.submitGrade()).toBe(true);
        expect(await readComment()).toBe('<p>Three crabs</p>');
    });

    it('comes back with a comment, files, and remarks in the work itself', async () => {
        const { element } = await tests.open<AddonModAssignIndexComponent>('Last year’s report');
        const texts = ['Carefully counted.', 'How to measure a square.pdf', 'The work with remarks', 'Report with remarks.pdf'];
        await vi.waitFor(() => texts.forEach((text) => expect(element.textContent).toContain(text)), { timeout: 5000 });
    });

    it('has a name, and is left alone if the app does not know it', async () => {
        await edit();
        const plugins = TestBed.inject(AddonModAssignSubmissionDelegate);
        const feedback = TestBed.inject(AddonModAssignFeedbackDelegate);
        const getNames = (type: string, name: string) => [
            plugins.getPluginName({ type, name }),
            feedback.getPluginName({ type, name }),
        ];
        expect(getNames('file', 'x')).toEqual(['Files', 'Files from the teacher']);
        expect(getNames('mindmap', 'Mind map')).toEqual(['Mind map', 'Mind map']);
        expect(getNames('mindmap', '')).toEqual([undefined, undefined]);
        expect(await Promise.all(['file', 'mindmap'].map((type) => plugins.isPluginSupportedForEdit(type)))).toEqual([
            true,
            false,
        ]);
        expect(['editpdf', 'mindmap'].map((type) => feedback.isPluginSupported(type))).toEqual([true, false]);
    });
});
