import { Service } from '@angular/core';

import { readButtons, readContents } from '../classes/page-html';
import type { AddonModLessonPageButton } from '../classes/page-html';
import type { AddonModLessonPageDataResult } from './records';

/** Reads the pages that sites draw, for scripts of sites. */
@Service()
export class AddonModLessonHelperProvider {
    /** The ways on from a page. The `data` of one is what `processPage` takes. */
    getPageButtonsFromHtml(html: string): AddonModLessonPageButton[] {
        return readButtons(html);
    }

    getPageContentsFromPageData(data: AddonModLessonPageDataResult): string {
        return readContents(data);
    }
}
