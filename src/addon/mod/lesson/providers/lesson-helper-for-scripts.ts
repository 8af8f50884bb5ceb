import { Service } from '@angular/core';

import { type AddonModLessonPageButton, readButtons, readContents } from '../classes/page-html';
import type { AddonModLessonPageDataResult } from './records';

/** What scripts of sites find in `AddonModLessonHelperProvider` besides its own operations. */
@Service()
export class AddonModLessonHelperProviderForScripts {
    /** The ways on from a page. The `data` of one is what `processPage` takes. */
    getPageButtonsFromHtml(html: string): AddonModLessonPageButton[] {
        return readButtons(html);
    }

    getPageContentsFromPageData(data: AddonModLessonPageDataResult): string {
        return readContents(data);
    }
}
