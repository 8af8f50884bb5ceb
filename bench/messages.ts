// A conversation of 5,000 messages.
import { compareLists } from './lists.ts';
import type { Benchmark } from './measure.ts';

export const benchMessages: Benchmark = async (context) => {
    const { opening, scrolling } = await compareLists(context, {
        account: 'collector',
        plain: 'posts',
        list: {
            opener: 'page-addon-messages-group-conversations addon-messages-row ion-item:has-text("5000.")',
            rows: 'page-addon-messages-discussion addon-messages-message',
            length: 50,
            beginsAtEnd: true,
        },
        async approach(page, { url }) {
            // The handler is called with a bare `!`, so this wait lets the app start up first;
            // were it not set yet, the call below would throw.
            await page.locator('.core-course-open').first().waitFor();
            // The function runs in the browser and can't see variables from here, so the address
            // goes in as an argument.
            await page.evaluate((address) => window.handleOpenURL!(address), `quenlarkapp://link=${url}/message/index.php`);
            // A mouse over the rows would have each frame look up what is below it, which a finger does not.
            await page.getByRole('button', { name: 'Private' }).dispatchEvent('click');
        },
    });
    // Just a label for both measures: what is really compared with is chosen by `plain` above, so
    // change the two together.
    const baseline = 'a plain list of 1,000 texts';

    // With a limit of 2, a baseline of 150 ms lets the app take 300 ms.
    return [
        { name: 'Conversation with 5,000 messages, from the tap until it scrolls', baseline, limit: 2, samples: opening },
        { name: 'Scrolling back through 20,000 pixels of it in 200 frames', baseline, limit: 2, samples: scrolling },
    ];
};
