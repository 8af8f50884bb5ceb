// Walks through the app as people do on an iPhone: node e2e/webkit/tour.ts [new|old|private] [--port 8260] [--only "a quiz"] [--pictures FOLDER]
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { parseArgs } from 'node:util';

import { demoPassword } from '../../demo-site/accounts.ts';
import { answers } from '../awkward-answers.ts';
import { boughtPackage } from '../bought-package.ts';
import { type PhoneKind, pause, startPhone, waitFor } from './phone.ts';

/**
 * The port is the first of three in a row: with 8260, the app is served there, the demo site at
 * 8261, and the browser takes its orders at 8262.
 */
const { values, positionals } = parseArgs({
    allowPositionals: true,
    options: {
        port: { type: 'string', default: '8260' },
        only: { type: 'string', default: '' },
        pictures: { type: 'string', default: '/tmp/quenlark-tour' },
    },
});
const kind = (positionals[0] ?? 'new') as PhoneKind;
/**
 * Given to the file chooser later on. Its name, `home-screen.png`, is also what the assignment
 * step looks for on screen.
 */
const photo = new URL('../../src/assets/img/home-screen.png', import.meta.url).pathname;

const phone = await startPhone(kind, Number(values.port));
const { site, tap, see, type } = phone;
/**
 * Each kind of phone has its own folder, so a run with `old` leaves the pictures of `new` alone.
 */
const pictures = join(values.pictures, kind);
mkdirSync(pictures, { recursive: true });
let failures = 0;

/** A step that fails is told and photographed, and the tour goes on with the next one. */
async function step(name: string, walk: () => Promise<void>): Promise<void> {
    // `only` is a regular expression that may match anywhere: `a quiz` also runs "awkward answers
    // to a quiz", while `^a quiz$` runs just the one. Left empty, it matches every name. Logging
    // in is never skipped, since the other steps need the account.
    if (!new RegExp(values.only).test(name) && name !== 'log in') {
        return;
    }
    const start = Date.now();
    // Both outcomes become a text, so a walk that fails does not reject here, and the lines below
    // run either way.
    const result = await walk().then(
        () => 'ok',
        (error: Error) => `FAILED: ${error.message}`,
    );
    failures += Number(result !== 'ok');
    console.log(`${name}: ${result} (${((Date.now() - start) / 1000).toFixed(1)} s)`);
    // The picture comes before the windows are closed, so it shows where the walk ended. "a quiz"
    // becomes `a-quiz.png`. Closing them then gives the next step the app in front.
    await phone.picture(join(pictures, `${name.replaceAll(' ', '-')}.png`));
    await phone.closeWindows();
    // Logging in is the first step, so a failure counted by now is its own. Nothing after it could
    // work, and `leave` does not return.
    if (failures && name === 'log in') {
        await leave();
    }
}

async function leave(): Promise<never> {
    // The log of the browser goes next to the pictures, before the phone is stopped and its folder
    // removed. The exit code is 1 as soon as one step has failed.
    writeFileSync(join(pictures, 'console.log'), phone.log.join(''));
    await phone.stop();
    process.exit(failures ? 1 : 0);
}

/** Until the new page is there, not all that it shows. */
async function reload(): Promise<void> {
    // The mark sits on the old window and goes with it. Without it, the page that is about to
    // leave would pass for the new one, because it has a body too.
    await phone.run('window.isOld = true; location.reload()');
    await waitFor('the page', () => phone.run<boolean>('return !window.isOld && !!document.body'));
}

/** Opens an activity as a link in a mail does. */
async function openActivity(name: string, text: string): Promise<void> {
    // The link is handed to the app inside the page, so this works from whatever screen the step
    // before has left, without going back to the start.
    const link = `quenlarkapp://link=${site.control.findAddress(name)}`;
    await phone.run(`window.handleOpenURL(${JSON.stringify(link)})`);
    // Each look first answers a dialog with exactly two buttons by its last one, then reads the
    // screen. The question may come up late, so it is looked for again each time and not just
    // once.
    await waitFor(`"${text}" in "${name}"`, async () => {
        // From within a tab, the app asks first. Other dialogs, such as that of a slow site, go by themselves.
        await phone.run(`
            const alert = document.querySelector('ion-alert:not(.overlay-hidden)');
            if (alert?.querySelectorAll('button.alert-button').length === 2) {
                alert.querySelector('button.alert-button:last-child').click();
            }`);

        return (await phone.text()).includes(text);
    });
}

