import type { Call } from '../call.ts';
import { SiteError } from '../errors.ts';
import { fn, int, list, optional, record, text } from '../functions.ts';
import { now } from '../state.ts';

interface Entry {
    id: number;
    userid: number;
    courseid: number;
    coursemoduleid: number;
    subject: string;
    summary: string;
    publishstate: 'draft' | 'site' | 'public';
    created: number;
}

const day = 24 * 60 * 60;

const entries = (call: Call): Entry[] =>
    call.site.store('core_blog', () => [
        {
            id: 2,
            userid: 3,
            courseid: 2,
            coursemoduleid: 0,
            subject: 'A storm changed the beach',
            summary: '<p>The sand is gone, and for a few weeks you can see the old pier. Go and look!</p>',
            publishstate: 'site',
            created: now() - 2 * day,
        },
        {
            id: 1,
            userid: 2,
            courseid: 0,
            coursemoduleid: 0,
            subject: 'My first limpet',
            summary: '<p>It came home. I marked it with chalk, and today it sat in the same place.</p>',
            publishstate: 'site',
            created: now() - 9 * day,
        },
    ]);

const filters = list(record({ name: text, value: text }));

export const core_blog_get_entries = fn(
    { filters: optional(filters, []), page: optional(int, 0), perpage: optional(int, 10) },
    (call, values) => {
        const fields: Record<string, keyof Entry> = {
            userid: 'userid',
            courseid: 'courseid',
            cmid: 'coursemoduleid',
            entryid: 'id',
        };
        // Nobody's entry has a tag or a group here.
        const known = [...Object.keys(fields), 'tag', 'tagid', 'groupid', 'search'];
        const wrong = values.filters.find(({ name }) => !known.includes(name));
        if (wrong) {
            throw new SiteError('invalidparameter', 'Invalid parameter value detected', {
                exception: 'invalid_parameter_exception',
                debuginfo: `filters => ${wrong.name}`,
            });
        }
        const found = entries(call)
            .filter((entry) => entry.publishstate !== 'draft' || entry.userid === call.user.id)
            .filter((entry) =>
                values.filters.every(({ name, value }) =>
                    name === 'search'
                        ? `${entry.subject} ${entry.summary}`.toLowerCase().includes(value.toLowerCase())
                        : Object.hasOwn(fields, name) && String(entry[fields[name]]) === value,
                ),
            );

        return {
            entries: found.slice(values.page * values.perpage, (values.page + 1) * values.perpage).map((entry) => ({
                ...entry,
                module: 'blog',
                moduleid: 0,
                groupid: 0,
                summary: call.text(entry.summary),
                summaryformat: 1,
                content: null,
                uniquehash: '',
                rating: 0,
                format: 1,
                attachment: null,
                lastmodified: entry.created,
                usermodified: null,
                summaryfiles: [],
                attachmentfiles: [],
                tags: [],
            })),
            totalentries: found.length,
            warnings: [],
        };
    },
);

export const core_blog_view_entries = fn({ filters: optional(filters, []) }, () => ({ status: true, warnings: [] }));
