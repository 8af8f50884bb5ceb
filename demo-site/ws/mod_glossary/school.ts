// The glossaries of the school: one that a class writes, one for a language, and one that nobody can read from end to end.
import { CompletionTracking } from '../../../src/core/course/constants.ts';
import type { Attachment, School } from '../../school/build.ts';
import { pdf } from '../../school/documents.ts';
import { postcard } from '../../school/drawings.ts';
import { p } from '../../school/text.ts';
import { day, hour, now, type Module } from '../../state.ts';
import { areaOf, entriesOf, type Entry, type GlossarySettings } from './entries.ts';

/** Below the ids that the site gives to what is written later. */
const FIRST_ID = 5_000_000;
/**
 * As many words as the four lists below can form, 15 × 10 × 5 × 4 = 3000, so no concept comes
 * twice.
 */
const WORD_COUNT = 3000;

const COAST: GlossarySettings = {
    displayformat: 'fullwithauthor',
    categories: ['Water', 'Land', 'Boats and people'],
    allowcomments: true,
    usedynalink: true,
    assessed: 1,
    scale: 10,
};

/**
 * Without categories the entry gets an empty list. What stands in more is spread last in fill, so
 * it wins over the usual values, as the aliases of Groyne do over the empty list.
 */
type Word = [concept: string, definition: string, categories?: number[], more?: Partial<Entry>];

const photo = postcard(4);

/**
 * Groyne has to stay second: fillSchool takes entries[1] for the files, and its definition shows
 * the photo that is stored there.
 */
const coast: Word[] = [
    ['Ebb', p('The water goes out, for some six hours. The opposite is the <strong>flood</strong>.'), [0], { tags: ['shore'] }],
    [
        'Groyne',
        `${p('A row of posts or stones that runs into the sea, so that the current does not carry the sand away.')}<p><img src="@@PLUGINFILE@@/${photo.name}" alt="Groynes at low tide"></p>`,
        [1, 2],
        { aliases: ['breakwater'] },
    ],
    ['Neap tide', p('A small tide: sun and moon pull at right angles to each other.'), [0]],
    ['Spring tide', p('A high tide that comes at new and full moon. It has nothing to do with the season.'), [0]],
    ['Fetch', p('How far the wind has blown over open water. The longer the fetch, the higher the waves.'), [0]],
    ['Salt marsh', p('Land that the sea covers only now and then. What grows there can stand salt.'), [1], { tags: ['shore'] }],
    ['Slipway', p('A slope on which boats are let into the water.'), [2]],
    ['Émile’s fog', p('What the ferryman calls a fog in which he cannot see his own feet.'), [2]],
    ['Knot', p('One nautical mile an hour. Also a bird.')],
];

const change: Word[] = [
    ['Slope', p('How many steps up for one step to the right: \\(m = \\frac{\\Delta y}{\\Delta x}\\).')],
    ['Derivative', p("The slope at one point: \\[ f'(x) = \\lim_{h \\to 0} \\frac{f(x+h) - f(x)}{h} \\]")],
    ['Vertex', p('The point where a parabola turns.')],
];

const german: Word[] = [
    ['der Bahnhof', p('the station')],
    ['der Fahrplan', p('the timetable')],
    ['die Brücke', p('the bridge')],
    ['Entschuldigung!', p('Excuse me!')],
];

/**
 * The sizes given to pick in fillSchool are the products of the lengths before each list: 1, 15,
 * 150 and 750. A word more or less in FIRST, SECOND or THIRD means new sizes and a new WORD_COUNT.
 */
const FIRST = ['Aft', 'Bow', 'Cape', 'Deep', 'Ebb', 'Fog', 'Gale', 'Hull', 'Ice', 'Jib', 'Keel', 'Lee', 'Mast', 'Net', 'Oar'];
const SECOND = ['anchor', 'board', 'current', 'drift', 'eddy', 'foam', 'guard', 'haul', 'island', 'knot'];
const THIRD = ['at dawn', 'by day', 'close in', 'down south', 'far out'];
const FOURTH = ['', ', calm', ', rough', ', old style'];