/** Every picture on screen has come. Those further down come when people get there. */
const seePictures = (atLeast: number) =>
    waitFor('pictures', () =>
        phone.run<boolean>(`
            const pictures = [...document.querySelectorAll('core-format-text img')].filter((e) => {
                const { top, height } = e.getBoundingClientRect();
                return height && top < innerHeight;
            });
            return pictures.length >= ${atLeast} && pictures.every((e) => e.naturalWidth);`),
    );

/**
 * Counts by the name of a web service function or by a part of the path, over all requests that
 * the site still lists.
 */
const received = (name: string) =>
    site.control.requests().filter(({ functions, path }) => functions.includes(name) || path.includes(name)).length;
/**
 * Requests of earlier steps count as well. For a function that was called before, raise `times` or
 * let the site forget its requests first, or this completes at once.
 */
const arrives = (name: string, times = 1) => waitFor(name, async () => received(name) >= times);

/** Another port is another site. */
const other = `http://localhost:${values.port}/assets/img/home-screen.png`;
// Done before anybody logs in, so the app never meets the activity with its former content.
site.control.changeModule(site.control.findModule('A link to a picture'), { content: other });

await step('log in', async () => {
    await phone.open();
    await see('Skip');
    // The address of the demo site depends on the port, so it is put into the app's storage by
    // hand. That needs a page of the app to be open, and the reload lets the app start with the
    // address in place.
    await phone.run(`localStorage.setItem('quenlark-demo-site', ${JSON.stringify(site.url)})`);
    await reload();
    await see('Welcome');
    await pause(1000);
    await tap('Skip', 'ion-button');
    await tap('Site address', 'input');
    await type(site.url);
    await tap('Connect', 'ion-button');
    await tap('Username', 'input');
    await type('student');
    await tap('Password', 'input');
    await type(demoPassword);
    await tap('Log in', 'ion-button');
    await see('Home');
    await pause(2000);
});

await step('a quiz', async () => {
    await openActivity('Do you know the tides?', 'Start the quiz');
    await tap('Start the quiz', 'ion-button');
    await tap('Two');
    await tap('The moon');
    await tap('Next', 'ion-button');
    await tap('True');
    await tap('Next', 'ion-button');
    // This question is passed without an answer, so handing in has to work with a gap. Only the
    // first question is checked for being right afterwards.
    await see('Who lives where?');
    await tap('Next', 'ion-button');
    await tap('Hand in', 'ion-button');
    await tap('OK', 'ion-alert button');
    // The number and the verdict may stand on separate lines, which `\s*` allows for.
    await see(/Question 1\s*Correct/);
});

/** Code that finds a question on screen. */
const findQuestion = (text: string) => `[...document.querySelectorAll('addon-mod-quiz-question')]
    .findLast((e) => e.getClientRects().length && e.innerText.includes(${JSON.stringify(text)}))`;

/** Writes into each field on screen, once all are there. Those of the page before are full. */
async function writeAll(selector: string, texts: string[]): Promise<void> {
    // This is code for the page, put into both scripts below, so each finds the fields anew. Pages
    // that the app keeps but hides have no client rectangles and drop out.
    const fields = `[...document.querySelectorAll(${JSON.stringify(selector)})].filter((e) => e.getClientRects().length)`;
    // The number must match exactly. For three texts, a page with three full fields has no empty
    // ones and is waited out, and one that has drawn only two so far is too.
    await waitFor(`${texts.length} empty fields`, () =>
        phone.run<boolean>(`return ${fields}.filter((e) => !e.value).length === ${texts.length}`),
    );
    // Setting `value` from code fires no events, so `input` and `change` are sent by hand; without
    // them the app would not hear of the text. Texts go to the fields in the order of the
    // document.
    await phone.run(`
        const texts = ${JSON.stringify(texts)};
        for (const [index, field] of ${fields}.entries()) {
            field.focus();
            field.value = texts[index];
            field.dispatchEvent(new Event('input', { bubbles: true }));
            field.dispatchEvent(new Event('change', { bubbles: true }));
        }`);
}

