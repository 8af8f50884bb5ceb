import { inject, Service, Type } from '@angular/core';

import { CoreTagAreaHandler } from '@core/tag/providers/area-delegate';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

import type { CoreUserTagAreaItem } from '../components/tag-area/tag-area';

/** Lists the users who carry a tag. */
@Service()
export class CoreUserTagAreaHandler implements CoreTagAreaHandler<CoreUserTagAreaItem> {
    readonly name = 'CoreUserTagAreaHandler';
    readonly type = 'core/user';

    private readonly domUtils = inject(CoreDomUtilsProvider);

    isEnabled(): boolean {
        return true;
    }

    parseContent(content: string): CoreUserTagAreaItem[] {
        return [...this.domUtils.convertToElement(content).querySelectorAll('div.user-box')].flatMap((box) => {
            const link = box.querySelector('a:first-child');
            const [, id] = /\/user\/(?:profile|view)\.php\?id=(\d+)/.exec(link?.getAttribute('href') ?? '') ?? [];

            return link && id
                ? [
                      {
                          id: Number(id),
                          profileimageurl: link.querySelector('img.userpicture')?.getAttribute('src') ?? '',
                          fullname: box.textContent,
                      },
                  ]
                : [];
        });
    }

    async getComponent(): Promise<Type<unknown>> {
        return (await import('../components/tag-area/tag-area')).CoreUserTagAreaComponent;
    }
}
