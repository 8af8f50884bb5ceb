/*
 * Checks that `joinShownText` puts an edit into the language that was shown and leaves the other
 * one as it was.
 */
import { useActivities } from '@testing/activities';

import { joinShownText } from './read-original';

describe('A text whose form showed one language only', () => {
    useActivities();

    const inTwo = (english: string) => `<span lang="en" class="multilang">${english}</span><span lang="de">Tee</span>`;

    // In the second row the shown HTML is not in the original as a whole, so `div` and then `p`
    // come off both texts until "Tea" is found and replaced by "Coffee".
    it.each([
        ['<p>Coffee</p>', '<p>Tea</p>', `<p>${inTwo('Tea')}</p>`, `<p>${inTwo('Coffee')}</p>`],
        [
            '<div dir="ltr"><p>Coffee</p></div>',
            '<div dir="ltr"><p>Tea</p></div>',
            `<div dir="ltr"><p>${inTwo('Tea')}</p></div>`,
            `<div dir="ltr"><p>${inTwo('Coffee')}</p></div>`,
        ],
        ['<p>Coffee</p>', '<p>Tea</p>', inTwo('<p>Tea</p>'), inTwo('<p>Coffee</p>')],
        // Two paragraphs have no place within one.
        ['<p>Tea</p><p>Milk</p>', '<p>Tea</p>', `<p>${inTwo('Tea')}</p>`, `<p>${inTwo('Tea')}</p> <p>Tea</p><p>Milk</p>`],
    ])('takes %s for %s in %s', (written, shown, original, expected) => {
        expect(joinShownText(written, shown, original)).toBe(expected);
    });
});
