// Some 130 screens, and the ways to them: for flows about what all screens have in common.
import { expect, type Locator, type Page } from '@playwright/test';

import type { RunningDemoSite } from '../demo-site/server.ts';
import { type DemoAccount, launch } from './support.ts';

/**
 * A string matches as part of a text, without regard to case; a pattern can be stricter. A
 * function is for what text cannot name, such as an image, and gets the page as an argument
 * because the table below is built before there is one.
 */
type Sight = string | RegExp | ((app: Page) => Locator);
/**
 * The first entry is both the text to tap and the name of the step in the results. Where that text
 * is ambiguous, the third entry finds the element instead, and the first then only names the step:
 * 'Next month' is tapped through button('Next month').
 */
type Step = [tap: string | RegExp, sight: Sight, find?: (app: Page) => Locator];

/** What opens a screen (a link, an entry of the menu, or the name of an activity), what is there, and where it leads on to. */
interface Way {
    /**
     * Added to the address of the site as it is, so it has to begin with a slash. It also names
     * the way in the results: the two links to user 2 in the teacher's group differ in the order
     * of their parameters, and so keep separate times.
     */
    link?: string;
    /**
     * The name of a tab in the main menu. Each way in the table sets exactly one of link, menu and
     * activity, though the type does not demand it.
     */
    menu?: string;
    /**
     * The site is asked for the address that belongs to this name, so no number has to be written
     * here.
     */
    activity?: string;
    /**
     * Has to be something that the screen before does not show, or the wait ends before the new
     * screen is there.
     */
    sight: Sight;
    /**
     * Taken in order, each from where the one before ended. Nothing goes back in between, so
     * moving an entry can break those after it.
     */
    taps?: Step[];
}

/**
 * Returns a function, so that it serves both as a sight and as the way to find what is tapped.
 * Asking for the role passes over plain text with the same words.
 */
const button = (name: string | RegExp) => (app: Page) => app.getByRole('button', { name });
/**
 * Matches a day with at least one event: "events: 3" and "events: 12" fit, "events: 0" does not.
 */
const busyDay = button(/events: [1-9]/);
/**
 * Keeps the search to the page of preferences, since words such as 'Messages' also stand in the
 * main menu.
 */
const inPreferences = (text: string) => (app: Page) => app.locator('page-core-site-preferences').getByText(text);
/** A block of the first screen has the same text. */
const completionEntry = (app: Page) => app.locator('page-core-user-profile').getByText('Course completion');

/**
 * Both tables below are checked against these names, so a new group does not compile until it has
 * its ways and an account.
 */
export type ScreenGroup = 'student' | 'teacher' | 'people' | 'courses' | 'activities';

