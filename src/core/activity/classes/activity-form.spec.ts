import { ChangeDetectionStrategy, Component, ElementRef, inject, input, OnInit, Service, viewChild } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { FormControl, FormGroup, ReactiveFormsModule } from '@angular/forms';

import { CorePageComponent } from '@components/page/page';
import { CoreCourseActivitySyncBaseProvider } from './activity-sync-base';
import { ACTIVITY_WRITTEN_EVENT } from '../providers/activity-sender';
import { CoreEditorComponentsModule } from '@core/editor/components/components.module';
import { CHOICES_ID, CoreEditorOfflineProvider } from '@core/editor/providers/editor-offline';
import { CoreOutboxFiles } from '@core/fileuploader/classes/outbox-files';
import type { CoreFileUploaderOfflineFiles, CoreLocalAttachment } from '@core/fileuploader/providers/fileuploader';
import { CoreEventsProvider } from '@providers/events';
import { CoreFileProvider } from '@providers/file';
import { CoreOfflineRow, CoreOfflineTable, integer, json, text } from '@providers/sync/offline-table';
import { CoreWSError } from '@providers/ws';
import { useActivities } from '@testing/activities';
import { writeInEditor } from '@testing/killed';
import { setOnline } from '@testing/network';
import { TestOverlays } from '@testing/overlays';
import { TestStack, TestStackModule } from '@testing/stack';

import { CoreCourseActivityForm } from './activity-form';

type Entry = CoreOfflineRow<TestSync['entries']>;

/** The site: what it got, and whether it takes more. */
const site = { entries: [] as string[], isWilling: true };

@Service()
class TestSync extends CoreCourseActivitySyncBaseProvider {
    readonly entries = new CoreOfflineTable(
        'test_entries',
        { id: integer, title: text, body: text, files: json<CoreFileUploaderOfflineFiles>() },
        ['id'],
    );
    readonly files = new CoreOutboxFiles(this.entries, 'test', ({ id }) => id);
    readonly outbox = this.createActivityOutbox({
        table: this.entries,
        getItemId: ({ id }) => id,
        getActivityId: () => 1,
        send: async (entry, { siteId }) => {
            const files = await this.files.read(entry, siteId);
            const names = files.map((file) => ('name' in file ? file.name : file.filename));
            if (!site.isWilling) {
                throw CoreWSError.refused('Not like this');
            }
            site.entries.push([entry.title, entry.body, ...names].join(' '));
        },
        describe: ({ body }) => ({ name: 'Test', text: body }),
        files: this.files,
    });

    constructor() {
        super('TestSync', 'test', 'test');
    }
}

