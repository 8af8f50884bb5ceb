/*
 * Seeds a site with blog entries and answers the calls that list and view them. Seeding pushes the
 * entries into a per-site store and sorts them once; the listing reads the same array, drops what
 * the user may not see or did not ask for, cuts out one page and adds the remaining fields of the
 * answer. Pictures and attachments lie outside the entries, in file areas named by entry id, so an
 * entry and its files meet only through that number.
 */
import { SiteError } from '../errors.ts';
import { fn, int, list, optional, record, text } from '../functions.ts';
import type { Part } from '../parts.ts';
import { attach, type School } from '../school/build.ts';
import { postcard } from '../school/drawings.ts';
import { p, picture } from '../school/text.ts';
import { context, day, now, type SiteState } from '../state.ts';

interface Entry {
    id: number;
    userid: number;
    courseid: number;
    coursemoduleid: number;
    subject: string;
    summary: string;
    publishstate: 'draft' | 'site' | 'public';
    created: number;
    tags: string[];
}

/**
 * Callers change the array they get in place: the pushes and the final sort in the seeding reach
 * the listing only because each call for a site yields the same array.
 */
const entries = (site: SiteState) => site.store('core_blog', () => [] as Entry[]);

/** Where the pictures of an entry, or the files added to it, lie. */
const area = (id: number, name: 'post' | 'attachment') => `${context.system}/blog/${name}/${id}`;

const finds = [
    'crab',
    'whelk',
    'sea glass',
    'cuttlebone',
    'razor shell',
    'feather',
    "mermaid's purse",
    'sponge',
    'limpet',
    'urchin',
];

export const part: Part = {
    school(school: School) {
        const { site } = school;
        const [student, teacher] = ['student', 'teacher'].map((name) => school.user(name).id);
        const course = school.course('SHORE').course;
        course.blocks.push({
            id: site.idFor('block', course.id, 'blog_menu'),
            name: 'blog_menu',
            title: 'Blog menu',
            content: '',
        });
        // The defaults stand before the spread, so what an entry brings along wins. An entry that
        // names no state is published to the site and belongs to no course.
        const write = (entry: Partial<Entry> & Pick<Entry, 'id' | 'userid' | 'subject' | 'summary' | 'created'>) =>
            entries(site).push({ courseid: 0, coursemoduleid: 0, publishstate: 'site', tags: [], ...entry });

        write({
            id: 2,
            userid: teacher,
            courseid: course.id,
            subject: 'A storm changed the beach',
            summary:
                p('The sand is gone, and for a few weeks you can see the old pier. Go and look!') +
                picture('picture-4.svg', 'The old pier'),
            created: now() - 2 * day,
            tags: ['shore'],
        });
        // The number in both areas has to equal the id of the entry written above, since the
        // listing looks for files by `entry.id`. With another number the entry would come without
        // its picture and its log.
        attach(site, area(2, 'post'), [postcard(4)]);
        attach(site, area(2, 'attachment'), [
            { name: 'storm-log.txt', mimetype: 'text/plain', content: Buffer.from('Thursday, 22:00: wind 9, from north-west\n') },
        ]);
        write({
            id: 1,
            userid: student,
            subject: 'My first limpet',
            summary: p('It came home. I marked it with chalk, and today it sat in the same place.'),
            created: now() - 9 * day,
        });
        write({
            id: 3,
            userid: student,
            subject: 'What I want to ask at the harbour',
            summary: p('How do they know how deep it is <em>today</em>?'),
            created: now() - day,
            publishstate: 'draft',
        });
        // Ten entries with ids 10 to 19, one a week: the first is 20 days old, the last 20 + 7 * 9
        // = 83. With the three above that makes 13, more than the default page of 10, so a second
        // page exists.
        finds.forEach((find, index) =>
            write({
                id: 10 + index,
                userid: school.user('teacher').id,
                subject: `Find of the week: ${find}`,
                summary: p(`This week somebody brought a ${find}. It lies on the shelf by the window.`),
                created: now() - (20 + 7 * index) * day,
            }),
        );
        // Has to run after the last write. The listing does no sorting of its own and relies on
        // newest first: entry 3, then 2, then 1, then the finds from 10 on.
        entries(site).sort((one, other) => other.created - one.created);
    },
};

/** The tags of an entry, as all things that carry some list them. */
const tagsOf = ({ id, tags }: Entry) =>
    tags.map((name, index) => ({
        id: index + 1,
        name,
        rawname: name,
        isstandard: false,
        tagcollid: 1,
        taginstanceid: id * 10 + index,
        taginstancecontextid: context.system,
        itemid: id,
        ordering: index,
        flag: 0,
    }));

const filters = list(record({ name: text, value: text }));

export const core_blog_get_entries = fn(
    { filters: optional(filters, []), page: optional(int, 0), perpage: optional(int, 10) },
    (call, values) => {
        // Maps the names a filter may use to the fields of an entry; only `cmid` and `entryid` are
        // called differently there.
        const fields: Record<string, keyof Entry> = {
            userid: 'userid',
            courseid: 'courseid',
            cmid: 'coursemoduleid',
            entryid: 'id',
        };
        // Nobody's entry has a tag or a group here.
        const known = [...Object.keys(fields), 'tag', 'tagid', 'groupid', 'search'];
        // One unknown filter name refuses the whole request, and the error names the first such
        // filter.
        const wrong = values.filters.find(({ name }) => !known.includes(name));
        if (wrong) {
            throw new SiteError('invalidparameter', 'Invalid parameter value detected', {
                exception: 'invalid_parameter_exception',
                debuginfo: `filters => ${wrong.name}`,
            });
        }
        // Drafts are left to their writer. After that an entry must pass each filter, and with no
        // filters all pass. Ids are compared as text, because filter values arrive as text: "3"
        // finds entry 3, "03" does not. The search ignores case and looks through the raw summary,
        // so it also hits markup. A permitted name without a field, such as `groupid`, matches
        // nothing.
        const found = entries(call.site)
            .filter((entry) => entry.publishstate !== 'draft' || entry.userid === call.user.id)
            .filter((entry) =>
                values.filters.every(({ name, value }) =>
                    name === 'search'
                        ? `${entry.subject} ${entry.summary}`.toLowerCase().includes(value.toLowerCase())
                        : Object.hasOwn(fields, name) && String(entry[fields[name]]) === value,
                ),
            );

        // Pages count from 0: with 13 matches and 10 a page, page 1 is slice(10, 20) and holds the
        // last three. `totalentries` counts the matches before the cut, so a client knows when to
        // stop. The entry is spread first, so that the rendered summary and the full tag records
        // replace the stored ones.
        return {
            entries: found.slice(values.page * values.perpage, (values.page + 1) * values.perpage).map((entry) => ({
                ...entry,
                module: 'blog',
                moduleid: 0,
                groupid: 0,
                summary: call.text(entry.summary, area(entry.id, 'post')),
                summaryformat: 1,
                content: null,
                uniquehash: '',
                rating: 0,
                format: 1,
                attachment: null,
                lastmodified: entry.created,
                usermodified: null,
                summaryfiles: call.site.filesIn(area(entry.id, 'post')).map((file) => call.file(file)),
                attachmentfiles: call.site.filesIn(area(entry.id, 'attachment')).map((file) => call.file(file)),
                tags: tagsOf(entry),
            })),
            totalentries: found.length,
            warnings: [],
        };
    },
);

/**
 * Takes the same filters as the listing but records nothing and reports success whatever they
 * hold.
 */
export const core_blog_view_entries = fn({ filters: optional(filters, []) }, () => ({ status: true, warnings: [] }));