/** What stands in the fields on screen. */
async function readAll(selector: string, wanted: string[]): Promise<void> {
    // Kept outside the wait, so that the error can show what stood there at the last look.
    let found: string[] = [];
    await waitFor('the texts', async () => {
        found = await phone.run<string[]>(`
            return [...document.querySelectorAll(${JSON.stringify(selector)})]
                .filter((e) => e.getClientRects().length)
                .map((e) => e.value)`);

        // Number, order and letters all have to agree. `['']` therefore means one field on screen,
        // and an empty one.
        return JSON.stringify(found) === JSON.stringify(wanted);
    }).catch(() => {
        throw new Error(`Not as they were written: ${JSON.stringify(found)}`);
    });
}

/** Every text that the site was sent so far. */
function collectSent(): Set<string> {
    // Goes down through lists and objects to the single values and keeps those as text, so a score
    // sent as the number 85 is found as '85'.
    const found = new Set<string>();
    const collect = (value: unknown): void => {
        if (value && typeof value === 'object') {
            Object.values(value).forEach(collect);
        } else {
            found.add(String(value));
        }
    };
    site.control.requests().forEach(({ params }) => collect(params));

    return found;
}

/** To the letter; some activities take the blanks at the ends away. */
async function allArrive(texts: string[]): Promise<void> {
    let missing = texts;
    await waitFor('all answers', async () => {
        const sent = collectSent();
        // A text has to be a whole value that was sent. One that arrives inside a longer value, or
        // changed by a single blank, still counts as missing.
        missing = texts.filter((text) => !sent.has(text));

        return !missing.length;
    }).catch(() => {
        throw new Error(`The site lacks ${JSON.stringify(missing)}`);
    });
}

await step('awkward answers to a quiz', async () => {
    // Three pages: a short question for each answer, one text with a gap for each answer (`[[1]]
    // [[2]]` and so on), and an essay.
    const questions = [
        answers.map((right) => ({ type: 'shortanswer', text: '<p>What?</p>', right: [right] })),
        [{ type: 'multianswer', text: `<p>${answers.map((_, index) => `[[${index + 1}]]`).join(' ')}</p>`, parts: answers }],
        [{ type: 'essay', text: '<p>Why?</p>', format: 'plain' }],
    ];
    site.control.changeModule(site.control.findModule('Lights and buoys'), {
        settings: { questions, allowofflineattempts: false },
    });
    const field = 'addon-mod-quiz-question input[type=text]';
    const area = 'addon-mod-quiz-question textarea';
    await openActivity('Lights and buoys', 'Start the quiz');
    await tap('Start the quiz', 'ion-button');
    // The first two pages both show as many fields as there are answers, so the same filling
    // serves for both.
    for (let page = 0; page < 2; page++) {
        await writeAll(field, answers);
        await tap('Next', 'ion-button');
    }
    // All answers in one text with line breaks between them. It is looked for as such at the end,
    // apart from the single ones.
    await writeAll(area, [answers.join('\n')]);
    await tap('Previous', 'ion-button');
    await readAll(field, answers);
    await tap('Previous', 'ion-button');
    // Both pages hold the same texts, so `readAll` could be content with the page that is just
    // leaving. The pause gives the first page time to take its place.
    await pause(1000);
    await readAll(field, answers);
    await allArrive([...answers, answers.join('\n')]);
});

