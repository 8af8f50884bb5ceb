/*
 * Builds course 2 as one long chain: in() opens a section, and the add() calls after it fill that
 * section in reading order. Films, captions, drawings and sounds are attachments, and the texts
 * refer to them by file name, so a name has to agree in both places. The film and the captions are
 * loaded once, when the module is imported, while dates are worked out when shore() runs. The
 * activities differ on purpose in completion, visibility and restrictions. Other code finds some
 * of them by name, so their titles are more than labels.
 */
import { readFileSync } from 'node:fs';

import { CompletionTracking } from '../../src/core/course/constants.ts';
import { day, now, type SiteState } from '../state.ts';
import { newCourse } from './build.ts';
import { cover, moonAndTides, zonesOfTheShore } from './drawings.ts';
import { shipsBell } from './sound.ts';
import { both, h, items, p, picture, steps, table, to } from './text.ts';

/**
 * The film is read from disk while the module loads, not when a course is built, so a missing file
 * makes the import fail before any site is seeded. import.meta.dirname ties the path to the folder
 * of this source file, whatever directory the process was started in. The bytes stay in memory and
 * are the same buffer for each site that is seeded in this process. The name has to equal the last
 * part of the source address in the page 'Why there are tides', and the type is repeated there in
 * the source tag.
 */
const film = {
    name: 'tides.webm',
    mimetype: 'video/webm',
    content: readFileSync(`${import.meta.dirname}/films/tides.webm`),
};

/**
 * WebVTT wants its header as the very first text of the file, which is why the template starts
 * right behind the backtick and is not indented with the code. Blank lines separate the cues and
 * must stay. Each cue ends at the moment when the next one begins: 1.8, 4.3 and 6.8 seconds, with
 * the last one running to 10, so there is no gap without a caption. If the film is cut anew, these
 * times have to move with it. The track tag in 'Why there are tides' finds the file by its name.
 */
const captions = {
    name: 'tides.vtt',
    mimetype: 'text/vtt',
    content: Buffer.from(`WEBVTT

00:00.000 --> 00:01.800
Morning: the water falls.

00:01.800 --> 00:04.300
Noon: low water. From now on it rises.

00:04.300 --> 00:06.800
Evening: high water, and down again.

00:06.800 --> 00:10.000
Midnight: low water. By breakfast it is high again.
`),
};

/**
 * Spread into the options of an activity that should complete by itself. It brings in only the key
 * completion, so it can stand before or after the other options, as it does below, as long as none
 * of them sets completion too. If one did, whichever is written last would win. The page 'How this
 * course works', the quiz and the assignment use it. Activities that should have no completion at
 * all, such as the label, say so with CompletionTracking.none; the rest leave the choice to the
 * course builder.
 */
const automatic = { completion: CompletionTracking.automatic };

