// The databases of the school: one that its teacher designed, one with the default look, and one that grew for years.
import { CompletionTracking } from '../../../src/core/course/constants.ts';
import type { School } from '../../school/build.ts';
import { postcard } from '../../school/drawings.ts';
import { day, hour, now, type Module } from '../../state.ts';
import { areaOf, type Content, type DataSettings, entriesOf, type Field } from './records.ts';

/**
 * Twelve fields, each of another type, so that this one database goes through every case of
 * reading and saving. Their order matters: fillSchool() lists the contents of an entry by
 * position, and the thumbnails are filed under place 1, the picture. The templates refer to fields
 * by name, so a renamed field has to be renamed in them as well. The zones are parted by \r\n and
 * the other options by \n, two forms that findFault() both splits.
 */
const PLANTS: DataSettings = {
    approval: true,
    manageapproved: true,
    comments: true,
    assessed: 1,
    scale: 10,
    fields: [
        { type: 'text', name: 'Name', required: true },
        { type: 'picture', name: 'Picture', param1: '480', param2: '', param3: '0' },
        { type: 'latlong', name: 'Place' },
        { type: 'menu', name: 'Zone', param1: 'Splash zone\r\nUpper shore\r\nMiddle shore\r\nLower shore' },
        { type: 'checkbox', name: 'Seen in', param1: 'Spring\nSummer\nAutumn\nWinter' },
        { type: 'number', name: 'Height (cm)' },
        { type: 'textarea', name: 'What it looks like' },
        { type: 'url', name: 'More about it', param1: '1', param2: '' },
        { type: 'date', name: 'Found on' },
        { type: 'radiobutton', name: 'Common?', param1: 'Common\nRare' },
        { type: 'multimenu', name: 'Good for', param1: 'Birds\nSnails\nPeople' },
        { type: 'file', name: 'Drawing', param3: '200000' },
    ],
    listtemplateheader:
        '<h3>What grows between the tides</h3>\n<table class="plants"><thead><tr><th>Picture</th><th>Plant</th><th>Place</th><th></th></tr></thead><tbody>',
    listtemplate:
        '<tr class="##approvalstatus##"><td>[[Picture]]</td><td><a href="##moreurl##"><strong>[[Name]]</strong></a><br>[[Zone]]<br><small>##user##, ##timeadded##</small></td><td>[[Place]]</td><td>##more## ##edit## ##delete## ##approve## ##disapprove##</td></tr>',
    listtemplatefooter: '</tbody></table>\n<p>Found another one? Add it!</p>',
    singletemplate:
        '<h2>[[Name]]</h2>\n[[Picture]]\n<p>##userpicture## ##user## added this on ##timeadded## and changed it on ##timemodified##. ##approvalstatus##</p>\n' +
        '<table><tbody><tr><th>Zone</th><td>[[Zone]]</td></tr><tr><th>Height</th><td>[[Height (cm)]] cm</td></tr><tr><th>Place</th><td>[[Place]]</td></tr><tr><th>Seen in</th><td>[[Seen in]]</td></tr>' +
        '<tr><th>Found on</th><td>[[Found on]]</td></tr><tr><th>How common</th><td>[[Common?]]</td></tr><tr><th>Good for</th><td>[[Good for]]</td></tr></tbody></table>\n' +
        '[[What it looks like]]\n<p>[[More about it]]</p>\n[[Drawing]]\n<p>##tags##</p>\n<p>##edit## ##delete## ##approve## ##disapprove## ##comments## ##delcheck## ##export##</p>',
    addtemplate:
        '<h3>Tell us what you found</h3>\n<p><label for="[[Name#id]]">What is it called?</label><br>[[Name]]</p>\n<p>Take a picture from above:</p>\n[[Picture]]\n' +
        '<table><tbody><tr><th>Zone</th><td>[[Zone]]</td></tr><tr><th>Height in cm</th><td>[[Height (cm)]]</td></tr></tbody></table>\n<p>Where did it grow?</p>\n[[Place]]\n' +
        '<p>When have you seen it?</p>\n[[Seen in]]\n<p>And when this one?</p>\n[[Found on]]\n<p>Is it common?</p>\n[[Common?]]\n<p>Who likes it?</p>\n[[Good for]]\n' +
        '<p>What does it look like?</p>\n[[What it looks like]]\n<p>Where can we read more?</p>\n[[More about it]]\n<p>Have you drawn it?</p>\n[[Drawing]]\n<p>##tags##</p>',
};