await step('awkward answers to a questionnaire', async () => {
    // The second is written with a comma. It is expected back, and at the site, as 1.25, while the
    // other two stay as they are.
    const numbers = ['-0.5', '1,25', '0.05'];
    // The page break splits the form in two, so that the filled page can be left and come back to.
    const items = [
        ...answers.map((_, index) => ({ typ: 'textfield', name: `Word ${index}`, presentation: '30|255' })),
        { typ: 'textarea', name: 'All of them', presentation: '30|5' },
        ...numbers.map((_, index) => ({ typ: 'numeric', name: `Number ${index}`, presentation: '-10|10' })),
        { typ: 'pagebreak', name: '', presentation: '' },
        { typ: 'textfield', name: 'The end?', presentation: '30|255' },
    ];
    site.control.changeModule(site.control.findModule('A feedback form'), { settings: { items } });
    // The quiz may have sent the same texts already. Unless they are forgotten, `allArrive` would
    // find them there without this form having sent anything.
    site.control.forgetRequests();
    const form = 'page-addon-mod-feedback-form';
    // Turned round, the answers stand in other fields than in the quiz, and the text that joins
    // them differs from the one sent there.
    const backwards = answers.toReversed();
    await openActivity('A feedback form', 'Answer the questions');
    await tap('Answer the questions', 'ion-button');
    // The fields for words come before those for numbers in the form, so the texts have to be in
    // this order too.
    await writeAll(`${form} input`, [...backwards, ...numbers]);
    await writeAll(`${form} textarea`, [backwards.join('\n')]);
    await tap('Next page', 'ion-button');
    await see('The end?');
    await tap('Previous page', 'ion-button');
    await readAll(`${form} input`, [...backwards, '-0.5', '1.25', '0.05']);
    await readAll(`${form} textarea`, [backwards.join('\n')]);
    await allArrive([...backwards, backwards.join('\n'), '-0.5', '1.25', '0.05']);
});

await step('awkward answers in a lesson', async () => {
    const asked = answers.slice(0, 12);
    // One page for each text and an essay at the end: with twelve texts, pages 0 to 11 are short
    // answers and page 12 is the essay.
    const pages = [...asked, 'essay'].map((_, index) => ({
        title: `Question ${index}`,
        kind: index === asked.length ? 'essay' : 'shortAnswer',
        contents: `<p>This is number ${index}.</p>`,
        answers: [{ text: '*', score: 1 }],
    }));
    site.control.changeModule(site.control.findModule('Into the harbour at night'), { settings: { pages, feedback: false } });
    site.control.forgetRequests();
    await openActivity('Into the harbour at night', 'Start');
    await tap('Start', 'ion-button');
    for (const [index, text] of asked.entries()) {
        await see(`This is number ${index}.`);
        // The new question has to begin with an empty field. The text of the one before must not
        // be carried over.
        await readAll('addon-mod-lesson-question input', ['']);
        await writeAll('addon-mod-lesson-question input', [text]);
        await tap('Answer', 'ion-button');
    }
    await see(`This is number ${asked.length}.`);
    // Any label starts with an empty text, so this taps the last editor that is shown.
    await tap('', '[contenteditable=true]');
    // Signs that mean something in HTML. `type` waits until the editor shows them as they were
    // typed, so an editor that took them for markup would fail here.
    await type('if (a[i]>max) a --> b');
    await tap('Answer', 'ion-button');
    await see('The end of the lesson');
    // Blanks at the ends are taken off before comparing. The essay is not among these texts.
    await allArrive(asked.map((text) => text.trim()));
});

