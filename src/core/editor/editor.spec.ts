import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { FormControl, ReactiveFormsModule } from '@angular/forms';

import { CoreSiteSchema } from '@classes/schemas';
import { DeviceDatabases } from '@device/databases';
import { CoreDbProvider } from '@providers/db';
import { CoreFilepoolFiles } from '@providers/filepool/files';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { MemoryDatabases } from '@testing/databases';
import { TestOverlays } from '@testing/overlays';
import { provideTesting } from '@testing/providers';
import { useTexts } from '@testing/texts';

import { CoreEditorFieldDraftDirective } from './components/field-draft/field-draft';
import { CoreEditorRichTextEditorComponent } from './components/rich-text-editor/rich-text-editor';
import { CoreEditorOfflineProvider } from './providers/editor-offline';

const SITE = 'https://school.example';
const picture = `${SITE}/pluginfile.php/1/leaf.png`;

@Component({
    template: `
        <form #form>
            <core-rich-text-editor
                [control]="control"
                contextLevel="module"
                [contextInstanceId]="7"
                elementId="message"
                [draftExtraParams]="{ reply: 1 }"
                (contentChanged)="changes.push($event)"
            />
        </form>
        <form></form>
    `,
    imports: [CoreEditorRichTextEditorComponent],
})
class PageComponent {
    static text: string | null = null;
    readonly control = new FormControl(PageComponent.text);
    readonly changes: (string | null)[] = [];
}

@Component({
    template: `
        <textarea
            [formControl]="control"
            [core-field-draft]="{ contextLevel: 'module', contextInstanceId: 7, elementId: 'source' }"
        ></textarea>
    `,
    imports: [CoreEditorFieldDraftDirective, ReactiveFormsModule],
})
class SourceComponent {
    static text = '';
    readonly control = new FormControl(SourceComponent.text);
}

