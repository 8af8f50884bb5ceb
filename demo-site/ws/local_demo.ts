/*
 * Keeps one page of rich text with its files for each user, in a store of the site. Saving
 * replaces the page and hands the draft to the area that reading lists.
 */
import { fn, int, text } from '../functions.ts';
import { context, now } from '../state.ts';
import type { Call } from '../call.ts';

// What no real site has: a place for the text and the files that people save in the app's examples.

interface Page {
    text: string;
    timemodified: number;
}

const firstText = `<p>Leaves are green: <a href="https://example.org/">read more</a>.</p>
<p><img src="@@SITE@@/theme/image.php/u/f1.svg" alt="A picture of the site" width="120"></p>`;

const pages = ({ site }: Call) => site.store('local_demo', () => new Map<number, Page>());
/**
 * The caller's own id is in the path, so users do not share files.
 */
const area = ({ user }: Call) => `${context.user(user.id)}/user/example/0`;

export const local_demo_get_page = fn({}, (call) => {
    // A user who has saved nothing gets the sample text with the date 0.
    const { text: content, timemodified } = pages(call).get(call.user.id) ?? { text: firstText, timemodified: 0 };

    return {
        text: call.text(content),
        timemodified,
        files: call.site.filesIn(area(call)).map((file) => call.file(file)),
    };
});

export const local_demo_save_page = fn({ text, draftid: int }, (call, { text: content, draftid }) => {
    pages(call).set(call.user.id, { text: content, timemodified: now() });
    call.takeDraft(draftid, area(call));

    return { status: true, warnings: [] };
});
