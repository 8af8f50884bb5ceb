/*
 * Sets up some private files for the student and some shared ones for the school, then lets an app
 * browse them and manage drafts. Files are stored flat, each with its folder as a path, so folders
 * exist only as long as some file lies in or below them. Listing works them out from those paths,
 * and deleting a folder means removing every file whose path begins with it.
 */
import type { Call } from '../call.ts';
import { notAllowed, SiteError } from '../errors.ts';
import { fn, int, list, optional, record, text } from '../functions.ts';
import type { Part } from '../parts.ts';
import { attach } from '../school/build.ts';
import { pdf } from '../school/documents.ts';
import { moonAndTides, postcard, zonesOfTheShore } from '../school/drawings.ts';
import { context, siteHomeId, type SiteFile } from '../state.ts';

export const part: Part = {
    // The areas named here are the same two that the listing function reads, so the strings must
    // match in both places.
    school(school) {
        attach(school.site, `${context.user(school.user('student').id)}/user/private/0`, [
            pdf('Timetable.pdf', 'Timetable', ['Monday: the shore at low tide', 'Thursday: one pot, nine countries']),
            { ...moonAndTides, folder: '/Shore/' },
            { ...zonesOfTheShore, folder: '/Shore/' },
            { ...postcard(3), folder: '/Shore/Postcards/' },
        ]);
        attach(school.site, `${context.course(siteHomeId)}/course/legacy/0`, [
            pdf('House rules.pdf', 'House rules', ['Be kind.', 'Leave the boat as you found it.']),
        ]);
    },
};

function entry(call: Call, file: SiteFile, contextid: number, component: string, filearea: string): Record<string, unknown> {
    return {
        contextid,
        component,
        filearea,
        itemid: 0,
        filepath: file.filepath,
        filename: file.filename,
        isdir: false,
        url: `${call.fileUrl(file)}?forcedownload=1`,
        timemodified: file.timemodified,
        timecreated: file.timemodified,
        filesize: file.content.length,
        author: file.author ?? '',
        license: 'allrightsreserved',
    };
}

/** The files and folders of one folder: of the user's own files, or of those that the school offers to all. */
export const core_files_get_files = fn(
    {
        contextid: optional(int, -1),
        component: text,
        filearea: text,
        itemid: int,
        filepath: text,
        filename: text,
        modified: optional(int),
        contextlevel: optional(text),
        instanceid: optional(int),
    },
    (call, { contextid, component, filearea, filepath, contextlevel, instanceid }) => {
        // Only this pair of component and area leads to the private files. Every other request is
        // answered from the files that the school shares.
        const own = component === 'user' && filearea === 'private';
        // A request by user must name the caller. Without this test, somebody who asks for another
        // person's files would get their own back under the wrong idea of whose they are.
        if (own && contextlevel === 'user' && instanceid !== call.user.id) {
            throw notAllowed("Read another user's files");
        }
        // For private files the context is taken from the caller, whatever contextid was sent.
        // Otherwise a positive contextid is repeated in the answer, and the default of -1 turns
        // into the context of the site home.
        const place = own ? context.user(call.user.id) : contextid > 0 ? contextid : context.course(siteHomeId);
        const folder = filepath || '/';
        // The sent contextid does not choose the files: they come either from the caller's own
        // area or from the shared one.
        const all = call.site.filesIn(own ? `${place}/user/private/0` : `${context.course(siteHomeId)}/course/legacy/0`);
        const below = all.filter((file) => file.filepath.startsWith(folder));
        // Takes the next folder name below the current one. At "/", files in "/Shore/" and
        // "/Shore/Postcards/" both give "Shore", which the set keeps once. At "/Shore/" the second
        // gives "Postcards", and the first gives an empty name, which is filtered out. This needs
        // a folder that ends in a slash.
        const folders = new Set(below.map((file) => file.filepath.slice(folder.length).split('/')[0]).filter(Boolean));

        return {
            parents: [],
            files: [
                ...[...folders].map((name) => ({
                    contextid: place,
                    component,
                    filearea,
                    itemid: 0,
                    filepath: `${folder}${name}/`,
                    filename: name,
                    isdir: true,
                    url: '',
                    timemodified: 0,
                })),
                ...below.filter((file) => file.filepath === folder).map((file) => entry(call, file, place, component, filearea)),
            ],
        };
    },
);

/**
 * Hands out a fresh id and creates no files. The draft area comes to life when something is stored
 * under that id.
 */
export const core_files_get_unused_draft_itemid = fn({}, ({ site, user }) => ({
    component: 'user',
    contextid: context.user(user.id),
    userid: user.id,
    filearea: 'draft',
    itemid: site.newId(),
    warnings: [],
}));

/** A file without a name stands for its folder. */
export const core_files_delete_draft_files = fn(
    { draftitemid: int, files: list(record({ filepath: text, filename: text })) },
    (call, { draftitemid, files }) => {
        const drafts = call.draftFiles(draftitemid);
        // Entries are handled in order, so when one matches nothing, the files of the entries
        // before it have already been removed.
        for (const { filepath, filename } of files) {
            // A named file must match in folder and name. Without a name the path works as a
            // prefix, so "/a/" also takes the files in "/a/b/".
            const found = drafts.filter((file) =>
                filename ? file.filepath === filepath && file.filename === filename : file.filepath.startsWith(filepath),
            );
            if (!found.length) {
                throw new SiteError('filenotfound', 'Sorry, the requested file could not be found');
            }
            found.forEach((file) => call.site.removeFile(file));
        }

        // Two files from the same folder give that folder once, because the set drops repeats.
        return { parentpaths: [...new Set(files.map(({ filepath }) => filepath))], warnings: [] };
    },
);