/** The course that shows most: texts, pictures, sound and film, and activities in every state. */
export function shore(site: SiteState): void {
    // Titles are keys here. progress() marks 'How this course works', 'Why there are tides' and
    // the quiz by name, the link to 'Why there are tides' is resolved by name, and 'Secrets of the
    // lower shore' names the page it comes after. The file in the folder '/pictures/' is addressed
    // as 'pictures/zones-of-the-shore.svg', without the leading slash. The constant day counts
    // seconds, so the opening date of 'Winter storms' multiplies by 1000 for Date. The exercise at
    // 12:30 is about half-way from 5.1 m down to 0.8 m, so near 2.95 m.
    newCourse(site, 2, 'SHORE', both('Life on the shore', 'Leben an der Küste'), {
        category: 2,
        summary: p(
            both(
                'Twice a day the sea uncovers a strip of land where everything has to live with both. We find out who, and how.',
                'Zweimal am Tag gibt das Meer einen Streifen Land frei, auf dem alles mit beidem leben muss. Wir finden heraus, wer, und wie.',
            ),
        ),
        picture: cover('shore'),
        marker: 2,
        formatOptions: { hiddensections: 0, coursedisplay: 0 },
        customFields: [{ name: 'Level', shortname: 'level', type: 'text', value: 'Years 8 to 10' }],
        blocks: [
            {
                id: 21,
                name: 'html',
                title: 'Next field trip',
                content: p(
                    'We meet on <strong>Saturday at 9:15</strong> at the harbour wall. Bring boots, a warm jacket and a pencil.',
                ),
            },
            { id: 22, name: 'activity_modules', title: 'Activities', content: '' },
            { id: 23, name: 'calendar_upcoming', title: 'Upcoming events', content: '' },
        ],
    })
        .in('', { summary: '' })
        .add('forum', 'Announcements', { settings: { type: 'news' }, completion: CompletionTracking.none })
        .add('page', 'How this course works', {
            ...automatic,
            content:
                p(
                    'Each topic begins with something to read or to watch. Then you go and look for yourself, and bring back what you found.',
                    'Tick off what you have done: the circle beside an activity is yours to tap. Some tick themselves off when you have opened them.',
                ) +
                h('What you need') +
                items('about two hours a week', 'a notebook that may get wet', 'patience, when the tide says no') +
                p(`Start with ${to('Why there are tides')}.`),
        })
        .in(both('Sea and moon', 'Meer und Mond'), {
            summary: p('Why the water leaves, why it comes back, and how to know when.'),
        })
        .add('label', 'Start here', {
            showIntro: true,
            completion: CompletionTracking.none,
            intro: h('Before you go out') + p('Read the first two pages. They take ten minutes and keep your feet dry.'),
        })
        .add('page', 'Why there are tides', {
            files: [moonAndTides, film, captions, shipsBell],
            content:
                p(
                    both(
                        'The moon pulls at the earth, and it pulls most at what is nearest to it. The sea gives way: it rises on the side of the moon, and, because the earth is pulled away from the water behind it, on the far side too.',
                        'Der Mond zieht an der Erde, am stärksten an dem, was ihm am nächsten ist. Das Meer gibt nach: Es steigt auf der Seite des Mondes und auch auf der anderen, weil dort die Erde vom Wasser weggezogen wird.',
                    ),
                ) +
                picture('moon-and-tides.svg', 'The earth with a bulge of water on both sides, and the moon to the right') +
                p(
                    'Under these two hills of water the earth turns once a day. So most coasts see high water twice a day, a little later each time.',
                ) +
                h('How strong is the pull?') +
                p(
                    'What raises the tide is the difference between the pull on the near side and on the middle of the earth. It shrinks with the cube of the distance:',
                ) +
                p('\\[ a = \\frac{2\\,G\\,M\\,r}{d^3} \\]') +
                p(
                    'Here \\(M\\) is the mass of the moon, \\(d\\) its distance and \\(r\\) the radius of the earth. That is why the sun, though far heavier, does less than half of the work.',
                ) +
                h('A day at our harbour wall') +
                p(
                    '<video controls preload="metadata" width="480" height="270"><source src="@@PLUGINFILE@@/tides.webm" type="video/webm"><track kind="captions" srclang="en" label="English" src="@@PLUGINFILE@@/tides.vtt">The film shows the water rising and falling twice.</video>',
                ) +
                p('At high water the harbour master still rings the old bell:') +
                p('<audio controls src="@@PLUGINFILE@@/ships-bell.wav">The bell strikes four times.</audio>'),
        })
        .add('page', 'Reading a tide table', {
            content:
                p('A tide table gives the times of high and low water and the height of the water above the chart.') +
                table(
                    ['', 'Low', 'High', 'Low', 'High'],
                    ['Saturday', '03:10 &ndash; 0.9 m', '09:24 &ndash; 5.1 m', '15:38 &ndash; 0.8 m', '21:50 &ndash; 5.0 m'],
                    ['Sunday', '03:58 &ndash; 0.7 m', '10:11 &ndash; 5.3 m', '16:25 &ndash; 0.7 m', '22:36 &ndash; 5.1 m'],
                ) +
                h('The rule of twelfths') +
                p(
                    'The water does not rise evenly. In the six hours between low and high it rises by 1, 2, 3, 3, 2 and 1 twelfths of the range.',
                ) +
                p(
                    '<strong>Your turn:</strong> how high is the water on Saturday at 12:30? Write it down, then compare with your neighbour.',
                ),
        })
        .add('quiz', 'Do you know the tides?', { ...automatic, settings: { grade: 10 } })
        .add('url', 'Tide times of this week', {
            content: 'https://example.org/tides/tidewater',
            intro: p('From the harbour office.'),
            showIntro: true,
        })
        .in(both('Between the tides', 'Zwischen Ebbe und Flut'), {
            summary:
                p('A staircase of small worlds, each a little wetter than the one above.') +
                picture('zones-of-the-shore.svg', 'Four zones of the shore, from lichens at the top to kelp at the bottom'),
            files: [zonesOfTheShore],
        })
        .add('page', 'Who lives where', {
            files: [{ ...zonesOfTheShore, folder: '/pictures/' }],
            content:
                p('Go down the shore and look at your feet. Within thirty steps the company changes four times.') +
                picture('pictures/zones-of-the-shore.svg', 'The zones of the shore') +
                table(
                    ['Zone', 'Under water', 'Look for'],
                    ['Splash zone', 'never', 'black and orange lichens'],
                    ['Upper shore', '1 to 4 hours', 'rough winkles, channelled wrack'],
                    ['Middle shore', '4 to 9 hours', 'barnacles, mussels, limpets'],
                    ['Lower shore', '9 to 12 hours', 'kelp, sea urchins, starfish'],
                ) +
                '<blockquote>A limpet always comes home. Mark one with a dot of chalk, and look for it tomorrow.</blockquote>',
        })
        .add('folder', 'Field sheets', {
            indent: 1,
            files: [
                {
                    name: 'counting sheet.csv',
                    mimetype: 'text/csv',
                    content: Buffer.from('zone,species,count\nupper shore,rough winkle,\nmiddle shore,limpet,\n'),
                },
                {
                    name: 'safety.txt',
                    mimetype: 'text/plain',
                    content: Buffer.from('Never turn your back on the sea.\nGo in pairs. Be back an hour before high water.\n'),
                },
                { ...zonesOfTheShore, folder: '/posters/' },
            ],
        })
        .add('assign', 'Your square metre', {
            intro: p('Lay out a square metre on the middle shore. Draw or photograph what lives in it, and count it.'),
            showIntro: true,
            settings: { grade: 100, duedate: now() + 3 * day },
            ...automatic,
        })
        .add('forum', 'What did you find?', { groupmode: 0, settings: { assessed: 1, scale: 5 } })
        .add('page', 'Secrets of the lower shore', {
            after: 'Who lives where',
            content:
                p('You have read about the zones, so this page is open to you now.') +
                steps(
                    'Go at the lowest tide of the month: two days after full or new moon.',
                    'Lift the kelp slowly, and put it back as it was.',
                    'Look for blue-rayed limpets: three lines of light on a leaf.',
                ),
        })
        .in('Looking after it', { summary: p('What the shore needs from us.') })
        .add('choice', 'Which beach shall we clean?', { intro: p('One vote each, until Friday.'), showIntro: true })
        .add('page', 'Litter that lasts', {
            content:
                p('A paper bag is gone in a month. The rest takes its time:') +
                table(
                    ['Thing', 'Years'],
                    ['Plastic bag', '20'],
                    ['Drinks can', '200'],
                    ['Bottle', '450'],
                    ['Fishing line', '600'],
                ),
        })
        .add('page', 'Results of last year', {
            restriction: 'Not available unless: You belong to <strong>Group B</strong>',
            content: p('47 bags, 3 tyres, and one message in a bottle.'),
        })
        .add('page', 'Answers for the quiz', { visible: false, content: p('Only teachers see this page.') })
        .add('page', 'Map of the meeting points', {
            stealth: true,
            completion: CompletionTracking.none,
            content: p('This page is not listed in the course, but a link leads here.'),
        })
        .in('Winter storms', {
            summary: p('Opens when the weather does.'),
            restriction: `Available from <strong>${new Date(Date.now() + 45 * day * 1000).toLocaleDateString('en-GB', { day: 'numeric', month: 'long', year: 'numeric' })}</strong>`,
        })
        .add('page', 'Reading a weather chart', { content: p('The closer the lines, the stronger the wind.') })
        .in('Ideas for next year', { visible: false })
        .add('page', 'Night walk', { content: p('Torches, hot chocolate, and a permit.') });
}