/**
 * What differs from plant to plant; fillSchool() works out the rest from the position in the list.
 * The last part is already in the stored form, with ## between the seasons.
 */
type Plant = [name: string, zone: string, height: number, place: [number, number] | undefined, look: string, seen: string];

/**
 * These go into the entries without the checks of save(), so zones and seasons have to be spelled
 * as in the options of PLANTS. Two rows are edge cases of the place: Glasswort has none, and Sea
 * aster lies at 0, 0, which is a real place and must not be taken for a missing one. The order
 * matters too, since approval, tags, dates and link texts depend on it.
 */
const plants: Plant[] = [
    [
        'Bladder wrack',
        'Middle shore',
        60,
        [54.2713, 8.8402],
        'Brown, with pairs of small balloons.',
        'Spring##Summer##Autumn##Winter',
    ],
    ['Sea lettuce', 'Upper shore', 25, [54.2706, 8.8391], 'As thin as paper, and as green as a lettuce.', 'Spring##Summer'],
    ['Sugar kelp', 'Lower shore', 180, [54.2689, 8.8377], 'One long blade that is crinkled in the middle.', 'Autumn##Winter'],
    ['Glasswort', 'Splash zone', 20, undefined, 'Looks like a tiny cactus without thorns.', 'Summer'],
    ['Sea aster', 'Splash zone', 70, [0, 0], 'Purple flowers with a yellow middle, until October.', 'Summer##Autumn'],
    [
        'Irish moss',
        'Lower shore',
        15,
        [54.2684, 8.8369],
        'Dark red, and blue when the sun shines on it under water.',
        'Spring##Autumn',
    ],
];

/**
 * The contents of a book are given in this order: title, author, kind, reason, link, date.
 */
const BOOKS: Field[] = [
    { type: 'text', name: 'Title', required: true },
    { type: 'text', name: 'Author' },
    { type: 'menu', name: 'Kind', param1: 'Novel\nStory\nPoem\nFacts' },
    { type: 'textarea', name: 'Why read it?' },
    { type: 'url', name: 'Link', param1: '1' },
    { type: 'date', name: 'Read on' },
];

/**
 * The kind has to be one of the options in BOOKS. The reason is HTML, as a textarea stores it,
 * unlike the looks of the plants, which get their paragraph later.
 */
const books: [title: string, author: string, kind: string, why: string][] = [
    ['The Edge of the Sea', 'A. Marlow', 'Facts', '<p>You will never walk over a beach in the same way again.</p>'],
    ['Tide pools by night', 'Jorun Helde', 'Story', '<p>Short, and a little scary.</p>'],
    ['Salt', 'P. Okafor', 'Poem', '<p>I read one every morning on the bus.</p>'],
];

/**
 * No field is required here, and the contents that the loop at the end of fillSchool() makes
 * follow this order.
 */
const SHELLS: Field[] = [
    { type: 'text', name: 'Number' },
    { type: 'text', name: 'Shell' },
    { type: 'menu', name: 'Size', param1: 'Small\nMiddle\nLarge' },
    { type: 'latlong', name: 'Place' },
    { type: 'url', name: 'Link', param1: '1', param2: 'More' },
];

/**
 * As teachers write them who never saw what browsers make of it: what can be done stands beside the rows of a table, which the header
 * opens, and the form leaves out what the teacher fills in.
 */
