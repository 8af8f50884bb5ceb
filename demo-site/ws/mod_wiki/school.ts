/*
 * Fills the wikis of the demo school with pages. The activities are added first, since the inner
 * helper looks them up by name; it then opens the subwiki of a place and appends pages to the list
 * that the web service functions read. The pages about the harbour come from a table, the few
 * others are given where they are written.
 */
import { GroupMode } from '../../../src/core/course/providers/groups-constants.ts';
import { postcard } from '../../school/drawings.ts';
import type { School } from '../../school/build.ts';
import { items, p } from '../../school/text.ts';
import { day, hour, now } from '../../state.ts';
import { fileArea, openSubwiki, pagesOf } from './wikis.ts';

/**
 * Used twice, for the image address in the first page and for the stored file, so that both carry
 * the same name.
 */
const photo = postcard(2);

/**
 * The order matters, as the position of a page sets its age. 'Seals' and 'Tide table' are linked
 * but not in the table, so show turns them into links for creating a page.
 */
const harbour: [title: string, source: string, tags?: string[]][] = [
    [
        'The harbour',
        `${p('Everything that this class knows about the harbour. Add what is missing: a slanted word is a page that nobody has written yet.')}
<h1>What lives here</h1>
${p('Between the stones of the [[Old pier]] sit [[Limpets]] and [[Mussels]]. In winter the [[Seals]] come in.')}
<p><img src="@@PLUGINFILE@@/${photo.name}" alt="The harbour in the morning" class="img-fluid"></p>
<h2>Birds</h2>
${p('Mostly gulls. See [[Gulls and how to tell them apart]].')}
<h1>When to go</h1>
${p('Two hours before low water, which the [[Tide table]] tells.')}`,
        ['shore'],
    ],
    ['Old pier', p('Built in 1874, and never finished. Back to [[The harbour]].')],
    [
        'Limpets',
        `${p('They come home to the same spot after each tide.')}${items('Do not pull them off.', 'Count them instead.')}`,
    ],
    ['Mussels', p('One filters 25 litres a day.')],
    [
        'Gulls and how to tell them apart',
        `<h1>Herring gull</h1>${p('Pink legs, and an eye on your sandwich.')}<h1>Black-headed gull</h1>${p('Brown-headed, and only in summer.')}`,
    ],
    ['1874', p('The year in which the [[Old pier]] was begun.')],
    ['Émile, the ferryman', p('Ask him about the fog of 1962.')],
];

/** Fills the wikis of the school: two for all, one for groups, one for each learner, and one that nobody has begun. */
export function fillWikis(school: School): void {
    const { site } = school;
    const bench = school.course('BENCH');
    const student = school.user('student').id;
    const teacher = school.user('teacher').id;
    // The last of these gets no pages below, and therefore no subwiki. In the one for groups,
    // learners read every group's pages but write only in their own group.
    bench
        .in('To talk')
        .add('wiki', 'All about the harbour', {
            intro: p('What the whole class knows, written by all of you.'),
            settings: { firstpagetitle: 'The harbour' },
        })
        .add('wiki', 'A wiki for groups', {
            groupmode: GroupMode.visible,
            intro: p('Each group writes its own, and reads those of the others.'),
            settings: { firstpagetitle: 'Our plan' },
        })
        .add('wiki', 'A wiki for each learner', {
            intro: p('A notebook that only you and your teacher read.'),
            settings: { individual: true, firstpagetitle: 'My notebook' },
        })
        .add('wiki', 'A wiki that nobody has begun', { settings: { firstpagetitle: 'Recipes' } });

    const write = (activity: string, place: { group?: number; user?: number }, pages: typeof harbour, author = teacher) => {
        const module = school.activity(activity).id;
        const { group = 0, user = 0 } = place;
        const subwiki = openSubwiki(site, { module, group, user }, site.idFor('subwiki', module, group, user));
        pages.forEach(([title, source, tags], index) => {
            // Each page is a day older than the one before: the first is from 47 hours ago, the
            // seventh from 191 hours ago.
            const time = now() - (index + 2) * day + hour;
            const id = site.idFor('wiki page', subwiki.id, title);
            pagesOf(site).push({
                id,
                subwiki,
                title,
                source,
                version: 1,
                author,
                timecreated: time,
                timemodified: time,
                tags,
            });
        });

        return subwiki;
    };

    // The title has to equal that of the page written next, or no page would count as the first
    // one.
    school.activity('A wiki').settings = { firstpagetitle: 'A wiki' };
    write('A wiki', {}, [['A wiki', p('Try whatever you like here, such as a [[New page]].')]]);
    const { name: filename, ...file } = photo;
    // The pages are written first, because the file area contains the id of the subwiki that write
    // returns. show uses the same area for the text.
    site.addFile({ ...file, filename, filepath: '/', area: fileArea(write('All about the harbour', {}, harbour)) });

    // The same title in each group is no clash, as each group has its own subwiki.
    bench.course.groups.forEach(({ id, name }) =>
        write('A wiki for groups', { group: id }, [['Our plan', p(`The ${name} meets on Friday.`)]]),
    );
    // Here the learner is the author too, not the teacher as by default.
    write('A wiki for each learner', { user: student }, [['My notebook', p('What I still want to ask.')]], student);
}