await step('an answer on a drawing', async () => {
    await openActivity('Every kind of question', 'Start the quiz');
    await tap('Start the quiz', 'ion-button');
    await see('crabs walk on');
    await tap('Next', 'ion-button');
    await see('How fast');
    await tap('Next', 'ion-button');
    // In pixels of the drawing as its author made it.
    const point = async (text: string, item: string, x: number, y: number) => {
        // First the thing is chosen, then its place is tapped. Scrolling moves both, which is why
        // `tapAt` waits until the same spot is told twice in a row.
        await phone.tapAt(
            item,
            `const item = [...${findQuestion(text)}.querySelectorAll('addon-qtype-homes button')]
                .find((e) => e.innerText.includes(${JSON.stringify(item)}));
            item.scrollIntoView({ block: 'center' });
            const { x, y, width, height } = item.getBoundingClientRect();
            return { x: x + width / 2, y: y + height / 2 };`,
        );
        // The points refer to a drawing of 600 by 400. Shown at 300 by 200, the Moon's 420, 120 is
        // tapped 210 to the right of and 60 below its corner. Without a height yet there is no
        // place, and the wait goes on.
        await phone.tapAt(
            'the drawing',
            `const picture = ${findQuestion(text)}.querySelector('addon-qtype-picture');
            picture.scrollIntoView({ block: 'center' });
            const { x, y, width, height } = picture.getBoundingClientRect();
            return height ? { x: x + (${x} * width) / 600, y: y + (${y} * height) / 400 } : null;`,
        );
    };
    await see('where is the land');
    // Each drawing that comes moves what stands below it.
    await waitFor('all drawings', () =>
        phone.run<boolean>(`
            const drawings = [...document.querySelectorAll('addon-qtype-picture')].filter((e) => e.getClientRects().length);
            return drawings.length > 3 && drawings.every((e) => !e.querySelector('ion-spinner'));`),
    );
    await point('pulls at the sea', 'Moon', 420, 120);
    await point('pulls at the sea', 'Sun', 60, 330);
    await point('where is the land', 'Land', 500, 325);
    await phone.picture(join(pictures, 'on-a-drawing.png'));
    await tap('Next', 'ion-button');
    await see('like best');
    await tap('Next', 'ion-button');
    await tap('Hand in', 'ion-button');
    await tap('OK', 'ion-alert button');
    for (const text of ['pulls at the sea', 'where is the land']) {
        // The capital letter matters: "Incorrect" or "Partially correct" in the heading does not
        // pass. Until the result is on screen there is no such question, the script fails, and
        // `waitFor` asks again.
        await waitFor(`"${text}" to be right`, () =>
            phone.run<boolean>(`return /\\bCorrect/.test(${findQuestion(text)}?.querySelector('header').innerText)`),
        );
    }
});

await step('an assignment with a photo', async () => {
    await openActivity('A letter to the harbour master', 'Add your work');
    await tap('Add your work', 'ion-button');
    await tap('', '[contenteditable=true]');
    await type('The third lamp is out.');
    // Has to come before the chooser opens, because the chooser is answered with what was set
    // last.
    await phone.chooseFiles(photo);
    await tap('Add file');
    await tap('Choose a photo', 'ion-action-sheet button');
    await see('home-screen.png');
    await tap('Save', 'ion-button');
    await tap('OK', 'ion-alert button');
    await see('Draft, not submitted');
    // The name was seen in the form before. Seen again beside the state of the draft, it shows
    // that the file was saved with the text.
    await see('home-screen.png');
});

await step('a recording', async () => {
    await openActivity('What did you find?', 'Start a discussion');
    await tap('Start a discussion', 'ion-button');
    await tap('Add file');
    await tap('Record sound', 'ion-action-sheet button');
    // The button can be there before it can be used. `:enabled` makes the tap wait for that.
    await tap('Record sound', 'button.core-capture-button:enabled');
    await tap('Stop', 'button.core-capture-button');
    await tap('Use it', 'ion-button');
    await see(/audio_\d+\.m4a/);
});

await step('a file', async () => {
    await openActivity('Two hundred sheets in folders', 'Week 2');
    await tap('Week 2');
    await tap('Mornings');
    // The list of events grows through the whole tour, so only a count above this one tells of a
    // new window.
    const before = (await phone.events()).length;
    await tap('sheet 27.txt');
    await waitFor('a window', async () => (await phone.events()).length > before);
    // An event says that something opened, not what. The address is asked for separately, as it
    // may come later.
    await waitFor('the file', async () => (await phone.address())?.endsWith('.txt'));
});

await step('a link to another site', async () => {
    await openActivity('A link to a picture', 'Drawn for the harbour office');
    const before = (await phone.events()).length;
    await tap('Open the link');
    await waitFor('a window', async () => (await phone.events()).length > before);
    // The whole address has to match, so a window that opened on a page of the app would not do.
    await waitFor('the address', async () => (await phone.address()) === other);
});

