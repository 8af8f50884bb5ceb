/*
 * Builds the courses 3 to 11, one function for each, by chaining sections and activities onto
 * newCourse(). The functions share no state beyond the site and a few option objects, but their
 * ids and titles are used elsewhere: enrolments go by course number, progress and links by the
 * name of an activity. Dates are offsets from now, so a course is running, over or still to come
 * whenever the site is seeded. Between them the courses cover different formats, ways to enrol and
 * kinds of activity.
 */
import { CompletionTracking, CourseDisplay } from '../../src/core/course/constants.ts';
import { GroupMode } from '../../src/core/course/providers/groups-constants.ts';
import { day, now, type SiteState } from '../state.ts';
import { newCourse } from './build.ts';
import { pdf } from './documents.ts';
import { aperture, cover, plot, safetySigns } from './drawings.ts';
import { both, h, items, p, picture, steps, table, to } from './text.ts';

/**
 * For activities without any completion. Courses that switch completion off as a whole spread it
 * into their activities too, so both levels agree.
 */
const none = { completion: CompletionTracking.none };
const automatic = { completion: CompletionTracking.automatic };
/**
 * The options of an announcement forum: a type of 'news' and no completion. Two courses pass this
 * very object, not a copy, so it should not be changed in place for one of them.
 */
const news = { ...none, settings: { type: 'news' } };

/**
 * The course began 24 days ago, which is three full weeks and three days, so in the weekly format
 * the fourth week is running. The sections have no names because they stand for weeks, and the
 * last in() leaves one without activities. The lesson was due two days ago and the problem set is
 * due in eight, which gives one date on each side of today. Group members are user ids: 2 is the
 * student, and those from 11 on are classmates by position.
 */
export function mathematics(site: SiteState): void {
    newCourse(site, 3, 'MATHS9', 'Functions and change', {
        category: 3,
        format: 'weeks',
        summary: p('From straight lines to the question how fast something changes <em>right now</em>.'),
        picture: cover('curve'),
        startdate: now() - 24 * day,
        formatOptions: { hiddensections: 0, coursedisplay: CourseDisplay.singlePage },
        groups: [
            { id: 31, name: 'Morning group', description: '', members: new Set([2, 11, 13, 15, 17]) },
            { id: 32, name: 'Afternoon group', description: '', members: new Set([12, 14, 16, 18]) },
        ],
    })
        .in('')
        .add('forum', 'Announcements', news)
        .add('forum', 'Ask about homework', { groupmode: GroupMode.separate })
        .in('')
        .add('page', 'Straight lines', {
            files: [
                plot('lines.svg', [
                    { of: (x) => 2 * x + 1, label: 'y = 2x + 1', colour: '#d1495b' },
                    { of: (x) => -0.5 * x + 2, label: 'y = -x/2 + 2', colour: '#3f7cac' },
                ]),
            ],
            content:
                p('Every straight line that is not upright can be written as \\(y = mx + c\\).') +
                items(
                    '\\(m\\) says how steep it is: for one step to the right, \\(m\\) steps up.',
                    '\\(c\\) says where it crosses the upright axis.',
                ) +
                picture('lines.svg', 'Two straight lines on squared paper') +
                p('<strong>Where do they meet?</strong> Where both give the same \\(y\\):') +
                p('$$2x + 1 = -\\tfrac{1}{2}x + 2 \\quad\\Rightarrow\\quad x = \\tfrac{2}{5}$$'),
        })
        .add('quiz', 'Five lines, five questions', { ...automatic, settings: { grade: 5 } })
        .in('')
        .add('page', 'Parabolas', {
            files: [
                plot('parabolas.svg', [
                    { of: (x) => x * x - 3, label: 'y = x² - 3', colour: '#66a182' },
                    { of: (x) => -(x - 1) * (x - 1) + 4, label: 'y = -(x - 1)² + 4', colour: '#8d6a9f' },
                ]),
            ],
            content:
                p('Throw a ball: it draws a parabola. Its zeros are found with') +
                p('\\[ x_{1,2} = \\frac{-b \\pm \\sqrt{b^2 - 4ac}}{2a} \\]') +
                picture('parabolas.svg', 'Two parabolas on squared paper') +
                p('When \\(b^2 - 4ac < 0\\) there are none: the curve never touches the axis.'),
        })
        .add('lesson', 'Completing the square, step by step', { settings: { grade: 20, duedate: now() - 2 * day } })
        .in('')
        .add('page', 'How fast, right now?', {
            content:
                p('A train covers 120 km in an hour. But how fast is it when it passes you? Take a shorter and shorter time:') +
                p("\\[ f'(x) = \\lim_{h \\to 0} \\frac{f(x+h) - f(x)}{h} \\]") +
                p(`Try it with \\(f(x) = x^2\\), from ${to('Parabolas')}.`),
        })
        .add('assign', 'Problem set 3', {
            ...automatic,
            settings: { grade: 20, duedate: now() + 8 * day },
            groupmode: GroupMode.visible,
        })
        .in('')
        .add('glossary', 'Words of change')
        .in('');
}

