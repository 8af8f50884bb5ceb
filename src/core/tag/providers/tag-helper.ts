import { inject, Service } from '@angular/core';

import { CoreDomUtilsProvider } from '@providers/utils/dom';

/** One thing that carries a tag, as sites list them. */
export interface CoreTagFeedItem {
    heading: string;
    url: string;
    details: string[];
    /** Set for the picture of a user. */
    avatarUrl?: string;
    /** Set for any other picture. */
    iconUrl?: string;
}

/** Reads the lists of tagged things that sites render. */
@Service()
export class CoreTagHelperProvider {
    private readonly domUtils = inject(CoreDomUtilsProvider);

    /** What has no heading or no link is left out. */
    parseFeedContent(content: string): CoreTagFeedItem[] {
        const entries = this.domUtils.convertToElement(content).querySelectorAll('ul.tag_feed > li');

        return [...entries].flatMap((entry) => this.parseEntry(entry) ?? []);
    }

    /** The first link with words is the heading. Classes tell little: each release of the sites' pages has its own. */
    private parseEntry(entry: Element): CoreTagFeedItem | undefined {
        const link = [...entry.querySelectorAll('a')].find((one) => one.textContent.trim());
        const url = link?.getAttribute('href');
        const heading = link?.closest('div, li');
        if (!url || !heading) {
            return undefined;
        }
        const others = [...(heading.parentElement?.children ?? [])].filter(
            (part) => part !== heading && part.localName === 'div',
        );
        const image = entry.querySelector('img');
        const imageUrl = image?.getAttribute('src');

        return {
            heading: heading.textContent.trim(),
            url,
            details: others.flatMap((part) => this.readLines(part)),
            ...(imageUrl && { [image!.classList.contains('userpicture') ? 'avatarUrl' : 'iconUrl']: imageUrl }),
        };
    }

    private readLines(element: Element): string[] {
        const lines = [''];
        for (const node of element.childNodes) {
            if (node.nodeName === 'BR') {
                lines.push('');
            } else {
                lines[lines.length - 1] += node.textContent ?? '';
            }
        }

        return lines.map((line) => line.trim()).filter(Boolean);
    }
}