describe('The editor', () => {
    let databases: MemoryDatabases;

    /** Opens a page with an editor, over what earlier ones left. */
    async function open(text: string | null = null) {
        PageComponent.text = text;
        const fixture = TestBed.createComponent(PageComponent);
        fixture.autoDetectChanges();
        const root: HTMLElement = fixture.nativeElement;
        const area = root.querySelector<HTMLElement>('[role=textbox]')!;
        await vi.waitUntil(() => area.getAttribute('contenteditable') === 'true');

        return {
            ...fixture.componentInstance,
            area,
            root,
            notice: () => root.querySelector('[role=status]')!.textContent!.trim(),
            type: (html: string) => {
                area.innerHTML = html;
                area.dispatchEvent(new Event('input'));
            },
            close: () => fixture.destroy(),
            sendForm: (index = 0) =>
                TestBed.inject(CoreDomUtilsProvider).triggerFormSubmittedEvent(
                    { nativeElement: root.querySelectorAll('form')[index] },
                    true,
                    'a',
                ),
        };
    }

    beforeEach(() => {
        document.execCommand = () => true;
        databases = new MemoryDatabases();
        const getDb = () => TestBed.inject(CoreDbProvider).getDB('Site-a');
        let tables: Promise<unknown>;
        const site = { getId: () => 'a', canDownloadFiles: () => true };
        TestBed.configureTestingModule({
            providers: [
                provideTesting(),
                { provide: DeviceDatabases, useValue: databases },
                { provide: CoreFilepoolFiles, useValue: { getSrc: async () => 'https://app.example/stored/leaf.png' } },
                {
                    provide: CoreSitesProvider,
                    useValue: {
                        getCurrentSite: () => site,
                        getCurrentSiteId: () => 'a',
                        getSiteDb: async () => {
                            await tables;

                            return getDb();
                        },
                        registerSiteSchema: (schema: CoreSiteSchema) => {
                            tables = getDb().createTablesFromSchema(schema.tables!);
                        },
                    },
                },
            ],
        });
        useTexts({ 'core.delete': 'Delete', 'core.editor.textrecovered': 'Restored' });
    });

    it.each([
        ['words', '<p>One <strong>two</strong></p>'],
        ['a picture alone', `<p><img src="${picture}" alt="Leaf" width="9"></p>`],
        ['frames and films', `<p><iframe src="https://film.example/1" width="300"></iframe></p><video src="${picture}"></video>`],
        ['things of its own', '<div class="a" data-x="1" style="color: red;"><span lang="de">Hallo</span></div><table></table>'],
        ['formulas', '<p>\\(a&lt;b\\) <math><mi>x</mi></math></p>'],
        ['icons', '<p><i class="fa fa-star"></i> new</p>'],
    ])('gives back %s as it was', async (_name, html) => {
        const { area, changes, control, type } = await open(html);
        expect([control.value, control.dirty, changes]).toEqual([html, false, []]);

        await vi.waitUntil(() => !area.querySelector('img[src=""]'));
        type(area.innerHTML);

        expect([control.value, control.dirty, changes]).toEqual([html, true, [html]]);
    });

    it('shows stored copies of pictures, keeps the addresses of the site, and lets nothing of the text run', async () => {
        const { area, control, type } = await open(
            `<img src="${picture}" onerror="alert(1)"><iframe data-original-src="javascript:alert(1)"></iframe><b>x</b><script></script>`,
        );
        await vi.waitUntil(() => area.querySelector('img')!.src.endsWith('/stored/leaf.png'));
        expect(area.innerHTML).not.toMatch(/alert|<script/);

        type(`${area.innerHTML}!`);

        expect(control.value).toBe(`<img src="${picture}"><iframe></iframe><strong>x</strong>!`);
    });

    it('keeps a film beside which a list was made', async () => {
        const { area, control } = await open(`<p><video src="${picture}"></video></p>`);
        const list = document.createElement('ul');
        list.innerHTML = '<li>One</li>';
        // Browsers put it there.
        area.querySelector('p')!.append(list);
        area.dispatchEvent(new Event('input'));
        expect(control.value).toBe(`<p><video src="${picture}"></video></p><ul><li>One</li></ul>`);
    });

    it('gives drawings back as they were written, also with what is left out meanwhile', async () => {
        const drawing = '<svg><style>.a { fill: red }</style><path class="a" d="M0 0h9"></path></svg>';
        const { area, control } = await open(`<p>One</p>${drawing}`);
        expect(area.innerHTML).not.toContain('<style>');
        area.querySelector('p')!.textContent = 'Two';
        area.dispatchEvent(new Event('input'));
        expect(control.value).toBe(`<p>Two</p>${drawing}`);
    });

    it('gives formulas back without what the site puts around them', async () => {
        const { area, control, type } = await open(
            '<span class="filter_mathjaxloader_equation"><p>Let <span class="nolink">\\(x\\)</span> be</p></span>',
        );
        type(`${area.innerHTML}<p>!</p>`);
        expect(control.value).toBe('<p>Let \\(x\\) be</p><p>!</p>');
    });

    it('holds nothing once it is emptied, and takes no checking of the control for another text', async () => {
        const { area, changes, control, type } = await open('<p>One</p>');
        type('<p>&nbsp;<br></p>');
        expect(changes).toEqual([null]);

        type('<p>Two</p>');
        const paragraph = area.firstChild;
        control.updateValueAndValidity();
        expect(area.firstChild).toBe(paragraph);

        control.setValue('<p>Three</p>');
        expect(area.innerHTML).toBe('<p>Three</p>');
    });

    it('finds what was written when it was closed, until the form is sent', async () => {
        const first = await open('<p>Old</p>');
        first.type('<p>New</p>');
        first.sendForm(1);
        first.close();

        const second = await open('<p>Old</p>');
        expect([second.control.value, second.control.dirty, second.changes]).toEqual(['<p>New</p>', true, ['<p>New</p>']]);
        expect([second.area.innerHTML, second.notice()]).toEqual(['<p>New</p>', 'Restored']);
        second.type('<p>Newer</p>');
        second.sendForm();
        second.close();

        const third = await open('<p>Old</p>');
        expect([third.control.value, third.notice()]).toEqual(['<p>Old</p>', '']);
    });

    it('keeps a draft when the text it began with comes late, and drops it for another one', async () => {
        const first = await open('<p>Old</p>');
        first.type('<p>New</p>');
        first.close();

        const second = await open();
        second.type('<p>Newest</p>');
        second.control.setValue('<p>Old</p>');
        expect(second.control.value).toBe('<p>Newest</p>');
        second.control.setValue('<p>Changed by a teacher</p>');
        expect([second.control.value, second.area.textContent]).toEqual(['<p>Changed by a teacher</p>', 'Changed by a teacher']);
        second.close();

        expect((await open('<p>Changed by a teacher</p>')).control.value).toBe('<p>Changed by a teacher</p>');
    });

    it('keeps a draft when the site writes its text otherwise, and offers it beside one that has changed', async () => {
        const first = await open('<p>Old<br>text</p>');
        first.type('<p>An hour of work</p>');
        first.close();
        const second = await open('<p>Old<br />text</p>\n');
        expect(second.control.value).toBe('<p>An hour of work</p>');
        second.close();

        const third = await open('<p>Old, text</p>');
        expect(third.control.value).toBe('<p>Old, text</p>');
        const press = (page: { root: HTMLElement }, index: number) =>
            page.root.querySelectorAll<HTMLElement>('core-editor-aside ion-button')[index].click();
        // Whoever sends the new text has not given up the old one.
        third.type('<p>Old, text!</p>');
        third.sendForm();
        third.close();

        const fourth = await open('<p>Old, text!</p>');
        fourth.type('<p>Something else</p>');
        press(fourth, 0);
        await vi.waitUntil(() => fourth.control.value === '<p>An hour of work</p>');
        fourth.close();
        const fifth = await open('<p>Old, text!</p>');
        expect(fifth.control.value).toBe('<p>An hour of work</p>');
        press(fifth, 0);
        expect(fifth.control.value).toBe('<p>Something else</p>');
        press(fifth, 1);
        const question = await TestBed.inject(TestOverlays).nextAlert();
        expect(fifth.root.querySelector('core-editor-aside')).not.toBeNull();
        await question.press('Delete');
        await vi.waitUntil(() => !fifth.root.querySelector('core-editor-aside'));
        fifth.close();
        expect((await open('<p>Old, text!</p>')).root.querySelector('core-editor-aside')).toBeNull();
    });

    it('offers what was written in a plain field, too, beside what the site has or the user has typed since', async () => {
        const store = TestBed.inject(CoreEditorOfflineProvider);
        const open = (text: string) => {
            SourceComponent.text = text;
            const fixture = TestBed.createComponent(SourceComponent);
            fixture.autoDetectChanges();
            const root: HTMLElement = fixture.nativeElement;
            const field = root.querySelector('textarea')!;
            const type = (words: string) => {
                field.value = words;
                field.dispatchEvent(new Event('input'));
            };
            const press = async (index: number) => {
                await vi.waitUntil(() => root.querySelector('core-editor-aside'));
                root.querySelectorAll<HTMLElement>('core-editor-aside ion-button')[index].click();
            };

            return { field, type, press, close: () => fixture.destroy() };
        };
        const read = async () => (await store.getDraft('module', 7, 'source')).drafttext;
        const key = store.fixDraftPrimaryData('module', 7, 'source');

        await store.resumeDraft('module', 7, 'source', undefined, 'killed', '= Boats =');
        await store.saveDraft('module', 7, 'source', undefined, 'killed', 'An hour of work', '= Boats =');
        const second = open('= Boats and ships =');
        await vi.waitUntil(async () => (await store.getAside(key)) === 'An hour of work');
        expect(second.field.value).toBe('= Boats and ships =');
        await second.press(0);
        expect(second.field.value).toBe('An hour of work');
        await vi.waitUntil(async () => (await read()) === 'An hour of work' && !(await store.getAside(key)));
        second.close();

        const third = open('= Boats and ships =');
        third.type('Quick');
        await third.press(0);
        expect(third.field.value).toBe('An hour of work');
        await third.press(0);
        expect(third.field.value).toBe('Quick');
        await vi.waitUntil(async () => (await read()) === 'Quick' && (await store.getAside(key)) === 'An hour of work');
    });

    it('takes a tap before the draft is there, and keeps a draft that nobody has seen', async () => {
        const first = await open('<p>Old</p>');
        first.type('<p>New</p>');
        first.close();

        const store = TestBed.inject(CoreEditorOfflineProvider);
        const resumeDraft = store.resumeDraft.bind(store);
        const lookUp = Promise.withResolvers<void>();
        vi.spyOn(store, 'resumeDraft').mockImplementationOnce((...key) => lookUp.promise.then(() => resumeDraft(...key)));
        const opening = open('<p>Old</p>');
        const area = [...document.querySelectorAll<HTMLElement>('[role=textbox]')].at(-1)!;
        area.click();
        TestBed.inject(CoreDomUtilsProvider).triggerFormCancelledEvent({ nativeElement: area.closest('form')! }, 'a');

        lookUp.resolve();
        const { control, root } = await opening;
        expect([control.value, root.contains(document.activeElement)]).toEqual(['<p>New</p>', true]);
    });

    it('stores no draft for who only reads', async () => {
        const { close } = await open('');
        close();
        const { drafttext, originalcontent } = await TestBed.inject(CoreEditorOfflineProvider).getDraft(
            'module',
            7,
            'id_message',
            { reply: 1 },
        );
        expect([drafttext, originalcontent]).toEqual(['', null]);
    });

    it('takes no field that was only opened for begun work', async () => {
        const store = TestBed.inject(CoreEditorOfflineProvider);
        const open = (id: string) => store.resumeDraft('module', 7, id, { reply: 1 }, 'app_1', `<p>Old ${id}</p>`);
        await Promise.all([open('subject'), open('message')]);
        expect([await store.hasAny('a'), (await store.findBegun({ reply: 1 })).text]).toEqual([false, '']);

        await store.saveDraft('module', 7, 'message', { reply: 1 }, 'app_1', '<p>New</p>');
        expect([await store.hasAny('a'), (await store.findBegun({ reply: 1 })).text]).toEqual([true, '<p>New</p>']);
    });

    it('keeps one draft for each set of values, and lets only the editor write it that was opened last', async () => {
        const store = TestBed.inject(CoreEditorOfflineProvider);
        const field = ['module', 7, 'id_message'] as const;
        await store.saveDraft(...field, { b: 1, a: 2 }, 'app_1', ' One\n', 'Old');
        await store.saveDraft(...field, { a: 2, b: 1 }, 'app_1', 'Two');
        const draft = await store.getDraft(...field, { a: 2, b: 1 });
        expect([draft.drafttext, draft.originalcontent]).toEqual(['Two', 'Old']);
        await expect(store.getDraft(...field)).rejects.toThrow();

        expect((await store.resumeDraft(...field, { a: 2, b: 1 }, 'app_2', ''))!.drafttext).toBe('Two');
        const warn = vi.spyOn(console, 'warn').mockReturnValue();
        await expect(store.saveDraft(...field, { a: 2, b: 1 }, 'app_1', 'Three')).rejects.toBeUndefined();
        expect(warn).toHaveBeenCalled();

        const changed = await store.resumeDraft(...field, { a: 2, b: 1 }, 'app_3', 'Other');
        expect([changed!.drafttext, changed!.originalcontent]).toEqual(['', 'Other']);
        await store.deleteDraft(...field, { a: 2, b: 1 });
        await expect(store.getDraft(...field, { a: 2, b: 1 })).rejects.toThrow();
    });
});
