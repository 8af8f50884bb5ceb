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
        const entries = this.domUtils.convertToElement(content).querySelectorAll('ul.tag_feed > li.media');

        return [...entries].map((entry) => this.parseEntry(entry)).filter(({ heading, url }) => heading && url);
    }

    private parseEntry(entry: Element): CoreTagFeedItem {
        const item: CoreTagFeedItem = { heading: '', url: '', details: [] };
        for (const part of entry.querySelectorAll('div.media-body > div')) {
            if (part.classList.contains('media-heading')) {
                item.heading = part.textContent.trim();
                item.url = part.querySelector('a')?.getAttribute('href') ?? item.url;
            } else {
                item.details.push(...this.readLines(part));
            }
        }

        const image = entry.querySelector('div.itemimage img');
        const imageUrl = image?.getAttribute('src');
        if (imageUrl) {
            item[image!.classList.contains('userpicture') ? 'avatarUrl' : 'iconUrl'] = imageUrl;
        }

        return item;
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