await step('pictures', async () => {
    // Set up before the picture is opened, or the moment would be missed. It looks at what is
    // added directly to the body, and `||=` keeps the mark once any picture in there was visible,
    // even if it is gone again shortly after.
    await phone.run(`
        new MutationObserver((changes) => {
            const images = changes.flatMap(({ addedNodes }) => [...addedNodes]).flatMap((e) => [...(e.querySelectorAll?.('img') ?? [])]);
            window.isCovered ||= images.some((e) => getComputedStyle(e).visibility === 'visible');
        }).observe(document.body, { childList: true });`);
    await openActivity('A picture', 'Four zones');
    await seePictures(1);
    // A drawing is measured for it, which nobody may see.
    await waitFor('the way to the whole picture', () =>
        phone.run<boolean>("return !!document.querySelector('.core-image-viewer-icon')"),
    );
    // Asked only now: once the icon is there, the measuring that might have shown the picture is
    // over.
    if (await phone.run<boolean>('return !!window.isCovered')) {
        throw new Error('A picture lay over the app.');
    }
});

await step('pictures after two quick loads', async () => {
    if (kind === 'private') {
        // There the account would go.
        return;
    }
    // The second load begins as soon as the first has a body, while the app may still be starting.
    await reload();
    await reload();
    await see('Home');
    await openActivity('A book', 'Look up the tide');
    await openActivity('A picture', 'Four zones');
    await seePictures(1);
});

await step('a stored website', async () => {
    await openActivity('A little website', 'The shore in numbers');
    // The count changes only if the script of the website runs, so this tells more than that its
    // text is shown.
    await see('Counted: 0');
    await tap('Counted');
    await see('Counted: 1');
});

await step('a package with scores', async () => {
    await openActivity('Safe on the shore', 'Start');
    await tap('Start', 'ion-button');
    await see('Page 1 of 3');
    await tap('Next', 'button');
    await see('Page 2 of 3');
    // Awaited while the package is still open: scores must be sent during play, not only on
    // leaving.
    await arrives('mod_scorm_insert_scorm_tracks');
    // While it plays, no other edition takes its place.
    await tap('Back', 'ion-button');
});

await step('a package that embeds, asks and speaks last', async () => {
    // The lesson climbs from its opener or parent until it finds the `API` of the app, so it runs
    // in a frame as well as in a window of its own. It shows what was stored before, then stores a
    // note, and it reports its score only while it is being unloaded.
    const files = {
        'lesson.html': `<!doctype html><p id="state"></p><object data="part.html" type="text/html" width="300" height="60"></object>
            <embed src="part.html" width="300" height="60"><iframe src="tides.pdf" width="300" height="60"></iframe>
            <button onclick="ask()">Hand in</button><script>
            let api, at = opener ?? parent;
            while (!(api = at.API) && at.parent !== at) at = at.parent;
            api.LMSInitialize('');
            state.textContent = 'State: ' + api.LMSGetValue('cmi.core.lesson_status') + api.LMSGetValue('cmi.suspend_data');
            api.LMSSetValue('cmi.suspend_data', ' with notes');
            function ask() { state.textContent = confirm('Sure?') ? 'Yes' : 'No'; }
            addEventListener('unload', () => { api.LMSSetValue('cmi.core.score.raw', 85); api.LMSFinish(''); });
            </script>`,
        'part.html': '<!doctype html><p>Embedded',
        'tides.pdf': '%PDF-1.4',
    };
    site.control.changePackage('Safe on the shore, two tries', files);
    await openActivity('Safe on the shore, two tries', 'Start a new attempt');
    await tap('Start a new attempt', 'ion-button');
    await see('State: not attempted');
    // One text comes from the `object` and one from the `embed`, so both ways have to work. `[^]`
    // also matches line breaks.
    await see(/Embedded[^]*Embedded/);
    await tap('tides.pdf', 'a');
    await waitFor('the document', async () => (await phone.address())?.startsWith('blob:'));
    await phone.closeWindows();
    await tap('Hand in', 'button');
    // In the frame, `confirm` answers no at once without showing anything. The app has to notice
    // this and offer a window.
    await see('The browser hides a question here.');
    await phone.picture(join(pictures, 'hidden-question.png'));
    await tap('Open', 'button');
    // The note was stored by the first run in the frame. Seeing it here shows that the window goes
    // on with the same attempt.
    await see('State: not attempted with notes');
    await see('tides.pdf');
    await tap('Hand in', 'button');
    // "Yes" needs a question that was really answered. In the frame the same button could only
    // give "No".
    await see('Yes');
    await phone.picture(join(pictures, 'question-window.png'));
    await phone.closeWindows();
    await tap('Back', 'ion-button');
    // What it says as it is left.
    await allArrive(['85']);
});

