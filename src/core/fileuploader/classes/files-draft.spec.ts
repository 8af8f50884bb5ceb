import { Component, DestroyRef, inject, input, viewChild } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { FormControl, ReactiveFormsModule } from '@angular/forms';

import { CoreEditorFieldDraftDirective } from '@core/editor/components/field-draft/field-draft';
import { CoreEditorDrafts } from '@core/editor/providers/drafts';
import { CoreEditorOfflineProvider, FILES_ID } from '@core/editor/providers/editor-offline';
import { CoreFileProvider } from '@providers/file';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { useActivities } from '@testing/activities';
import { chooseNext } from '@testing/chosen-file';

import { CoreAttachmentsComponent } from '../components/attachments/attachments';
import { CoreFileUploaderProvider } from '../providers/fileuploader';
import { CoreAttachment, getPath } from './file-list';

@Component({
    template: `
        <form>
            <input
                [formControl]="title"
                [core-field-draft]="{ contextLevel: 'module', contextInstanceId: id(), elementId: 'title' }"
            />
            <textarea
                [formControl]="text"
                [core-field-draft]="{ contextLevel: 'module', contextInstanceId: id(), elementId: 'text' }"
            ></textarea>
            <core-attachments [files]="files" [draft]="{ contextLevel: 'module', contextInstanceId: id() }" />
        </form>
    `,
    imports: [CoreAttachmentsComponent, CoreEditorFieldDraftDirective, ReactiveFormsModule],
})
class FormComponent {
    readonly id = input(1);
    readonly title = new FormControl('Boats');
    readonly text = new FormControl('');
    readonly files: CoreAttachment[] = [{ filename: 'essay.docx', fileurl: 'https://school.example/essay.docx' }];
    readonly attachments = viewChild.required(CoreAttachmentsComponent);

    constructor() {
        const uploader = inject(CoreFileUploaderProvider);
        inject(DestroyRef).onDestroy(() => uploader.clearTmpFiles(this.files));
    }
}

