import { TestBed } from '@angular/core/testing';
import { TranslateService } from '@ngx-translate/core';
import { existsSync } from 'node:fs';

import texts from '../../assets/mimetypes/lang/en.json';
import { provideTesting } from '@testing/providers';

import { CoreEmbeddableFile, CoreMimetypeUtilsProvider } from './mimetype';

describe('CoreMimetypeUtilsProvider', () => {
    let types: CoreMimetypeUtilsProvider;

    beforeEach(() => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        types = TestBed.inject(CoreMimetypeUtilsProvider);
        const translate = TestBed.inject(TranslateService);
        translate.setTranslation(
            'en',
            Object.fromEntries(Object.entries(texts).map(([key, text]) => [`assets.mimetypes.${key}`, text])),
        );
        translate.use('en');
    });

    it.each([
        ['Notes.PDF', 'pdf', 'Notes'],
        ['archive.tar.gz', 'gz', 'archive.tar'],
        [`report.pdf_${'0a'.repeat(16)}`, 'pdf', `report.pdf_${'0a'.repeat(16)}`],
        ['https://site.example/file.png?token=a.b', undefined, 'https://site.example/file.png?token=a.b'],
        ['README', undefined, 'README'],
        ['notes.xyz', undefined, 'notes.xyz'],
        ['a.constructor', undefined, 'a.constructor'],
    ])('knows the extension of %s', (name, extension, rest) => {
        expect(types.getFileExtension(name)).toBe(extension);
        expect(types.removeExtension(name)).toBe(rest);
    });

    it.each([
        ['https://site.example/file.PDF?forcedownload=1', 'pdf'],
        ['https://site.example/file.pdf?v=a.png', 'pdf'],
        ['https://site.example/image.png#top', undefined],
        ['https://site.example/view', undefined],
    ])('guesses the extension of %s', (url, extension) => {
        expect(types.guessExtensionFromUrl(url)).toBe(extension);
    });

    it.each([
        ['image/jpeg; charset=binary', undefined, 'jpg'],
        ['image/jpeg', 'https://site.example/a.jpe', 'jpe'],
        ['image/jpeg', 'https://site.example/a.png', 'jpg'],
        ['application/x-forcedownload', 'https://site.example/a.docx', 'docx'],
        ['application/x-forcedownload', undefined, undefined],
        ['unknown/type', undefined, undefined],
    ])('finds the extension of %s at %s', (mimetype, url, extension) => {
        expect(types.getExtension(mimetype, url)).toBe(extension);
    });

    it('has an icon for every type', () => {
        const icons = Object.keys(types.extToMime).map((extension) => types.getFileIcon(`a.${extension}`));
        const words = ['video', 'text', 'image', 'document', 'audio', 'unknown'].map((word) => types.getFileIconForType(word));
        const missing = [...icons, ...words, types.getFolderIcon(), types.getMimetypeIcon('unknown/type')].filter(
            (icon) => !existsSync(`src/${icon}`),
        );

        expect(missing).toEqual([]);
        expect(types.getMimetypeIcon('application/pdf;x=y')).toBe('assets/img/files/pdf.svg');
    });

    it('describes types in words', () => {
        expect(types.getMimetypeDescription('application/pdf')).toBe('PDF document');
        expect(types.getMimetypeDescription({ filename: 'a.odt' })).toBe('Document (ODT)');
        expect(types.getMimetypeDescription('image/svg+xml')).toBe('Image (SVG+XML)');
        expect(types.getMimetypeDescription('unknown/type', true)).toBe('Unknown/type');
        expect(types.getMimetypeDescription({ filename: 'README' })).toBe('');
        expect(types.getTranslatedGroupName('web_image')).toBe('Image files used on the web');
        expect(types.getGroupMimeInfo('web_video', 'extensions')).toContain('mp4');
    });

    it('embeds media, with names and addresses that cannot leave their place', () => {
        const clip: CoreEmbeddableFile = { name: 'a "clip"<b>.mp4', url: 'https://site.example/a.mp4?a=1&b="' };
        const holder = document.createElement('div');
        holder.innerHTML = types.getEmbeddedHtml(clip);
        const video = holder.querySelector('video')!;

        expect(clip).toMatchObject({ mimetype: 'video/mp4', embedType: 'video' });
        expect([video.title, video.getAttribute('src'), video.controls]).toEqual([clip.name, clip.url, true]);
        expect(holder.querySelector('source')!.type).toBe('video/mp4');
        expect(holder.childNodes).toHaveLength(1);
        expect(types.getEmbeddedHtml({ filename: 'a.png' }, 'x')).toBe('<img src="x" alt="a.png">');
        expect(types.getEmbeddedHtml({ filename: 'a.docx' })).toBe('');
    });
});