await step('a package that was bought', async () => {
    // Takes the place of the files that an earlier step has played under the same name, so the app
    // has to fetch the new edition.
    site.control.changePackage('Safe on the shore', boughtPackage);
    // Whatever was played before.
    site.control.changeModule(site.control.findModule('Safe on the shore'), { settings: { forcenewattempt: 2 } });
    await openActivity('Safe on the shore', 'Start');
    await tap('Start', 'ion-button');
    await see('Searches that fail: none');
    await see('Interactive content');
    await tap('Copy', 'button');
    await see('Copied');
    await tap('Back', 'ion-button');
});

await step('interactive content', async () => {
    // Found by its kind instead of by its name.
    await openActivity(site.control.findActivity('h5pactivity'), 'What pulls the water up?');
    await tap('The moon');
    await tap('Check', 'button');
    await see('Right');
});

await step('offline and back with a reply', async () => {
    await openActivity('What did you find?', 'A crab without a shell');
    await tap('A crab without a shell');
    await see('Two or three days.');
    // Only after the discussion is on screen, since nothing more can be fetched from here on.
    await phone.connect(false);
    await see('You are offline');
    await tap('Reply');
    await tap('', '[contenteditable=true]');
    await type('I saw one too.');
    await phone.picture(join(pictures, 'reply-offline.png'));
    await tap('Send', 'ion-button');
    // The reply has to be kept and shown as waiting, instead of failing.
    await see('Waits to be sent');
    await phone.picture(join(pictures, 'reply-waits.png'));
    await phone.connect(true);
    // Coming back online is enough: nobody taps anything to send the reply.
    await arrives('mod_forum_add_discussion_post');
    // The note at the lower edge moves what stands above it when it goes.
    await waitFor('the reply', async () => !/Waits to be sent|You are back online/.test(await phone.text()));
});

await step('a reply after the phone was locked', async () => {
    if (kind === 'private') {
        return;
    }
    await openActivity('What did you find?', 'A crab without a shell');
    await tap('A crab without a shell');
    await see('Two or three days.');
    await phone.connect(false);
    // The page stays open while its storage goes away, so the reply below has to be kept by a
    // storage that the app has opened again.
    phone.endStorage();
    // Until the pages have noticed.
    await pause(1000);
    await tap('Reply');
    await tap('', '[contenteditable=true]');
    await type('It has gone.');
    await tap('Send', 'ion-button');
    await see('Waits to be sent');
    // Files are written with a short delay, 60 ms in `file-storage.js`. A reload before that could
    // lose the reply.
    await pause(1000);
    await phone.connect(true);
    // Whatever the page held in memory is gone after this, so the reply can only come from
    // storage.
    await reload();
    await see('Home');
    // Looks for the words and not for the function, which the step before may have called already.
    await waitFor('the reply', async () =>
        site.control.requests().some(({ params }) => JSON.stringify(params).includes('It has gone.')),
    );
});

await step('a chat', async () => {
    await openActivity('A chat', 'Enter the chat');
    await tap('Enter the chat', 'ion-button');
    // Entering has to be through before anything is written.
    await see('has come in.');
    await tap('Write a message', 'textarea, input');
    await type('Good morning');
    await tap('Send');
    await arrives('mod_chat_send_chat_message');
    await see('Good morning');
});

await step('a workshop', async () => {
    await openActivity('Explain an idea with pebbles', 'Submission phase');
    await tap('Hand in your work', 'ion-button');
    await tap('Title', 'input');
    await type('Every third pebble');
    await tap('', '[contenteditable=true]');
    await type('Take away two.');
    await tap('Save', 'ion-button');
    await see('Every third pebble');
    await arrives('mod_workshop_add_submission');
});

