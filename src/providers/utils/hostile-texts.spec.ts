import { TestBed } from '@angular/core/testing';

import { CoreHtmlCleaner } from '@singletons/html-cleaner';
import { provideTesting } from '@testing/providers';

import { shortenHtml } from '../filter/shorten';
import { CoreDomUtilsProvider } from './dom';
import { CoreTextUtilsProvider } from './text';

/** What nobody waits for, in milliseconds, on a busy machine. */
const PATIENCE = 2000;

describe('Texts that are made to keep a browser busy', () => {
    const fill = (piece: string, length = 300_000) => piece.repeat(length / piece.length);

    it.each([
        ['tags in tags', fill('<div>')],
        ['tags that never end', fill('<a ')],
        ['beginnings of tags', fill('<')],
        ['ends of tags that never end', fill('</')],
        ['languages that nobody closes', fill('<span lang="en" class="multilang">')],
        ['a tag with thousands of languages', `<span ${fill('lang="en" ')}</span>`],
        ['scripts that nobody closes', fill('<script>')],
        ['keys', Array.from({ length: 15_000 }, (_, index) => `token=k${1_000_000_000 + index}`).join(' ')],
    ])('%s cost no more than others', async (_name, hostile) => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        const text = TestBed.inject(CoreTextUtilsProvider);
        const dom = TestBed.inject(CoreDomUtilsProvider);
        const operations: Record<string, () => unknown> = {
            clean: () => CoreHtmlCleaner.clean(hostile),
            cleanTags: () => text.cleanTags(hostile),
            convertToElement: () => text.convertToElement(hostile).innerHTML,
            countWords: () => text.countWords(hostile),
            getErrorMessage: () => dom.getErrorMessage(hostile),
            hasHTMLTags: () => text.hasHTMLTags(hostile),
            shortenHtml: () => shortenHtml(hostile, 100),
            treatMultilangTags: () => text.treatMultilangTags(hostile),
        };

        const slow: string[] = [];
        for (const [name, operation] of Object.entries(operations)) {
            const start = performance.now();
            await operation();
            const time = Math.round(performance.now() - start);
            if (time > PATIENCE) {
                slow.push(`${name}: ${time} ms`);
            }
        }
        expect(slow).toEqual([]);
    });
});
