// What 500 students have handed in for one assignment.
import { compareLists } from './lists.ts';
import type { Benchmark } from './measure.ts';

export const benchSubmissions: Benchmark = async (context) => {
    const { opening, scrolling } = await compareLists(context, {
        account: 'teacher',
        plain: 'list',
        list: {
            opener: 'addon-mod-assign-index ion-item:has-text("Participants")',
            rows: 'page-addon-mod-assign-submission-list ion-item',
            length: 500,
        },
        // Gets to the page that holds the opener; the tap on it belongs to the measured part and
        // is left to `compareLists`.
        async approach(page, { control }) {
            await page.locator('.core-course-open').first().waitFor();
            // Looked up here and handed over as an argument, because `control` doesn't exist
            // inside the browser.
            const address = control.findAddress('What the sea took');
            await page.evaluate((link) => window.handleOpenURL!(link), `quenlarkapp://link=${address}`);
        },
    });
    const baseline = 'a plain list of 1,000 rows';

    // Scrolling has the far tighter limit: for a baseline of 1,000 ms the app may take 1,050 ms,
    // while opening may take 2,000 ms.
    return [
        { name: 'List of 500 submissions, from the tap until it scrolls', baseline, limit: 2, samples: opening },
        { name: 'Scrolling through 20,000 pixels of it in 200 frames', baseline, limit: 1.05, samples: scrolling },
    ];
};