/** A word in a text, as the site links it to what its glossary says. */
const linkWord = (module: Module, { id, concept }: Entry): string =>
    `<a href="@@SITE@@/mod/glossary/showentry.php?eid=${id}&amp;displayformat=-1" title="${module.name}: ${concept}" ` +
    `class="glossary autolink concept glossaryid${module.instance}">${concept.toLowerCase()}</a>`;

/**
 * The new glossary must be added before the last fill looks it up by name; the other activities
 * named here have to be in the school already.
 */
export function fillSchool(school: School): void {
    const { site } = school;
    school
        .course('BENCH')
        .in('To talk')
        .add('glossary', 'Every word of the sea', {
            intro: p('Collected by sailors since 1874.'),
            settings: { displayformat: 'encyclopedia', categories: ['Heard', 'Read'], readonly: true } as Module['settings'],
            completion: CompletionTracking.none,
        });

    // One count runs through all four glossaries, so that no two of these entries share an id. The
    // nine coast words take 5000000 to 5000008, and the next glossary starts at 5000009.
    let nextId = FIRST_ID;
    const fill = (name: string, words: Word[], settings: GlossarySettings = {}) => {
        const module = school.activity(name);
        module.settings = { ...module.settings, ...settings };
        // Up to twelve members take turns as authors, without the student, so none of these
        // entries is the student's own. At least one other member is needed to read a user from.
        const learners = site
            .membersOf(module.course)
            .filter(({ user }) => user !== school.user('student').id)
            .slice(0, 12);
        const entries = entriesOf(site, module);
        words.forEach(([concept, definition, categories = [], more], index) => {
            // The first word is two days old and each later one an hour older, so index 3 was
            // written 51 hours ago. Indexes 0, 4, 8 and so on were changed one day after they were
            // written.
            const time = now() - 2 * day - index * hour;
            entries.push({
                id: nextId++,
                user: learners[index % learners.length].user,
                concept,
                definition,
                timecreated: time,
                // Some were mended later.
                timemodified: time + (index % 4 ? 0 : day),
                approved: true,
                categories,
                aliases: [],
                usedynalink: false,
                casesensitive: false,
                fullmatch: false,
                ...more,
            });
        });

        return { module, entries };
    };

    const { module, entries } = fill('A glossary', coast, COAST);
    // The files go to the second entry. The photo must be in the entry area, as the definition
    // refers to it there.
    const add = (place: 'entry' | 'attachment', { name, mimetype, content }: Attachment) =>
        site.addFile({ area: areaOf(module, entries[1].id, place), filepath: '/', filename: name, mimetype, content });
    add('entry', photo);
    add('attachment', postcard(5));
    add('attachment', pdf('groynes.pdf', 'Groynes of our beach', ['North of the pier: 12', 'South of the pier: 7']));
    school.activity('A page').content += p(`At the ${linkWord(module, entries[1])} you may find a starfish.`);
    fill('Words of change', change, { displayformat: 'faq', browsemodes: ['letter'], allowduplicatedentries: true });
    fill('Our dictionary', german, { approval: true });

    // Counts like an odometer: FIRST moves at each step, SECOND every 15, THIRD every 150, FOURTH
    // every 750. Index 16 gives 'Bow board at dawn', index 751 'Bow anchor at dawn, calm'.
    const sea = Array.from({ length: WORD_COUNT }, (_, index): Word => {
        const pick = (words: string[], size: number) => words[Math.floor(index / size) % words.length];
        const concept = `${pick(FIRST, 1)} ${pick(SECOND, 15)} ${pick(THIRD, 150)}${pick(FOURTH, 750)}`;

        // Every third word has no category; the others fall in turn under 0 and 1, Heard and Read.
        return [concept, p(`What the crew of boat no. ${index + 1} calls it.`), index % 3 === 2 ? [] : [index % 3]];
    });
    fill('Every word of the sea', sea);
}
