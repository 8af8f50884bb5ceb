/*
 * Keeps teachers' notes about users in a list per site and lets them be read, created and deleted.
 * Each call that touches a note or names a course goes through checkTeaches for that course. The
 * list starts with one sample note and is changed in place, so creating and deleting must work on
 * the very array that notesOf returns.
 */
import type { Call } from '../call.ts';
import { SiteError } from '../errors.ts';
import { escapeHtml } from '../filters.ts';
import { fn, int, list, oneOf, optional, record, text } from '../functions.ts';
import { day, now } from '../state.ts';

interface Note {
    id: number;
    courseid: number;
    /**
     * Whom the note is about; usermodified is who wrote it.
     */
    userid: number;
    content: string;
    format: number;
    created: number;
    lastmodified: number;
    usermodified: number;
    publishstate: 'personal' | 'course' | 'site';
}

/**
 * The callback builds the first list, so the sample's age of three days counts from when it runs.
 */
const notesOf = (call: Call): Note[] =>
    call.site.store('core_notes', () => [
        {
            id: call.site.newId(),
            courseid: 2,
            userid: 12,
            content: '<p>Needs waterproof boots before we go out again.</p>',
            format: 1,
            created: now() - 3 * day,
            lastmodified: now() - 3 * day,
            usermodified: 3,
            publishstate: 'course',
        },
    ]);

/** Notes are between teachers. */
function checkTeaches(call: Call, courseId: number): void {
    call.openCourse(courseId);
    if (!call.site.teaches(call.user, courseId)) {
        throw new SiteError('nopermissions', 'Sorry, but you do not currently have permissions to do that (Manage notes).');
    }
}

export const core_notes_get_course_notes = fn({ courseid: int, userid: optional(int, 0) }, (call, { courseid, userid }) => {
    checkTeaches(call, courseid);
    // A userid of 0 keeps the notes about everybody.
    const notes = notesOf(call).filter((note) => !userid || note.userid === userid);

    // Site notes appear whichever course is asked for, course notes only in their own course, and
    // personal notes additionally only for their author. The sample note belongs to course 2, so
    // asking for course 3 leaves it out.
    return {
        sitenotes: notes.filter(({ publishstate }) => publishstate === 'site'),
        coursenotes: notes.filter((note) => note.publishstate === 'course' && note.courseid === courseid),
        personalnotes: notes.filter(
            (note) => note.publishstate === 'personal' && note.courseid === courseid && note.usermodified === call.user.id,
        ),
        canmanagesystemnotes: true,
        canmanagecoursenotes: true,
        warnings: [],
    };
});

const newNote = record({
    userid: int,
    publishstate: oneOf('personal', 'course', 'site'),
    courseid: int,
    text,
    format: optional(int, 1),
    clientnoteid: optional(text),
});

export const core_notes_create_notes = fn({ notes: list(newNote) }, (call, { notes }) =>
    notes.map(({ userid, publishstate, courseid, text: content, format }) => {
        // Checked for each note, as one call may name several courses. Failing here throws and
        // ends the call, whereas an unknown user or a forbidden word only gives that entry a
        // noteid of -1.
        checkTeaches(call, courseid);
        if (!call.site.users.has(userid)) {
            return { noteid: -1, errormessage: 'Nobody here has this id.' };
        }
        if (/\bspam\b/i.test(content)) {
            return { noteid: -1, errormessage: 'This note is not allowed here.' };
        }
        // Format 1 is taken as HTML, anything else as plain text. Plain text is escaped before its
        // line breaks become tags, as otherwise those tags would be escaped too: two lines `a` and
        // `b` end up as one paragraph with a `<br />` between them.
        const note: Note = {
            id: call.site.newId(),
            courseid,
            userid,
            // Tags that nobody knows are dropped, as wherever people write HTML.
            content:
                format === 1
                    ? content.replace(/<(?!\/?(p|br|em|strong)\b)[^>]*(>|$)/g, '')
                    : `<p>${escapeHtml(content).replaceAll('\n', '<br />\n')}</p>`,
            format,
            created: now(),
            lastmodified: now(),
            usermodified: call.user.id,
            publishstate,
        };
        // Put in front, so the newest notes are listed first.
        notesOf(call).unshift(note);

        return { noteid: note.id };
    }),
);

export const core_notes_delete_notes = fn({ notes: list(int) }, (call, { notes: ids }) => {
    const all = notesOf(call);
    for (const id of ids) {
        const place = all.findIndex((note) => note.id === id);
        if (place < 0) {
            return [{ item: 'note', itemid: id, warningcode: 'badid', message: 'This note does not exist.' }];
        }
        // The course is known only once the note is found, so the check comes after the lookup,
        // but before the note is removed.
        checkTeaches(call, all[place].courseid);
        all.splice(place, 1);
    }

    return [];
});

/**
 * Checks the right to see the notes and confirms; nothing is recorded, and userid has no
 * influence.
 */
export const core_notes_view_notes = fn({ courseid: int, userid: optional(int, 0) }, (call, { courseid }) => {
    checkTeaches(call, courseid);

    return { status: true, warnings: [] };
});
