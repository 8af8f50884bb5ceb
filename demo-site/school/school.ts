/*
 * Fills a new site with a school, in an order set by what depends on what. Settings, categories
 * and people come first, then the courses, one function for each, and only then the enrolments,
 * which need users and courses to exist. The parts may add their own content next, the collector's
 * account gets its collection, and the student's progress is laid over the finished activities.
 * Links are resolved near the end, because a text may name an activity of a later course. The
 * steps share one SiteState and are tied together by fixed ids and by activity names.
 */
import { demoAccounts } from '../accounts.ts';
import { CompletionState, CompletionTracking } from '../../src/core/course/constants.ts';
import { day, now, siteHomeId, type SiteState } from '../state.ts';
import { parts } from '../parts.ts';
import { newCourse, School } from './build.ts';
import { collection } from './collector.ts';
import { cover } from './drawings.ts';
import { addPerson } from './people.ts';
import { shore } from './shore.ts';
import { cooking, german, laboratory, mathematics, navigation, photography, staffRoom, studying, workbench } from './subjects.ts';
import { both, items, p, to } from './text.ts';

/** Settings that the app reads after login. */
const settings: Record<string, string> = {
    sitename: 'Tidewater School',
    // The site home shows the news, the categories and the course search.
    frontpageloggedin: '0,2,7',
    newsitems: '3',
    numsections: '1',
    tool_mobile_disabledfeatures: '',
    tool_mobile_forcelogout: '0',
    tool_mobile_customlangstrings: '',
    tool_mobile_custommenuitems: [
        'School menu|https://example.org/menu|inappbrowser|en|restaurant',
        'Speiseplan|https://example.org/menu|inappbrowser|de|restaurant',
        'Bus times|https://example.org/bus|browser||bus',
        'House rules|@@SITE@@/user/policy.php|embedded||document',
    ].join('\n'),
    sitepolicy: '@@SITE@@/user/policy.php',
    tool_mobile_apppolicy: '',
    enablecompletion: '1',
    commentsperpage: '15',
    calendar_lookahead: '21',
    calendar_startwday: '1',
    calendar_site_timeformat: '0',
    calendar_adminseesall: '0',
    core_admin_coursecolor1: '#17607a',
    core_admin_coursecolor2: '#2d6a4f',
    core_admin_coursecolor3: '#8a5a00',
    core_admin_coursecolor4: '#a03030',
    core_admin_coursecolor5: '#5b4b8a',
    core_admin_coursecolor6: '#2b5c8a',
    core_admin_coursecolor7: '#7a4a2b',
    core_admin_coursecolor8: '#3a6b35',
    core_admin_coursecolor9: '#8a2b5c',
    core_admin_coursecolor10: '#444b55',
};

/**
 * Id, name, description and parent. A parent of 0 puts the category at the top; Mathematics sits
 * under 2 and Archive under 1. Courses refer to these ids in their category option, so a changed
 * id must be changed there too.
 */
const categories: [number, string, string, number][] = [
    [1, 'School life', 'What everybody needs.', 0],
    [2, both('Sciences', 'Naturwissenschaften'), 'Look, measure, wonder.', 0],
    [3, 'Mathematics', '', 2],
    [4, 'Languages and history', '', 0],
    [5, 'Clubs', 'After school, for fun.', 0],
    [6, 'Archive', '', 1],
];

/**
 * Name, city and country code. The position decides the id and the username, so add new entries at
 * the end: an insertion higher up would shift everyone below it, and with them the group members
 * that the mathematics course lists by id.
 */
const classmates: [string, string, string][] = [
    ['Mateo Quispe', 'Cusco', 'PE'],
    ['Yuki Tanabe', 'Sendai', 'JP'],
    ['Zofia Wrońska', 'Gdańsk', 'PL'],
    ['Tariq Haddad', 'Amman', 'JO'],
    ['Leilani Kahale', 'Hilo', 'US'],
    ['Arjun Menon', 'Kochi', 'IN'],
    ['Siobhán Ní Bhriain', 'Galway', 'IE'],
    ['Thandiwe Mokoena', 'Durban', 'ZA'],
    ['Élodie Marchand', 'Brest', 'FR'],
    ['Nguyễn Minh Anh', 'Huế', 'VN'],
    ['Mehmet Aydın', 'Trabzon', 'TR'],
    ['Freya Sørensen', 'Esbjerg', 'DK'],
    ['Li Wenjing', 'Qingdao', 'CN'],
    ['Rui Tavares', 'Porto', 'PT'],
    ['נועה לוי', 'Haifa', 'IL'],
    ['ليلى منصور', 'Alexandria', 'EG'],
    ['Kwame Boateng', 'Tema', 'GH'],
    ['Anahera Ngata', 'Gisborne', 'NZ'],
    ['Oksana Kovalenko', 'Odesa', 'UA'],
    ['Björk Jónsdóttir', 'Akureyri', 'IS'],
    ['Camila Restrepo', 'Cartagena', 'CO'],
    ['Fatou Diop', 'Dakar', 'SN'],
    ['Giulia Bellandi', 'Trieste', 'IT'],
    ['Samuel Oyelaran', 'Ibadan', 'NG'],
];

