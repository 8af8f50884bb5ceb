import { TestBed } from '@angular/core/testing';

import { CoreHtmlCleaner } from '@singletons/html/cleaner';
import { modulePagePattern } from '@core/contentlinks/classes/module-pattern';
import { CoreContentLinksDelegate } from '@core/contentlinks/providers/delegate';
import { filterMarkup } from '@core/h5p/classes/markup-filter';
import { moveReferences } from '@core/h5p/classes/played-content';
import { extractScripts } from '@core/question/classes/question-html';
import type { CoreQuestionRecord } from '@core/question/providers/records';
import { CoreCreateLinksPipe } from '@pipes/create-links';
import { provideTesting } from '@testing/providers';

import { shortenHtml } from '../filter/shorten';
import { CoreDomUtilsProvider } from './dom';
import { CoreTextUtilsProvider } from './text';
import { CoreUrlUtilsProvider } from './url';
import { CoreDomUtilsProviderForScripts } from './dom-for-scripts';

/** What nobody waits for, in milliseconds of work. */
const PATIENCE = 2000;

describe('Texts that are made to keep a browser busy', () => {
    const fill = (piece: string, length = 300_000) => piece.repeat(length / piece.length);
    /** No more, since the parser of these tests takes far longer than a browser for elements in elements. */
    const nest = (piece: string) => piece.repeat(2000);

    it.each([
        ['tags in tags', nest('<div>')],
        ['tags that never end', fill('<a ')],
        ['beginnings of tags', fill('<')],
        ['ends of tags that never end', fill('</')],
        ['languages that nobody closes', nest('<span lang="en" class="multilang">')],
        ['a tag with thousands of languages', `<span ${fill('lang="en" ')}</span>`],
        ['languages that something else closes', `${nest('<span lang="en" class="multilang">')}</b>`],
        ['scripts that nobody closes', fill('<script>')],
        ['addresses', fill('http://a ')],
        ['references that nobody closes', fill('url(a ')],
        ['gaps in a reference', `url(a${fill(' ')}`],
        ['parameters without names', `https://a.b/?${fill('&')}`],
        ['pages of activities', `https://a.b${fill('/mod/data/view.php')}`],
        ['a film with a very long name', `https://www.youtube.com/${fill('a')}`],
        ['comments that nobody closes', fill('<!-- >')],
        ['a sign that never ends', `&#x${fill('0')}`],
        ['frames that never end', fill('<iframe ')],
        ['keys', Array.from({ length: 15_000 }, (_, index) => `token=k${1_000_000_000 + index}`).join(' ')],
    ])('%s cost no more than others', async (_name, hostile) => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        const text = TestBed.inject(CoreTextUtilsProvider);
        const dom = TestBed.inject(CoreDomUtilsProvider);
        const urls = TestBed.inject(CoreUrlUtilsProvider);
        const links = TestBed.inject(CoreContentLinksDelegate);
        for (const name of ['data', 'wiki', 'glossary', 'feedback', 'workshop']) {
            const pattern = modulePagePattern(name, 'view', 'id', 'd');
            const handles = (url: string) => pattern.test(url);
            links.registerHandler({ name, pattern, handles, getActions: () => [], getSiteUrl: () => undefined });
        }
        const operations: Record<string, () => unknown> = {
            clean: () => CoreHtmlCleaner.clean(hostile),
            cleanTags: () => text.cleanTags(hostile),
            convertToElement: () => text.convertToElement(hostile).innerHTML,
            countWords: () => text.countWords(hostile),
            getErrorMessage: () => dom.getErrorMessage(hostile),
            extractUrlParams: () => urls.extractUrlParams(hostile),
            extractUrlsFromCSS: () => TestBed.inject(CoreDomUtilsProviderForScripts).extractUrlsFromCSS(hostile),
            extractScripts: () => extractScripts({ html: hostile, type: 'match', slot: 1 } as CoreQuestionRecord, 1),
            filterMarkup: () => filterMarkup(hostile, [], []),
            findLinkHandlers: () => links.getActionsFor(hostile),
            getYoutubeEmbedUrl: () => urls.getYoutubeEmbedUrl(hostile),
            hasHTMLTags: () => text.hasHTMLTags(hostile),
            highlightText: () => text.highlightText(hostile, 'tide'),
            linkAddresses: () => new CoreCreateLinksPipe().transform(hostile),
            moveReferences: () => moveReferences(hostile, 'a/b.css'),
            shortenHtml: () => shortenHtml(hostile, 100),
            treatMultilangTags: () => text.treatMultilangTags(hostile),
        };

        const slow: string[] = [];
        for (const [name, operation] of Object.entries(operations)) {
            // The time in which a busy machine did something else does not count.
            const start = process.threadCpuUsage();
            await operation();
            const { user, system } = process.threadCpuUsage(start);
            const time = Math.round((user + system) / 1000);
            if (time > PATIENCE) {
                slow.push(`${name}: ${time} ms`);
            }
        }
        expect(slow).toEqual([]);
    });
});