describe('The files of a form that is neither sent nor given up', () => {
    const tests = useActivities();

    /** @param timemodified Of the file that the site has. */
    async function open(id = 1, timemodified = 1) {
        const fixture = TestBed.createComponent(FormComponent);
        Object.assign(fixture.componentInstance.files[0], { timemodified });
        fixture.componentRef.setInput('id', id);
        fixture.autoDetectChanges();
        const { files, title, text, attachments } = fixture.componentInstance;
        const root: HTMLElement = fixture.nativeElement;
        const drafts = TestBed.inject(CoreEditorOfflineProvider);
        const isStored = (elementId: string, words: string) =>
            vi.waitUntil(async () => {
                const draft = await drafts.getDraft('module', id, elementId).catch(() => undefined);

                return draft?.drafttext.includes(words);
            });
        await isStored(FILES_ID, '');

        return {
            files,
            title,
            text,
            attachments,
            isStored,
            names: () => files.map(getPath),
            write: (field: 'input' | 'textarea', words: string) => {
                const element = root.querySelector<HTMLInputElement>(field)!;
                element.value = words;
                element.dispatchEvent(new Event('input', { bubbles: true }));
            },
            add: async (name: string, content: string) => {
                const file = await TestBed.inject(CoreFileProvider).writeFile(`tmp/${name}`, content);
                chooseNext(file);
                await attachments().add();
                await isStored(FILES_ID, getPath(files.at(-1)!).slice(1));
            },
            close: () => fixture.destroy(),
            remove: (index: number) => attachments().delete(files[index]),
            giveUp: () =>
                TestBed.inject(CoreDomUtilsProvider).triggerFormCancelledEvent(
                    { nativeElement: root.querySelector('form')! },
                    tests.siteId,
                ),
        };
    }

    const read = async (file: CoreAttachment) => ('file' in file ? (await file.file()).text() : file.fileurl);

    it('come back in the place of what they replace, and in no other form', async () => {
        const first = await open(1);
        await first.remove(0);
        await first.add('essay.docx', 'corrected');
        await first.add('essay.docx', 'appendix');
        expect(first.names()).toEqual(['/essay.docx', '/essay(1).docx']);
        const other = await open(2);
        await other.add('essay(1).docx', 'of the other');
        await TestBed.inject(CoreFileProvider).removeFile((first.files[1] as { fullPath: string }).fullPath);

        await tests.restart();
        const again = await open(1);
        await vi.waitUntil(() => again.files.some((file) => 'file' in file));
        expect(await Promise.all(again.files.map(read))).toEqual(['corrected']);
        const otherAgain = await open(2);
        await vi.waitUntil(() => otherAgain.files.length > 1);
        expect(await Promise.all(otherAgain.files.map(read))).toEqual(['https://school.example/essay.docx', 'of the other']);
    });

    it('are all back, as are texts, when somebody saves the form as soon as it is there', async () => {
        const begun = await open();
        begun.write('textarea', 'Seen from the pier');
        await begun.add('photo.jpg', 'a heron');
        await begun.isStored('text', 'pier');

        await tests.restart();
        const fixture = TestBed.createComponent(FormComponent);
        fixture.detectChanges();
        await TestBed.inject(CoreEditorDrafts).allBack({ nativeElement: fixture.nativeElement.querySelector('form') });
        const { files, text } = fixture.componentInstance;
        expect([files.map(getPath), text.value]).toEqual([['/essay.docx', '/photo.jpg'], 'Seen from the pier']);
    });

    it('are back when the page went without a question, and gone once they were given up', async () => {
        const getKept = () =>
            TestBed.inject(CoreFileProvider)
                .getDirectoryContents(`${TestBed.inject(CoreFileProvider).getSiteFolder(tests.siteId)}/drafts`)
                .then((folders) =>
                    Promise.all(folders.map(({ fullPath }) => TestBed.inject(CoreFileProvider).getDirectoryContents(fullPath))),
                )
                .then((files) => files.flat().map(({ name }) => name));
        const form = await open();
        await form.add('photo.jpg', 'a heron');
        form.close();

        const again = await open();
        await vi.waitUntil(() => again.files.length > 1);
        expect(await read(again.files[1])).toBe('a heron');
        expect(await getKept()).toEqual(['photo.jpg']);
        again.giveUp();
        again.close();
        await vi.waitFor(async () => expect(await getKept()).toEqual([]));
    });

    it('are all kept when the form is open twice, and more is added in the second', async () => {
        const first = await open();
        await first.add('photo.jpg', 'a heron');
        const second = await open();
        await vi.waitUntil(() => second.files.length > 1);
        first.close();
        await second.add('map.txt', 'a map');

        await tests.restart();
        const again = await open();
        await vi.waitUntil(() => again.files.length > 2);
        expect(await Promise.all(again.files.slice(1).map(read))).toEqual(['a heron', 'a map']);
    });

    it('have the browser ask before the window goes only if a full device did not take them', async () => {
        const isHeld = () => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }));
        const form = await open();
        await form.add('photo.jpg', 'a heron');
        expect(isHeld()).toBe(false);
        vi.spyOn(TestBed.inject(CoreFileProvider), 'moveFile').mockRejectedValueOnce(new Error('No room'));
        chooseNext(await TestBed.inject(CoreFileProvider).writeFile('tmp/map.txt', 'a map'));
        await form.attachments().add();
        expect([form.files.length, isHeld()]).toEqual([3, true]);
    });

    it('get names that are free among those of the site too, as phones call every photo the same', async () => {
        const form = await open();
        await form.add('Essay.docx', 'more');
        expect(form.names()).toEqual(['/essay.docx', '/Essay(1).docx']);
    });

    it('leave a file of the same name alone that the site has got since, and take another name themselves', async () => {
        const first = await open();
        await first.remove(0);
        await first.add('essay.docx', 'corrected');

        await tests.restart();
        const renamed = await open(1, 2);
        await renamed.isStored(FILES_ID, 'essay(1).docx');
        await tests.restart();
        const again = await open(1, 2);
        await vi.waitUntil(() => again.files.some((file) => 'file' in file));
        expect(again.names()).toEqual(['/essay.docx', '/essay(1).docx']);
        expect(await Promise.all(again.files.map(read))).toEqual(['https://school.example/essay.docx', 'corrected']);
        await again.remove(1);
        await again.remove(0);
        await again.isStored(FILES_ID, '-/essay.docx');

        await tests.restart();
        const last = await open(1, 2);
        await vi.waitUntil(() => !last.files.length);
    });

    it('are kept again with all fields when the user agreed to lose them, but came back and writes on', async () => {
        const form = await open();
        form.write('input', 'Ships');
        await form.add('map.txt', 'a map');
        form.giveUp();
        await vi.waitUntil(async () => !(await TestBed.inject(CoreEditorOfflineProvider).hasAny(tests.siteId)));
        form.write('textarea', 'More');
        await form.isStored('text', 'More');

        await tests.restart();
        const again = await open();
        await vi.waitUntil(() => again.text.value === 'More');
        await vi.waitUntil(() => again.files.length > 1);
        expect([again.title.value, again.names()]).toEqual(['Ships', ['/essay.docx', '/map.txt']]);
    });
});