/**
 * The order of the calls matters as well as the ids, because memberships() picks the people out of
 * the user map by position. A new person between these lines would shift the roles there.
 */
function people(site: SiteState): void {
    addPerson(site, 1, 'guest', 'Guest User');
    addPerson(site, 2, demoAccounts.student.username, 'Amara Okafor', {
        city: 'Tidewater',
        description: p('Year 9. I like tide pools, chess, and toast.'),
        interests: 'marine life, chess',
        customFields: new Map([['pronouns', 'she/her']]),
    });
    addPerson(site, 3, demoAccounts.teacher.username, 'Jonas Lindqvist', {
        description: p('Biology and mathematics. My door is open on Tuesdays.'),
        phone1: '+44 1632 960123',
        country: 'SE',
        city: 'Visby',
    });
    addPerson(site, 4, demoAccounts.collector.username, 'Dewi Pritchard', { lastaccess: now() - 3600 });
    // This account and the next three each turn round one flag that addPerson() sets for a
    // finished account, so each stands for one state of its own at login. The last one also has
    // German as its language.
    addPerson(site, 5, demoAccounts.newpassword.username, 'Hanna Virtanen', { mustChangePassword: true });
    addPerson(site, 6, demoAccounts.nopolicy.username, 'Ivo Petrov', { policyAgreed: false });
    addPerson(site, 7, demoAccounts.halfway.username, 'Marisol Vega', { complete: false });
    addPerson(site, 8, demoAccounts.unconfirmed.username, 'Noah Fischer', { confirmed: false, lang: 'de' });
    addPerson(site, 9, 'imani', 'Imani Wanjiru', { description: p('Languages and history.'), country: 'KE', city: 'Mombasa' });
    // The 24 classmates get the ids 11 to 34 and the usernames member1 to member24. Index 0
    // becomes id 11 and member1; id 10 stays free.
    classmates.forEach(([name, city, country], index) =>
        addPerson(site, 11 + index, `member${index + 1}`, name, { city, country }),
    );
}

/**
 * The site home is built like a course, under the id siteHomeId, but in the format 'site', outside
 * the categories and without any way to enrol. Its rules page links to 'Ask yourself' in a course
 * that is built later, which works because links are resolved after all courses exist.
 */
function siteHome(site: SiteState): void {
    newCourse(site, siteHomeId, 'Tidewater', 'Tidewater School', {
        format: 'site',
        category: 0,
        summary: p('A small school between harbour and hills.'),
        picture: cover('shore'),
        enableCompletion: false,
        enrolment: [],
        enddate: 0,
        blocks: [{ id: 11, name: 'html', title: 'Office', content: p('Monday to Friday, 8:00 to 14:00<br>+44 1632 960100') }],
    })
        .in('')
        .add('forum', 'School news', { completion: CompletionTracking.none, settings: { type: 'news' } })
        .in('Welcome', {
            summary: p(
                both(
                    'Welcome to Tidewater School. Find your courses on the dashboard, or <a href="@@SITE@@/course/">see what else there is</a>.',
                    'Willkommen an der Tidewater School. Deine Kurse findest du auf der Übersicht; oder <a href="@@SITE@@/course/">sieh nach, was es noch gibt</a>.',
                ),
            ),
        })
        .add('page', 'School rules', {
            completion: CompletionTracking.none,
            content:
                items('Be kind.', 'Be on time.', 'Phones are for learning, lunch is for talking.') +
                p(`New here? Read ${to('Ask yourself')}.`),
        });
}