/**
 * Unlike the other courses this one is kept in a variable, because its chapters come from a list.
 * It began 130 days ago and ends in 20, so the student is near the end of 150 days.
 */
export function navigation(site: SiteState): void {
    const course = newCourse(site, 4, 'NAV', 'Finding the way: a history of navigation', {
        category: 4,
        summary: p('Stars, strings, clocks and satellites: how people knew where they were.'),
        picture: cover('compass'),
        startdate: now() - 130 * day,
        enddate: now() + 20 * day,
        formatOptions: { hiddensections: 1, coursedisplay: CourseDisplay.multiPage },
    })
        .in('')
        .add('forum', 'Announcements', news)
        .add('label', 'Welcome aboard', {
            ...none,
            showIntro: true,
            intro: p('One chapter a week. Open a chapter to see what is in it.'),
        });
    // Name of the section, title of the page, and a text that serves twice: as the summary of the
    // section and as the opening of the page. The first two titles are also looked up by
    // progress(), where a changed title would no longer match and the page would lose its
    // completed state without an error.
    const chapters: [string, string, string][] = [
        [
            'By the stars',
            'Star paths of the Pacific',
            'Long before anyone had a compass, sailors crossed the largest ocean by the rising points of stars, by swell and by birds.',
        ],
        [
            'The needle',
            'A stone that points south',
            'In China a spoon of lodestone turned on a plate of bronze. Its handle pointed south.',
        ],
        [
            'The height of the sun',
            'Astrolabe and kamal',
            'A knotted string held between the teeth tells how far north you are, if you know your stars.',
        ],
        [
            'The clock',
            'The problem of longitude',
            'The earth turns by 15 degrees an hour. So whoever knows the time at home, and the time here, knows how far they have come.',
        ],
        [
            'The satellite',
            'Four clocks in the sky',
            'A receiver listens to at least four satellites, compares their clocks, and draws the only point that fits.',
        ],
    ];
    // Each round opens one section and puts a page and a forum into it, so five chapters give ten
    // activities. The first forum is called 'Talk about: Star paths of the Pacific'. The result of
    // the chain is dropped, so this relies on in() and add() changing the course itself.
    for (const [chapter, title, text] of chapters) {
        course
            .in(chapter, { summary: p(text) })
            .add('page', title, {
                content: p(text) + h('Think about it') + p('What would go wrong first, and how would you notice?'),
            })
            .add('forum', `Talk about: ${title}`);
    }
    // An add() goes into the section opened last, so after the loop the workshop lands in 'The
    // satellite'. Placed before the loop, it would join the announcements in the first section.
    course.add('workshop', 'Build your own instrument', { settings: { grade: 80, duedate: now() + 15 * day } });
}

export function laboratory(site: SiteState): void {
    // A course in the format 'singleactivity' consists of one activity, and activitytype names its
    // kind. It has to agree with the first argument of add() below: if the page became a quiz,
    // both would have to change. An enddate of 0 means that the course has no end.
    newCourse(site, 5, 'LAB', 'Safe in the laboratory', {
        category: 2,
        format: 'singleactivity',
        summary: p('One page that everyone reads before the first experiment.'),
        picture: cover('laboratory'),
        formatOptions: { activitytype: 'page' },
        startdate: now() - 200 * day,
        enddate: 0,
    })
        .in('')
        .add('page', 'Safe in the laboratory', {
            files: [safetySigns],
            content:
                p('Ten minutes that protect your eyes for the rest of your life.') +
                picture('safety-signs.svg', 'Four signs: flammable, corrosive, wear goggles, wash your hands') +
                steps(
                    'Tie back long hair. Wear goggles, also when <em>you</em> are finished but others are not.',
                    'Read the label twice: when you take a bottle, and when you put it back.',
                    'Acid into water, never water into acid.',
                    'Something spilt? Say it at once. Nobody is ever told off for that here.',
                ) +
                p('Mark this page as complete when you have read it. Only then may you take part.'),
        });
}