const BOATS: DataSettings = {
    approval: true,
    fields: [
        { type: 'text', name: 'Boat', required: true },
        { type: 'text', name: 'Home harbour', required: true },
        { type: 'date', name: 'Checked on' },
        { type: 'textarea', name: 'Story' },
        { type: 'url', name: 'Link', param1: '1' },
    ],
    listtemplateheader:
        '<table border="1" class="boats"><tr><th>Boat</th><th>Home harbour</th><th>Checked on</th><th>Story</th><th>Link</th></tr>',
    listtemplate:
        '<tr><td><a href="[[Link]]">[[Boat]]</a></td><td>[[Home harbour]]</td><td>[[Checked on]]</td><td>[[Story]]</td><td>[[Link]]</td></tr>\n##more## ##edit## ##delete## ##approvalstatus##<br>',
    listtemplatefooter: '</table><p><em>Ask the harbour master before you go on board.</em></p>',
    addtemplate:
        '<table width="600"><tr><td align="right">Boat:</td><td>[[Boat]]</td></tr><tr><td align="right">The harbour that is written on its stern, or where people say that it comes from:</td><td>[[Home harbour]]</td></tr>' +
        '<tr><td align="right">Story:</td><td>[[Story]]</td></tr><tr><td align="right">Link:</td><td>[[Link]]</td></tr></table>',
};

/**
 * The second boat has an empty link, so its row shows what the template does with a link that
 * leads nowhere. The stories are HTML already.
 */
const boats: [name: string, harbour: string, story: string, link: string][] = [
    ['Seeschwalbe', 'Wremertief', '<p>She brings the mail, and takes children along who ask nicely.</p>', 'www.example.org/tern'],
    ['Trade Wind', 'Neuharlingersiel', '<p>A shrimper of 1957. Her engine is heard long before she is seen.</p>', ''],
];

/** How many shells there are. */
const SHELL_COUNT = 5000;

/**
 * Midnight UTC of a day in the past, as the text that a date field stores. Rounding down to whole
 * days is what makes it midnight: at 1000.5 days since 1970, utcDay(20) gives the start of day
 * 980. Without it, the search for a date, which compares with an exact midnight, would not find
 * the entry.
 */
const utcDay = (daysAgo: number): string => String(Math.floor(now() / day - daysAgo) * day);

/**
 * First adds three databases to the course, then fills them and one more, 'A database', which has
 * to be in the school before this runs. Activities are looked up by their names, so the names
 * given to add() and to activity() must stay the same.
 */