/** By who opens them or, for a student once more, by what they are about. */
const ways: Record<ScreenGroup, Way[]> = {
    student: [
        { menu: 'Home', sight: 'Functions and change', taps: [['Site home', 'Course categories']] },
        {
            link: '/course/view.php?id=2',
            sight: /^Who lives where/,
            taps: [
                ['People', 'Mateo Quispe'],
                ['Grades', 'Field notes'],
                ['Completion', 'In progress'],
                ['Blog', 'A storm changed the beach'],
                ['Competencies', 'Tells when the tide turns'],
            ],
        },
        { activity: 'Who lives where', sight: 'A limpet always comes home.' },
        {
            activity: 'A book',
            sight: 'Look up the tide',
            taps: [['Next', /Boots, a warm jacket/, (app) => app.getByRole('button', { name: 'Next: What to pack' })]],
        },
        { activity: 'A folder', sight: 'packing list.pdf', taps: [[/^more$/, 'notes.txt']] },
        {
            activity: 'A content package',
            // The content sits in a frame within a frame, and a locator crosses only one with each
            // contentFrame(). As the text is written by a script, seeing it also shows that
            // scripts run in there.
            sight: (app) =>
                app
                    .locator('core-iframe iframe')
                    .contentFrame()
                    .locator('iframe')
                    .contentFrame()
                    .getByText('Written by the script.'),
        },
        { activity: 'A picture', sight: (app) => app.locator('core-format-text img') },
        { activity: 'A file', sight: 'tide-calendar.pdf' },
        { activity: 'A link to a picture', sight: 'Drawn for the harbour office.' },
        { activity: 'Which beach shall we clean?', sight: 'Harbour beach' },
        { activity: 'A survey', sight: 'Learning outdoors' },
        {
            activity: 'What did you find?',
            sight: 'A crab without a shell',
            taps: [['A crab without a shell', /Two or three days\./]],
        },
        { activity: 'Your square metre', sight: 'Nothing handed in yet' },
        { activity: 'Birds, once a day', sight: /Attempt 1/ },
        {
            link: '/grade/report/overview/index.php',
            sight: 'Life on the shore',
            taps: [
                ['Life on the shore', 'Field notes'],
                ['Field notes', '17.00'],
            ],
        },
        { link: '/user/profile.php?id=3', sight: /^Visby.*, Sweden$/, taps: [['Contact and details', '+44 1632 960123']] },
        { menu: 'Calendar', sight: (app) => app.getByRole('button', { name: /events: [1-9]/ }) },
        { link: '/calendar/view.php?view=upcoming', sight: 'Dentist', taps: [['Dentist', 'Mill Lane 4']] },
        { menu: 'Messages', sight: 'Private' },
        { link: '/message/index.php?id=11', sight: 'Of course. I bring the buckets.' },
        { menu: 'Notifications', sight: 'Field trip on Saturday' },
        { link: '/blog/index.php', sight: 'My first limpet' },
        {
            link: '/badges/mybadges.php',
            sight: 'First week at Tidewater',
            taps: [['First week at Tidewater', /Found the way around/]],
        },
        {
            link: '/admin/tool/lp/plans.php',
            sight: 'Out on the shore',
            taps: [
                ['Out on the shore', '1 of 3 reached'],
                ['Tells when the tide turns', 'You had us all off the sandbank in time.'],
            ],
        },
        { link: '/tag/index.php?tc=1&tag=shore', sight: 'People', taps: [['People', 'Jonas Lindqvist']] },
        {
            menu: 'More',
            sight: 'App settings',
            taps: [
                ['Files', 'Timetable.pdf'],
                ['Shore', 'Postcards'],
            ],
        },
        { link: '/course/index.php?categoryid=2', sight: 'Mathematics', taps: [['Mathematics', 'Functions and change']] },
        {
            menu: 'More',
            sight: 'App settings',
            taps: [
                ['Preferences', (app) => app.locator('page-core-site-preferences').getByText('Notifications')],
                [
                    'Notifications',
                    'Subscribed forum posts',
                    (app) => app.locator('page-core-site-preferences').getByText('Notifications'),
                ],
            ],
        },
    ],
    activities: [
        {
            activity: 'Birds, once a day',
            sight: 'Attempt 1',
            taps: [
                ['Attempt 1', 'Marks'],
                ['Review', /Question 2/, button('Review')],
            ],
        },
        { activity: 'Last year’s report', sight: /^Carefully counted/ },
        {
            activity: 'A bridge, built together',
            sight: 'Morning group',
            taps: [['Add your work', (app) => app.locator('page-addon-mod-assign-edit [contenteditable]')]],
        },
        {
            activity: 'Riddle of the week',
            sight: 'Who carries a house',
            taps: [['Who carries a house', /He moves whenever he has grown/]],
        },
        { activity: 'What shall we read next?', sight: /^Tide pools by night \(/ },
        { activity: 'Map of the meeting points', sight: /^This page is not listed/ },
        { activity: 'A film', sight: (app) => app.locator('video') },
        { link: '/mod/assign/index.php?id=2', sight: 'Marked in steps' },
    ],
    teacher: [
        {
            link: '/user/view.php?id=2&course=2',
            sight: completionEntry,
            taps: [['Course completion', 'In progress', completionEntry]],
        },
        {
            activity: 'Sketches of a stone',
            sight: 'Needs grading',
            taps: [
                ['Needs grading', 'Hanna Virtanen'],
                ['Hanna Virtanen', 'Submitted for grading'],
                [/^Grade$/, 'Grade, from 0 to 20'],
            ],
        },
        { activity: 'Marked in steps', sight: 'Participants', taps: [['Participants', 'Not marked']] },
        {
            link: '/user/view.php?id=12&course=2',
            sight: 'Yuki Tanabe',
            taps: [['Notes', 'Needs waterproof boots before we go out again.']],
        },
        {
            link: '/user/view.php?course=2&id=2',
            sight: 'Competencies',
            taps: [
                ['Competencies', 'Names twenty living things'],
                ['Names twenty living things', 'Eleven so far.'],
            ],
        },
        {
            link: '/grade/report/user/index.php?id=2&userid=2',
            sight: 'Field notes',
            taps: [['Field notes', '17.00']],
        },
        { link: '/admin/tool/lp/plans.php?userid=2', sight: 'Out on the shore', taps: [['Out on the shore', '1 of 3 reached']] },
        {
            link: '/course/view.php?id=2',
            sight: 'Who lives where',
            taps: [
                ['People', 'Mateo Quispe'],
                ['Notes', 'Yuki Tanabe'],
                ['Blog', 'A storm changed the beach'],
                ['Comments: 2', /five of the old piles/],
            ],
        },
        {
            activity: 'What did you find?',
            sight: 'A crab without a shell',
            taps: [['A crab without a shell', 'Average of ratings']],
        },
        { activity: 'Which beach shall we clean?', sight: /^Harbour beach \(/ },
        { activity: 'Do you know the tides?', sight: 'Preview the quiz' },
    ],
    people: [
        {
            menu: 'Messages',
            sight: 'Deal.',
            taps: [
                ['Starred', 'Do you still have the key of the boat shed?'],
                ['Groups', 'Buckets and boots'],
                ['Chess at lunch', 'e4'],
                ['Information', 'Freya Sørensen', button('Information')],
                ['Close', 'e4', button('Close')],
            ],
        },
        {
            menu: 'Calendar',
            sight: busyDay,
            taps: [
                // Days of this month may still stand there for a moment, and would open as days of the next.
                ['Next month', button('Today'), button('Next month')],
                ['Day', (app) => app.locator('page-addon-calendar-day addon-calendar-events'), busyDay],
                ['New event', (app) => app.getByLabel('Name'), button('New event')],
            ],
        },
        {
            menu: 'Messages',
            sight: 'Groups',
            taps: [
                ['Contacts', 'Élodie Marchand', button('Contacts')],
                ['Requests', 'Freya Sørensen', (app) => app.getByRole('tab', { name: 'Requests' })],
            ],
        },
        {
            menu: 'More',
            sight: 'App settings',
            taps: [
                ['Amara Okafor', 'Blog entries'],
                ['Contact and details', 'she/her'],
            ],
        },
        { link: '/message/index.php?id=2', sight: 'Library books are due on the 14th' },
        { link: '/message/index.php?id=12', sight: 'Deal.', taps: [['Information', 'Block user', button('Information')]] },
        {
            menu: 'More',
            sight: 'App settings',
            taps: [
                ['Preferences', inPreferences('Messages')],
                ['Messages', 'Only my contacts', inPreferences('Messages')],
            ],
        },
        {
            link: '/calendar/view.php?view=upcoming',
            sight: 'Dentist',
            taps: [
                ['Dentist', 'Mill Lane 4'],
                ['Edit', (app) => app.getByLabel('Name'), button('Edit')],
            ],
        },
        {
            menu: 'More',
            sight: 'App settings',
            taps: [
                ['Change site', (app) => app.locator('page-core-login-sites').getByText('Amara Okafor')],
                [/^Amara/, 'Functions and change'],
            ],
        },
    ],
    // What the site offers, courses of each format, and what plug-ins bring.
    courses: [
        {
            link: '/course/index.php?categoryid=5',
            sight: 'One pot, nine countries',
            taps: [['One pot, nine countries', 'Enrol me']],
        },
        {
            link: '/course/index.php?categoryid=1',
            sight: 'How to learn, and still sleep',
            taps: [
                ['How to learn, and still sleep', 'Have a look inside'],
                ['Have a look inside', 'Ask yourself'],
            ],
        },
        {
            menu: 'Home',
            sight: 'Functions and change',
            taps: [
                ['Site home', 'School rules'],
                ['School rules', 'Be on time.'],
            ],
        },
        { link: '/course/view.php?id=3', sight: 'Ask about homework' },
        { link: '/course/view.php?id=5', sight: 'Acid into water, never water into acid.' },
        { link: '/course/view.php?id=6', sight: 'Show what you saw this week.' },
        { link: '/course/view.php?id=375046', sight: 'Leg 1: To the lighthouse' },
        {
            link: '/course/view.php?id=556032',
            sight: 'It says: all aboard this course',
            taps: [[/^Log of the Petrel/, 'Write it down']],
        },
        {
            menu: 'More',
            sight: 'App settings',
            taps: [
                ['Canteen', 'Fish soup'],
                ['Fish soup', 'From Gull Point'],
            ],
        },
        { menu: 'More', sight: 'App settings', taps: [['Tide table', 'High water']] },
        { menu: 'More', sight: 'App settings', taps: [['Downloaded courses', /No course is downloaded/]] },
    ],
};

/** Who opens each group. */
export const screenGroups = {
    student: 'student',
    teacher: 'teacher',
    people: 'student',
    courses: 'student',
    activities: 'student',
} as const satisfies Record<ScreenGroup, DemoAccount>;

/**
 * Both callbacks are awaited, so the next action starts only when they are done, and an error in
 * one ends the visit. Neither counts towards the times: prepare runs before the clock starts, look
 * after it has stopped.
 */
interface Visit {
    /** Called before each way, with its number. */
    prepare?: (index: number) => Promise<unknown>;
    /** Called for each screen once it shows what it is about. */
    look?: (name: string, sight: Locator) => Promise<unknown>;
}

/** Opens every screen of a group, and gives how long each took to show what it is about, in milliseconds. */
export async function visitScreens(
    app: Page,
    site: RunningDemoSite,
    group: ScreenGroup,
    { prepare, look }: Visit = {},
): Promise<Record<string, number>> {
    // Pages that were left can remain in the document, hidden, so only visible matches count. Of
    // these the last is taken, as a newer page stands behind the older ones. The result is a
    // locator and not an element, so each use searches again.
    const find = (sight: Sight): Locator =>
        (typeof sight === 'function' ? sight(app) : app.getByText(sight)).filter({ visible: true }).last();
    // Keys are the names of the screens, in the order of the visit.
    const times: Record<string, number> = {};
    // Serves the first screen of a way and each tap after it. The opening is passed as a function,
    // so that it begins only once the clock runs.
    const see = async (name: string, start: () => Promise<unknown>, sight: Sight) => {
        const started = performance.now();
        await start();
        // The name is given as the message, so a failure says which of the many screens did not
        // appear. The limit of 60 seconds bounds this wait alone, not the opening before it.
        await expect(find(sight), name).toBeVisible({ timeout: 60_000 });
        // Taken before look is called, so its work is not measured, but tries that a tap had to
        // repeat are. A name that occurs twice keeps the later time, as 'More' does in the group
        // 'student'.
        times[name] = Math.round(performance.now() - started);
        // Finds the sight once more, so look gets a locator that resolves when it is used.
        await look?.(name, find(sight));
    };
    // The index counts ways and not screens: a way with three taps shows four screens, but calls
    // prepare once.
    for (const [index, way] of ways[group].entries()) {
        // One of the three is set in each way, which is what the exclamation mark relies on.
        const name = way.link ?? way.activity ?? way.menu!;
        // Returns to a screen without a back button, so that each way starts from the same kind of
        // place, whatever the one before had opened. After the last way nothing goes back, and its
        // last screen stays open.
        await goBack(app);
        await prepare?.(index);
        await see(name, () => open(app, site, way), way.sight);
        // A way without taps ends with its first screen.
        for (const [tap, sight, findTap] of way.taps ?? []) {
            // A pattern goes into the name as it is written: the tap in the folder is called "A
            // folder: /^more$/". The third entry of the step, if there is one, decides what is
            // clicked in place of the text.
            await see(`${name}: ${tap}`, () => click(find(findTap ?? tap)), sight);
        }
    }

    // Reached only if every screen appeared, as the first failed wait throws. The result therefore
    // has no gaps for screens that were not seen.
    return times;
}

/** Looks for it anew, since the same text may have stood on the screen that was just leaving. */
async function click(button: Locator): Promise<void> {
    // Each try gives up after 10 seconds and the next one resolves the locator again, so a try
    // that caught a vanishing element does not decide the step. No limit is set here for the tries
    // together. The name button means the parameter here, not the helper above.
    await expect(() => button.click({ timeout: 10_000 })).toPass();
}

async function open(app: Page, site: RunningDemoSite, { link, menu, activity }: Way): Promise<void> {
    // The menu is a tap within the running app, while a link or an activity goes through launch
    // with a full address.
    if (menu) {
        // Searches for the tab in the main menu only, since screens can have tabs of their own
        // with similar names.
        await app.getByRole('tablist', { name: 'Main menu' }).getByRole('tab', { name: menu }).click();
    } else {
        // Without menu and link, the way must have an activity. For example, '/blog/index.php' is
        // put behind the site's address, while 'A book' is looked up.
        const address = link ? site.url + link : site.control.findAddress(activity!);
        await launch(app, address);
    }
}

async function goBack(app: Page): Promise<void> {
    // Hidden pages keep their back buttons in the document; without the filter the loop would go
    // on counting them and not end.
    const buttons = app.locator('core-back-button ion-button').filter({ visible: true });
    // Counts afresh in each round, as a click brings up another page that may have its own back
    // button. Where there is none at the start, nothing happens.
    while (await buttons.count()) {
        // Takes the topmost page first. The event is sent straight to the element, without the
        // checks of a real click, so a button that is moving or covered does not hold it up. If
        // the button disappears before that, the error is dropped after at most a second and the
        // loop looks again.
        await buttons
            .last()
            .dispatchEvent('click', {}, { timeout: 1000 })
            .catch(() => undefined);
    }
}