export function photography(site: SiteState): void {
    // The social format is built around one forum, which is why 'Club wall' has the type 'social'
    // rather than that of an ordinary forum; numdiscussions sets how many discussions are shown.
    // Completion is off for the course, and both activities spread none to match.
    newCourse(site, 6, 'PHOTO', 'Photography club', {
        category: 5,
        format: 'social',
        summary: p('Bring a camera, or the phone in your pocket. Thursdays after school.'),
        picture: cover('camera'),
        enableCompletion: false,
        enddate: 0,
        formatOptions: { numdiscussions: 10 },
    })
        .in('')
        .add('forum', 'Club wall', {
            ...none,
            settings: { type: 'social' },
            intro: p('Show what you saw this week.'),
            showIntro: true,
        })
        .add('page', 'What the aperture does', {
            ...none,
            files: [aperture],
            content:
                p('A small number is a large hole: much light, and only what you focus on is sharp.') +
                picture('aperture.svg', 'Four apertures, from wide open to almost closed'),
        });
}

export function german(site: SiteState): void {
    // Starts in 12 days, so this is the course that has not begun yet. Nobody but its teacher is
    // enrolled by memberships(); others join with the key. The summary tells that key to the
    // reader, so whoever changes one of the two has to change the other, or the text would lead to
    // a refused enrolment. The first section stays empty and the lessons begin with the second.
    newCourse(site, 7, 'GER-A1', both('German for beginners', 'Deutsch für den Anfang'), {
        category: 4,
        summary: p('Say hello, ask the way, order a cake. The enrolment key is on the notice board: <strong>moin</strong>.'),
        picture: cover('words'),
        startdate: now() + 12 * day,
        enrolment: [{ id: 71, type: 'self', name: 'Self enrolment', enabled: true, key: 'moin' }],
    })
        .in('')
        .in('Moin!')
        .add('page', 'Greetings', {
            content: table(
                ['Time', 'Say'],
                ['in the morning', 'Guten Morgen'],
                ['at noon', 'Mahlzeit'],
                ['always, in the north', 'Moin'],
            ),
        })
        .add('glossary', 'Our dictionary')
        .in('Wo ist der Bahnhof?')
        .add('page', 'Left, right, straight on', { content: items('links', 'rechts', 'geradeaus', 'Oh, ich bin falsch!') });
}

/**
 * The counterpart to the German course: self enrolment is open here too, but without a key, so
 * joining takes no more than the wish to. The number 81 follows the habit of these courses to
 * build such ids from the course number and a counter, which keeps them apart across the site.
 */
export function cooking(site: SiteState): void {
    newCourse(site, 8, 'COOK', 'One pot, nine countries', {
        category: 5,
        summary: p('Every week somebody cooks what they eat at home. Join whenever you like.'),
        picture: cover('kitchen'),
        enrolment: [{ id: 81, type: 'self', name: 'Self enrolment', enabled: true }],
    })
        .in('')
        .in('Jollof rice')
        .add('page', 'What to buy', { content: items('rice', 'tomatoes', 'red peppers', 'onions', 'thyme, bay leaves, courage') })
        .add('page', 'How to cook it', {
            content: steps(
                'Blend the tomatoes, peppers and onions.',
                'Fry the paste until the oil comes up.',
                'Add rice and stock, cover, and do not stir.',
            ),
        })
        .in('Pierogi')
        .add('page', 'Dough that does not tear', { content: p('Warm water, a spoon of oil, and half an hour of rest.') });
}