await step('a wiki', async () => {
    await openActivity('All about the harbour', 'Everything that this class knows');
    await tap('Old pier', 'a');
    await see('Built in 1874');
    await tap('Edit', 'ion-button');
    await pause(1500);
    await tap('', '[contenteditable=true]');
    // The blank at the end keeps the word apart from the text that follows. `type` leaves it out
    // when it compares.
    await type('Gulls! ');
    await tap('Save', 'ion-button');
    await arrives('mod_wiki_edit_page');
    // The request alone does not show that the page was drawn again with the new text.
    await see('Gulls!');
});

await step('the Tab and Return keys in a text', async () => {
    await openActivity('What did you find?', 'A crab without a shell');
    await tap('Start a discussion', 'ion-button');
    await tap('Subject', 'input');
    await type('Trip');
    // Tab should lead from the subject into the editor. `type` writes to whatever has the focus,
    // so nothing is tapped in between.
    phone.press('key', 'Tab');
    await type('Bring your boots.');
    // Further along the strip than a phone is wide. A text that was begun before may still be open below.
    const toggleSource = () => phone.run("[...document.querySelectorAll('[data-name=source]')].at(-1).click()");
    // Opens the source, where the text below goes in as HTML, and the second call turns it back
    // into formatted text.
    await toggleSource();
    await type('<pre>one</pre><ul><li><p>two</p></li></ul>');
    await toggleSource();
    await tap('one', 'pre');
    // Within `pre`, Return has to give a line break and not a second block, as the expected text
    // below shows.
    phone.press('key', 'Return');
    await type('more');
    await tap('two', 'li p');
    phone.press('key', 'Return');
    await type('three');
    // The first Return begins an empty item, the second leaves the list with it, so "end" becomes
    // a paragraph of its own.
    phone.press('key', 'Return', 'key', 'Return');
    await type('end');
    const written = await phone.run<string>('return document.activeElement.innerHTML');
    // Only the end is compared, because what was typed before the `pre` stands in front of it.
    if (!written.endsWith('<pre>one\nmore</pre><ul><li><p>two</p></li><li><p>three</p></li></ul><p>end</p>')) {
        throw new Error(written);
    }
});

await step('a database with pictures', async () => {
    await openActivity('Plants of the shore', 'Add an entry');
    await seePictures(1);
});

await step('the contacts icon', async () => {
    // No code checks the icon itself. The picture that `step` takes at the end is there to be
    // looked at.
    await tap('Messages', '[role=tab]');
    await see('Private');
    // It moves in.
    await pause(1500);
});

await step('a scanned link', async () => {
    const { default: encodeQR } = await import('qr');
    const code = encodeQR(site.control.findAddress('Do you know the tides?'), 'svg', { border: 4 });
    // The camera is replaced before the scanner asks for it. The code is drawn 500 wide on a white
    // square of 600, which leaves 50 on each side, and is drawn again every 50 ms because the
    // stream gets a new frame only when the canvas is painted.
    await phone.run(`
        MediaDevices.prototype.getUserMedia = async () => {
            const canvas = Object.assign(document.createElement('canvas'), { width: 600, height: 600 });
            const image = Object.assign(new Image(), { src: 'data:image/svg+xml,' + encodeURIComponent(${JSON.stringify(code)}) });
            await image.decode();
            const context = canvas.getContext('2d');
            context.fillStyle = 'white';
            setInterval(() => {
                context.fillRect(0, 0, 600, 600);
                context.drawImage(image, 50, 50, 500, 500);
            }, 50);
            return canvas.captureStream();
        };`);
    await tap('More', '[role=tab]');
    await tap('Scan QR code');
    // "Try again" is for a full tour, where an earlier step has already handed in this quiz. Run
    // alone, it has not been started yet.
    await see(/Start the quiz|Try again/);
});

// Crashes are only told here. They do not count as failures, so they leave the exit code as it is.
console.log((await phone.events()).filter((event) => event.startsWith('crashed')).join('\n'));
await leave();
