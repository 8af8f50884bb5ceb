import { TestBed } from '@angular/core/testing';

import { CoreEditorDrafts } from '@core/editor/providers/drafts';
import { CoreModalRef } from '@navigation/modals';
import { CoreSyncProvider } from '@providers/sync';
import { logIn, type RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { setOnline } from '@testing/network';
import { provideTesting } from '@testing/providers';
import { TestStackModule } from '@testing/stack';
import { useTexts } from '@testing/texts';

import texts from '../../../.cache/lang/en.json';
import { AddonNotesListComponent } from './components/list/list';
import { AddonNotesAddPage } from './pages/add/add';
import { AddonNotesProvider } from './providers/notes';
import { AddonNotesSyncProvider } from './providers/notes-sync';
import type { AddonNotesPublishState } from './providers/records';
import { AddonNotesOfflineProviderForScripts } from './providers/notes-offline-for-scripts';

const COURSE = 2;
const STUDENT = 2;

describe('Notes', () => {
    let site: RunningDemoSite;
    let siteId: string;
    let notes: AddonNotesProvider;
    let offline: AddonNotesOfflineProviderForScripts;

    beforeAll(async () => void (site = await startDemoSite({ port: 0, quiet: true })));
    afterAll(() => site.close());
    beforeEach(async () => {
        site.control.reset();
        for (const level of ['log', 'debug', 'info', 'warn', 'error'] as const) {
            vi.spyOn(console, level).mockReturnValue();
        }
        TestBed.configureTestingModule({
            imports: [TestStackModule],
            providers: [provideTesting(), { provide: CoreModalRef, useValue: {} }],
        });
        useTexts(texts);
        siteId = await logIn(site.url, 'teacher');
        notes = TestBed.inject(AddonNotesProvider);
        offline = TestBed.inject(AddonNotesOfflineProviderForScripts);
    });
    afterEach(() => vi.restoreAllMocks());

    const syncNow = () => TestBed.inject(AddonNotesSyncProvider).syncWaiting(siteId);
    const getStored = async () =>
        (await notes.getNotes(COURSE, STUDENT, true, true)).coursenotes!.map(({ content }) => content.replace(/<\/?p>/g, ''));

    async function showList(userId?: number): Promise<AddonNotesListComponent> {
        const fixture = TestBed.createComponent(AddonNotesListComponent);
        fixture.componentRef.setInput('courseId', COURSE);
        fixture.componentRef.setInput('userId', userId);
        fixture.autoDetectChanges();
        await vi.waitUntil(() => fixture.componentInstance.notesLoaded());

        return fixture.componentInstance;
    }

    it('written offline go in one call; only those that the site refuses are dropped, with their text at hand', async () => {
        setOnline(false);
        for (const text of ['First', 'No spam, please', 'Last']) {
            expect(await notes.addNote(STUDENT, COURSE, 'course', text)).toBe(false);
        }
        setOnline(true);
        // The site takes them, and its answer gets lost: nothing must be there twice.
        site.control.fail('truncated', 'core_notes_create_notes');
        await syncNow().catch(() => undefined);
        site.control.behave();
        await syncNow();
        expect([(await getStored()).sort(), await offline.getAllNotes()]).toEqual([['First', 'Last'], []]);
        const refused = await TestBed.inject(CoreSyncProvider).getRefusedWork(AddonNotesSyncProvider.COMPONENT, {
            activityId: COURSE,
        });
        expect(refused.map(({ text }) => text)).toEqual(['<p><strong>Amara Okafor</strong></p><p>No spam, please</p>']);
    });

    it('arrive as they were typed, also with signs that HTML knows', async () => {
        await notes.addNote(STUDENT, COURSE, 'course', 'a <b & c > d\n<x> &amp;');
        expect(await getStored()).toEqual(['a &lt;b &amp; c &gt; d<br>&lt;x&gt; &amp;amp;']);
    });

    it('are read without their tags, also from sites that hand these over with entities', async () => {
        const contents = [
            ['&lt;p&gt;Kind &amp;amp; &lt;em&gt;calm&lt;/em&gt;&lt;/p&gt;', '<p>Kind &amp; <em>calm</em></p>'],
            ['One&lt;br&gt;Two', '<p>One<br>Two</p>'],
            ['a &lt;b &amp;amp; c&gt; d', '<p>a &lt;b &amp;amp; c&gt; d</p>'],
            ['<p>Write &lt;/p&gt;</p>', '<p>Write &lt;/p&gt;</p>'],
        ];
        for (const [text] of contents) {
            const note = { userid: STUDENT, publishstate: 'course', courseid: COURSE, text, format: 1 };
            await site.control.act('teacher', 'core_notes_create_notes', { notes: [note] });
        }
        const list = await showList(STUDENT);
        expect(list.notes().map(({ text }) => text)).toEqual(contents.map(([, shown]) => shown).toReversed());
    });

    it('written about a student stand in the list of the course too, and go from it, with a connection or without', async () => {
        const list = await showList();
        const getTexts = () => list.notes().map(({ text }) => text.replace(/<.*?>/g, ''));
        const others = getTexts();
        const shows = (...texts: string[]) => vi.waitFor(() => expect(getTexts()).toEqual([...texts, ...others]));
        await notes.addNote(STUDENT, COURSE, 'course', 'Sent');
        await shows('Sent');
        setOnline(false);
        await notes.addNote(STUDENT, COURSE, 'course', 'Waiting');
        await shows('Waiting', 'Sent');
        await notes.deleteNote(list.notes()[0], COURSE);
        await shows('Sent');
    });

    it('may say the same again, by whatever clock, and each is there once', async () => {
        const now = Date.now.bind(Date);
        vi.spyOn(Date, 'now').mockImplementation(() => now() + 3_600_000);
        const add = () => notes.addNote(STUDENT, COURSE, 'course', 'Good work');
        await add();
        // The second does not get through at first; of the third only the answer gets lost.
        for (const kind of ['error500', 'truncated'] as const) {
            site.control.fail(kind, 'core_notes_create_notes', 1);
            expect(await add()).toBe(false);
            await syncNow();
        }
        expect(await getStored()).toEqual(['Good work', 'Good work', 'Good work']);
    });

    it('are deleted offline: one that was never sent at once, others when there is a connection', async () => {
        await notes.addNote(STUDENT, COURSE, 'course', 'Tom & Jerry');
        await notes.getNotes(COURSE, STUDENT);
        setOnline(false);
        await notes.addNote(STUDENT, COURSE, 'course', 'Typed &amp; deleted');
        const [waiting, stored] = (await notes.getNotes(COURSE, STUDENT)).coursenotes!;
        expect(waiting).toMatchObject({ offline: true, content: 'Typed &amp; deleted' });
        await notes.deleteNote(waiting, COURSE);
        expect(await notes.deleteNote(stored, COURSE)).toBe(false);
        const left = (await notes.getNotes(COURSE, STUDENT)).coursenotes!;
        expect((await notes.setOfflineDeletedNotes(left, COURSE)).map(({ deleted }) => deleted)).toEqual([true]);

        setOnline(true);
        await syncNow();
        expect([await getStored(), await offline.getAllNotes(), await offline.getAllDeletedNotes()]).toEqual([[], [], []]);
    });

    it('are deleted offline each for itself: one that is gone already keeps no other', async () => {
        for (const text of ['Gone', 'Old']) {
            await notes.addNote(STUDENT, COURSE, 'course', text);
        }
        const stored = (await notes.getNotes(COURSE, STUDENT)).coursenotes!;
        const gone = stored.find(({ content }) => content.includes('Gone'))!;
        setOnline(false);
        await notes.deleteNote(gone, COURSE);
        await notes.deleteNote(
            stored.find((note) => note !== gone)!,
            COURSE,
        );
        await site.control.act('teacher', 'core_notes_delete_notes', { notes: [Number(gone.id)] });
        setOnline(true);
        await syncNow();
        expect([await getStored(), await offline.getAllDeletedNotes()]).toEqual([[], []]);
    });

    it('are for those who may write them, and finding out leaves nothing behind', async () => {
        expect(await notes.isPluginAddNoteEnabledForCourse(COURSE)).toBe(true);
        expect(await getStored()).toEqual([]);
        const student = await logIn(site.url, 'student');
        expect(await notes.isPluginAddNoteEnabledForCourse(COURSE, student)).toBe(false);
        expect(await notes.isPluginViewNotesEnabledForCourse(COURSE)).toBe(false);
    });

    it('are for those whom their writer chose for them, and not for readers of a form that was left empty', async () => {
        const open = async (type: AddonNotesPublishState) => {
            const fixture = TestBed.createComponent(AddonNotesAddPage);
            Object.entries({ userId: STUDENT, courseId: COURSE, type }).forEach(([name, value]) =>
                fixture.componentRef.setInput(name, value),
            );
            fixture.autoDetectChanges();
            await TestBed.inject(CoreEditorDrafts).allBack(fixture.componentInstance['form']().form());
            const element = fixture.nativeElement as HTMLElement;

            return { fixture, text: element.querySelector('textarea')!, readers: element.querySelector('select')! };
        };
        // The app is stopped each time.
        const { fixture } = await open('site');
        fixture.destroy();
        const begun = await open('personal');
        await vi.waitFor(() => expect(begun.readers.value).toBe('personal'));
        begun.text.dispatchEvent(new Event('compositionstart'));
        begun.text.value = '歌う';
        begun.text.dispatchEvent(new Event('input', { bubbles: true }));
        await begun.fixture.whenStable();
        expect(begun.fixture.nativeElement.querySelector('ion-button[type=submit]').disabled).toBe(false);
        expect(begun.text.value).toBe('歌う');
        begun.fixture.destroy();
        const again = await open('site');
        await vi.waitUntil(() => again.text.value);
        await vi.waitFor(() => expect(again.readers.value).toBe('personal'));
    });
});