@Component({
    template: `
        <core-page heading="Entry" [content]="work">
            @if (work.isReady()) {
                <form #formElement [formGroup]="form">
                    <input formControlName="title" />
                    <input type="checkbox" formControlName="isMarked" />
                    <output>{{ form.controls.isMarked.value ? 'Marked' : '' }}</output>
                    <core-rich-text-editor
                        [control]="form.controls.body"
                        contextLevel="module"
                        [contextInstanceId]="1"
                        elementId="body"
                    />
                </form>
            }
        </core-page>
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreEditorComponentsModule, CorePageComponent, ReactiveFormsModule],
})
class TestEditPage implements OnInit {
    readonly waiting = input<Entry>();

    readonly form = new FormGroup({
        title: new FormControl('', { nonNullable: true }),
        body: new FormControl<string | null>(''),
        isMarked: new FormControl(false, { nonNullable: true }),
    });
    private readonly formElement = viewChild<ElementRef<HTMLFormElement>>('formElement');
    private readonly sync = inject(TestSync);
    readonly work = new CoreCourseActivityForm<Entry>({
        control: this.form,
        element: this.formElement,
        outbox: this.sync.outbox,
        outboxFiles: this.sync.files,
        choices: {
            names: ['isMarked'],
            getDraft: () => ({ contextLevel: 'module', contextInstanceId: 1, extraParams: { id: this.waiting()?.id ?? 0 } }),
        },
    });

    ngOnInit(): Promise<void> {
        return this.work.open(this.waiting(), (entry) => entry && this.form.patchValue({ title: entry.title, body: entry.body }));
    }

    send(): Promise<boolean> {
        const { title, body } = this.form.getRawValue();
        const place = { module: { id: 7, modname: 'test' }, courseId: 2, errorMessage: 'core.error' };

        return this.work.send({ id: this.waiting()?.id ?? 5, title, body: body ?? '' }, place);
    }
}

describe('A form of an activity', () => {
    const tests = useActivities(TestStackModule);
    let overlays: TestOverlays;
    let sync: TestSync;

    beforeEach(async () => {
        // The emulated browser lacks it.
        document.execCommand = () => true;
        Object.assign(site, { entries: [], isWilling: true });
        overlays = TestBed.inject(TestOverlays);
        sync = TestBed.inject(TestSync);
        await TestBed.inject(TestStack).controller.setPages([{ name: 'TestList' as never }]);
    });

    const open = async (waiting?: Entry) => {
        const fixture = TestBed.createComponent(TestEditPage);
        fixture.componentRef.setInput('waiting', waiting);
        fixture.autoDetectChanges();
        await vi.waitUntil(() => fixture.componentInstance.work.isLoaded());

        return { fixture, page: fixture.componentInstance, element: fixture.nativeElement as HTMLElement };
    };
    const write = (path: string): Promise<CoreLocalAttachment> => TestBed.inject(CoreFileProvider).writeFile(path, path);
    const keep = async (id: number): Promise<Entry> => {
        const row = await sync.files.store({ id, title: 'Tide', body: 'Water' }, [await write('tmp/map.png')], tests.siteId);
        await sync.entries.put(row, tests.siteId);

        return row;
    };
    /** Whether the browser asks before the window goes. */
    const isHeld = () => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }));

    it('sends what was written with its files, tells the list, and is left without a question', async () => {
        const { page, element } = await open();
        const written: unknown[] = [];
        TestBed.inject(CoreEventsProvider).on(ACTIVITY_WRITTEN_EVENT, (data) => written.push(data), tests.siteId);
        page.form.controls.title.setValue('Ebb');
        await writeInEditor(element, 'Low');
        page.work.files.push(await write('tmp/sea.png'));
        await page.send();

        expect(site.entries).toEqual(['Ebb <p>Low</p> sea.png']);
        expect(written).toEqual([expect.objectContaining({ cmId: 7, isSent: true })]);
        expect(await page.work['unsaved'].canLeave()).toBe(true);
        expect(overlays.alerts).toEqual([]);
        expect(isHeld()).toBe(false);
    });

    it('keeps what the site refuses, files included, until the user sends it or gives it up', async () => {
        const row = await keep(3);
        const { page, fixture } = await open(row);
        site.isWilling = false;
        await page.send();
        await (await overlays.nextAlert()).dismiss();
        await sync.outbox.syncSite(tests.siteId);
        // The version that waited before waits again, until another is taken or the form is gone.
        expect(await sync.entries.getAll({}, tests.siteId)).toEqual([row]);
        expect(site.entries).toEqual([]);

        expect(isHeld()).toBe(true);
        const leaving = page.work['unsaved'].canLeave();
        await (await overlays.nextAlert()).dismiss();
        expect(await leaving).toBe(false);

        site.isWilling = true;
        await page.send();
        expect(site.entries).toEqual(['Tide Water map.png']);
        fixture.destroy();
        await sync.outbox.syncSite(tests.siteId);
        await expect(TestBed.inject(CoreFileProvider).getDir(sync.files.getFolder(row, tests.siteId))).rejects.toBeDefined();
    });

    it('holds back what waits while it is changed, and closes if that was sent before', async () => {
        const row = await keep(4);
        const { page, fixture } = await open(row);
        expect(page.form.value).toEqual({ title: 'Tide', body: 'Water', isMarked: false });
        expect(page.work.files).toHaveLength(1);
        await sync.outbox.syncSite(tests.siteId);
        expect(site.entries).toEqual([]);
        fixture.destroy();
        await sync.outbox.syncSite(tests.siteId);
        expect(site.entries).toEqual(['Tide Water map.png']);

        const leave = vi.spyOn(TestBed.inject(TestStack).controller, 'leave').mockResolvedValue(true);
        const late = TestBed.createComponent(TestEditPage);
        late.componentRef.setInput('waiting', row);
        late.autoDetectChanges();
        await vi.waitUntil(() => leave.mock.calls.length);
        expect(late.componentInstance.work.isReady()).toBe(false);
    });

    it('takes no more text while it is sent, and may be left then without a question', async () => {
        const { page, element } = await open();
        await writeInEditor(element, 'Low');
        const answer = Promise.withResolvers<boolean>();
        const place = { module: { id: 7, modname: 'test' }, courseId: 2, errorMessage: 'core.error' };
        const sending = page.work.sendBy(() => answer.promise, place);
        const form = element.querySelector('form')!;
        await vi.waitUntil(() => page.work.isSaving());
        expect(form.hasAttribute('inert')).toBe(true);
        expect([await page.work['unsaved'].canLeave(), overlays.alerts]).toEqual([true, []]);

        answer.reject(CoreWSError.refused('Not like this'));
        await (await overlays.nextAlert()).dismiss();
        expect([await sending, page.work.isSaving(), form.hasAttribute('inert')]).toEqual([false, false, false]);
        const leaving = page.work['unsaved'].canLeave();
        await (await overlays.nextAlert()).dismiss();
        expect(await leaving).toBe(false);
    });

    it('sends again what has changed since, where its page stays open', async () => {
        const { page } = await open();
        const place = { module: { id: 7, modname: 'test' }, courseId: 2, errorMessage: 'core.error', stays: true };
        const send = (title: string) => page.work.send({ id: 5, title, body: '' }, place);
        setOnline(false);
        expect([await send('Ebb'), await send('Flood')]).toEqual([true, true]);
        expect(await sync.entries.getAll({}, tests.siteId)).toMatchObject([{ title: 'Flood' }]);
    });

    it('has nothing left to lose while it begins anew, since somebody writes beside it', async () => {
        const [{ page }, other] = [await open(), await open()];
        await writeInEditor(other.element, 'Not done yet');
        page.form.controls.title.setValue('Ebb');
        const reading = Promise.withResolvers<void>();
        page.work['fill'] = () => reading.promise;
        expect(await page.send()).toBe(true);
        expect([page.work.isReady(), await page.work['unsaved'].hasBegun(), isHeld()]).toEqual([false, false, false]);

        reading.resolve();
        await vi.waitUntil(() => page.work.isReady());
        expect(isHeld()).toBe(false);
        page.form.controls.title.setValue('Flood');
        expect(isHeld()).toBe(true);
    });

    it.each([
        ['The same draft', 'The same draft', true],
        ['Half a wor', 'Half a word, and <b>more</b>', true],
        ['我看见了', '我看见了一只螃蟹', true],
        ['Another thought', 'A quick question', false],
        ['Fine 👍', 'Fine', false],
        ['no', 'I know', false],
        ['Tuesday, not Monday', 'Monday, not Tuesday', false],
    ])('with "%s" ends when "%s" is sent from the same draft in another place: %s', async (held, sent, isEnded) => {
        const here = await open();
        await writeInEditor(here.element, held);
        const ended = vi.spyOn(here.page.work['unsaved'], 'sentElsewhere').mockResolvedValue();
        const there = await open();
        await writeInEditor(there.element, sent);
        expect(await there.page.send()).toBe(true);
        expect(ended).toHaveBeenCalledTimes(Number(isEnded));
    });

    it('has the browser ask before the window goes with what no draft keeps', async () => {
        const { page, element } = await open();
        await writeInEditor(element, 'Kept as a draft');
        expect(isHeld()).toBe(false);
        page.form.controls.title.setValue('Kept nowhere');
        expect(isHeld()).toBe(true);
    });

    it('keeps what was chosen beside the texts when the app is stopped, until the form is sent', async () => {
        const find = ({ element }: { element: HTMLElement }) => element.querySelector<HTMLInputElement>('[type=checkbox]')!;
        const first = await open();
        await vi.waitUntil(() => find(first));
        await first.page.work.allBack();
        find(first).click();
        expect(isHeld()).toBe(false);
        const drafts = TestBed.inject(CoreEditorOfflineProvider);
        const getDraft = () => drafts.getDraft('module', 1, CHOICES_ID, { id: 0 }).catch(() => undefined);
        await vi.waitUntil(async () => (await getDraft())?.drafttext);
        await tests.restart();

        const second = await open();
        await vi.waitUntil(() => find(second));
        await vi.waitUntil(() => find(second).checked);
        await vi.waitUntil(() => second.element.querySelector('output')!.textContent === 'Marked');
        await writeInEditor(second.element, 'Low');
        await second.page.send();
        expect(site.entries).toHaveLength(1);
        second.fixture.destroy();

        const third = await open();
        await vi.waitUntil(() => find(third));
        await third.page.work.allBack();
        expect(find(third).checked).toBe(false);
    });
});