export function fillSchool(school: School): void {
    const { site } = school;
    school
        .course('SHORE')
        .in('Looking after it')
        .add('data', 'Plants of the shore', {
            intro: '<p>Whatever grows between the tides: photograph it, and leave it where it is.</p>',
            showIntro: false,
            settings: PLANTS as Module['settings'],
            completion: CompletionTracking.none,
        })
        .add('data', 'Every shell we found', {
            settings: { fields: SHELLS } as Module['settings'],
            completion: CompletionTracking.none,
        })
        .add('data', 'Boats that pass by', {
            settings: BOATS as Module['settings'],
            completion: CompletionTracking.none,
        });

    const student = school.user('student').id;
    // Filled at the first entry and kept for all that follow, in whichever database they are. The
    // list is thus that of the course of the first database that gets an entry.
    let learners: number[] = [];
    // Puts one entry into a database and gives its id. The contents are listed by the place of
    // their field, with undefined for a field that has none. The place of the entry itself decides
    // its author and its age.
    const add = (
        module: Module,
        place: number,
        contents: (Content | undefined)[],
        more: { approved?: boolean; tags?: string[] } = {},
    ) => {
        if (!learners.length) {
            // The student of the tests has no entries yet.
            learners = site
                .membersOf(module.course)
                .filter(({ role, user }) => role === 'student' && user !== student)
                .map(({ user }) => user);
        }
        const id = site.newId();
        // Entries lie three hours apart and get older down the list: place 0 is 3 hours old, place
        // 4 is 15 hours old.
        const time = now() - (place + 1) * 3 * hour;
        // Authors take turns: with three learners, places 0 to 3 go to the first, second, third
        // and first again. An undefined content leaves no key in the map, which save() tells apart
        // from a stored empty text. What is in more comes last, so its approved wins over the true
        // above it.
        entriesOf(site, module).push({
            id,
            user: learners[place % learners.length],
            group: 0,
            timecreated: time,
            timemodified: time,
            approved: true,
            contents: new Map(contents.flatMap((content, index) => (content ? [[index, content]] : []))),
            ...more,
        });

        // Needed by callers that file pictures, since the area of a file is made from the id of
        // its entry.
        return id;
    };

    const garden = school.activity('Plants of the shore');
    plants.forEach(([name, zone, height, at, look, seen], index) => {
        // Each plant gets a number of its own for its card. The name of the card is used twice
        // below, as the content of the field and as the name of the file, and the two have to
        // agree.
        const card = postcard(index + 3);
        // One content for each field of PLANTS, in the same order. A plant without a place gives
        // undefined, while 0, 0 is stored as two texts. Every other plant has a link without a
        // text. The first plant has the date '0', the very start of 1970, and the second was found
        // 9 days ago. Plants 0 and 3 are rare and the others common. Nobody has a drawing.
        const contents: (Content | undefined)[] = [
            [name],
            [card.name, `${name} at low tide`],
            at && [String(at[0]), String(at[1])],
            [zone],
            [seen],
            [String(height)],
            [`<p>${look}</p>`, '1'],
            ['https://example.org/plants', index % 2 ? 'A page about it' : ''],
            [index ? utcDay(index * 9) : '0'],
            [index % 3 ? 'Common' : 'Rare'],
            ['Snails##Birds'],
            undefined,
        ];
        // Only the second plant, Sea lettuce, still waits for approval. The first, third and fifth
        // have a tag; the others have no tags key at all.
        const id = add(garden, index, contents, { approved: index !== 1, ...(index % 2 ? {} : { tags: ['shore'] }) });
        // The picture and its thumbnail have the same content, as after enter(). The 1 in the area
        // is the place of the picture field.
        for (const filename of [card.name, `thumb_${card.name}`]) {
            site.addFile({
                area: areaOf(garden, id, 1),
                filepath: '/',
                filename,
                mimetype: card.mimetype,
                content: card.content,
            });
        }
    });

    const library = school.activity('A database');
    // Replaces the settings of the activity as a whole. There is a header and a footer but no
    // template for the entries between them, so these keep the default look.
    library.settings = {
        fields: BOOKS,
        // Around the default look.
        listtemplateheader: '<h3>Books for a day at the sea</h3>',
        listtemplatefooter: '<p>All of them stand in the library.</p>',
    } as Module['settings'];
    // The '1' beside the reason is the second column of a textarea, as with the plants and boats.
    // The books were read today, 20 and 40 days ago.
    books.forEach(([title, author, kind, why], index) =>
        add(library, index, [[title], [author], [kind], [why, '1'], ['https://example.org/books'], [utcDay(index * 20)]]),
    );

    const harbour = school.activity('Boats that pass by');
    // No boat has a date, so that field is absent from the entry. The missing link of the second
    // one is different: it is stored, as an empty text.
    boats.forEach(([name, home, story, link], index) => add(harbour, index, [[name], [home], undefined, [story, '1'], [link]]));

    const shells = school.activity('Every shell we found');
    const kinds = ['Cockle', 'Razor', 'Whelk', 'Periwinkle', 'Mussel', 'Limpet', 'Oyster'];
    for (let index = 0; index < SHELL_COUNT; index++) {
        // Steps of 5 through seven kinds give 0, 5, 3, 1, 6, 4, 2. As 5 and 7 have no common
        // divisor, all kinds turn up before one comes again, and neighbours in the list differ.
        const kind = kinds[(index * 5) % kinds.length];
        // Numbers run down while entries get older: the newest shell is No. 5000, and No. 1 is
        // 15000 hours old, which is 625 days. Everything follows from the index, so each run makes
        // the same contents. Latitudes go from 54.0000 to 54.2967 and longitudes from 8.0000 to
        // 8.6900, with four decimals so that all texts have the same form.
        add(shells, index, [
            [`No. ${SHELL_COUNT - index}`],
            [kind],
            [['Small', 'Middle', 'Large'][index % 3]],
            [(54 + (index % 90) / 300).toFixed(4), (8 + (index % 70) / 100).toFixed(4)],
            [`https://example.org/shells/${kind.toLowerCase()}`],
        ]);
    }
}