export function studying(site: SiteState): void {
    // Two ways in stand side by side: guest access for a look without enrolment, and self
    // enrolment without a key. The page 'Ask yourself' is the target of a link in the school rules
    // on the site home. If it is renamed here and not there, connectTexts() throws and the seeding
    // stops.
    newCourse(site, 9, 'STUDY', 'How to learn, and still sleep', {
        category: 1,
        summary: p('Open to everybody, also without enrolment.'),
        picture: cover('books'),
        enrolment: [
            { id: 91, type: 'guest', name: 'Guest access', enabled: true },
            { id: 92, type: 'self', name: 'Self enrolment', enabled: true },
        ],
    })
        .in('')
        .in('Four habits')
        .add('page', 'Ask yourself', {
            content: p('Close the book and say what was in it. It feels worse than reading again, and works better.'),
        })
        .add('page', 'A little every day', { content: p('Four times twenty minutes beat one long evening.') })
        .add('page', 'Sleep on it', { content: p('What you learnt today is sorted tonight.') });
}

export function staffRoom(site: SiteState): void {
    // Hidden as a whole by visible: false, not activity by activity. memberships() enrols two
    // teachers and no students, so the course stays out of reach for the student in both respects.
    // Completion is off, and the page says the same for itself.
    newCourse(site, 10, 'STAFF', 'Staff room', {
        category: 1,
        visible: false,
        summary: p('Only teachers see this course.'),
        picture: cover('staff'),
        enableCompletion: false,
    })
        .in('')
        .add('page', 'Who has the key to the boat shed?', { ...none, content: p('Jonas. Still.') });
}

/** One activity of every kind. */
export function workbench(site: SiteState): void {
    // Each of the 22 kinds appears once, sorted by what one does with it: read, talk, do, say.
    // Most carry no options and rely on what the course builder fills in for their kind, so a new
    // kind can be added with a single line. Where options are given, they supply what that
    // activity shows: a file, a link, a text or a highest grade. The times of high water in the
    // PDF repeat those of the tide table in the shore course, 09:24 and 10:11, and should change
    // together with it. The student is enrolled here.
    newCourse(site, 11, 'BENCH', 'The workbench: one of everything', {
        category: 1,
        summary: p('Not sure what a workshop is, or how a wiki feels? Try it here. Nothing you do in this course counts.'),
        picture: cover('staff'),
        enddate: 0,
        formatOptions: { hiddensections: 0, coursedisplay: CourseDisplay.singlePage },
    })
        .in('')
        .in('To read')
        .add('page', 'A page', { content: p('Text, pictures, sound and film on one page.') })
        .add('book', 'A book')
        .add('resource', 'A file', {
            files: [
                pdf('tide-calendar.pdf', 'Tide calendar', [
                    'Saturday: high water at 09:24',
                    'Sunday: high water at 10:11',
                    'Bring boots.',
                ]),
            ],
        })
        .add('folder', 'A folder', {
            files: [
                pdf('packing list.pdf', 'Packing list', ['Boots', 'Warm jacket', 'Pencil']),
                {
                    name: 'notes.txt',
                    mimetype: 'text/plain',
                    content: Buffer.from('The boat shed is open until five.\n'),
                    folder: '/more/',
                },
            ],
        })
        .add('url', 'A link', { content: 'https://example.org/' })
        .add('label', 'A label', {
            ...none,
            showIntro: true,
            intro: p('A label is text between the activities, <strong>like this</strong>.'),
        })
        .add('imscp', 'A content package')
        .in('To talk')
        .add('forum', 'A forum')
        .add('chat', 'A chat')
        .add('wiki', 'A wiki')
        .add('glossary', 'A glossary')
        .add('data', 'A database')
        .in('To do')
        .add('assign', 'An assignment', { settings: { grade: 100 } })
        .add('quiz', 'A quiz', { ...automatic, settings: { grade: 10 } })
        .add('lesson', 'A lesson', { settings: { grade: 10 } })
        .add('workshop', 'A workshop', { settings: { grade: 80 } })
        .add('h5pactivity', 'An interactive exercise', { settings: { grade: 10 } })
        .add('scorm', 'A course package', { settings: { grade: 100 } })
        .add('lti', 'A tool from elsewhere')
        .in('To say')
        .add('choice', 'A choice')
        .add('feedback', 'A feedback form')
        .add('survey', 'A survey');
}