function memberships(site: SiteState): void {
    // Spreads the last visits so that they differ: five hours back for each course number and a
    // minute for each user number. Course 2 and user 3 give 10 hours and 3 minutes ago. Courses
    // above 4 give 0 instead of a time.
    const seen = (course: number, user: number): number => (course > 4 ? 0 : now() - course * 5 * 3600 - user * 60);
    // A map keeps the order of insertion, so the keys come out as people() added them: guest 1,
    // student 2, teacher 3, and so on. The gaps skip the guest, the collector and the unconfirmed
    // account, who are not enrolled here.
    const [, student, teacher, , newPassword, noPolicy, halfway, , imani] = [...site.users.keys()];
    for (const course of [2, 3, 4, 5, 6, 11]) {
        site.enrol(teacher, course, 'teacher', seen(course, teacher));
        for (const user of [student, newPassword, noPolicy, halfway]) {
            site.enrol(user, course, 'student', seen(course, user));
        }
        // Leaves out every fifth classmate, and different ones in neighbouring courses. In course
        // 2 the indexes 3, 8, 13, 18 and 23 give a remainder of 0, which stops the && before the
        // enrolment.
        classmates.forEach((_, index) => (index + course) % 5 && site.enrol(11 + index, course, 'student', seen(course, index)));
    }
    // Courses 7, 8 and 9 get a teacher here but no students, so the student meets them from
    // outside, with their own ways to enrol.
    for (const course of [4, 7, 8, 9, 10]) {
        site.enrol(imani, course, 'teacher');
    }
    site.enrol(teacher, 10, 'teacher');
    site.favourites.add(`${student}:2`);
}

/** The student is some way into the courses. */
function progress(site: SiteState): void {
    // The keys are activity names and must match the courses letter for letter. A name that
    // matches nothing is passed over without an error, so renaming an activity quietly loses its
    // progress.
    const done: Record<string, number> = {
        'How this course works': CompletionState.complete,
        'Why there are tides': CompletionState.complete,
        'Straight lines': CompletionState.complete,
        'Five lines, five questions': CompletionState.completePass,
        'Do you know the tides?': CompletionState.completeFail,
        'Star paths of the Pacific': CompletionState.complete,
        'A stone that points south': CompletionState.complete,
    };
    for (const module of site.modules.values()) {
        // Object.hasOwn keeps an activity with a name such as 'constructor' from matching
        // something that the object inherits.
        if (Object.hasOwn(done, module.name)) {
            site.setCompletion(2, module.id, done[module.name], 0, now() - 4 * day);
        }
    }
}

/** Turns the names of activities in links into their addresses. */
function connectTexts(site: SiteState): void {
    // Names are not unique across courses: 'Announcements' occurs in several. The last module
    // added wins, so only an activity with a name of its own makes a dependable target.
    const byName = new Map([...site.modules.values()].map((module) => [module.name, module]));
    for (const module of site.modules.values()) {
        // The name runs up to the next @, so it cannot contain one itself. Only the content of
        // modules is searched; a link placed in an intro or in the summary of a section would keep
        // its marker.
        module.content = module.content.replace(/@@TO:([^@]+)@@/g, (_, name: string) => {
            const target = byName.get(name);
            if (!target) {
                // Stops the seeding, so a misspelt or renamed target shows at once instead of as a
                // dead link.
                throw new Error(`A text links to '${name}', which does not exist.`);
            }

            return `@@SITE@@/mod/${target.modname}/view.php?id=${target.id}`;
        });
    }
}

/** Fills a new site with a small school. */
export function seedSchool(site: SiteState): void {
    Object.entries(settings).forEach(([name, value]) => site.config.set(name, value));
    categories.forEach(([id, name, description, parent]) =>
        site.categories.set(id, { id, name, description: p(description), parent }),
    );
    people(site);
    siteHome(site);
    shore(site);
    mathematics(site);
    navigation(site);
    laboratory(site);
    photography(site);
    german(site);
    cooking(site);
    studying(site);
    staffRoom(site);
    workbench(site);
    memberships(site);
    const school = new School(site);
    // A part without a school function is skipped. This runs before connectTexts(), so activities
    // that a part adds to the site's modules can hold links and be linked to.
    Object.values(parts).forEach((part) => part.school?.(school));
    // The account must exist by now: the exclamation mark only quiets the type check, and people()
    // is what creates it.
    collection(site, site.userByName(demoAccounts.collector.username)!);
    progress(site);
    connectTexts(site);
    site.dashboard.push(
        { id: 1, name: 'myoverview', title: 'Course overview', content: '' },
        { id: 2, name: 'timeline', title: 'Timeline', content: '' },
    );
}
