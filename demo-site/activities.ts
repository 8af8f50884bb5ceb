import { CompletionState, CompletionTracking } from '../src/core/course/constants.ts';
import type { Call, ExternalFile } from './call.ts';
import { modulesOf } from './courses.ts';
import { context, type Module, now, type SiteFile, type SiteState } from './state.ts';

/** An entry of an activity's contents in a course. */
export interface ContentEntry extends Omit<ExternalFile, 'filepath'> {
    type: 'file' | 'url' | 'content';
    filepath: string | null;
    timecreated: number | null;
    sortorder: number | null;
    userid: number | null;
    author: string | null;
    license: string | null;
    content?: string;
}

interface ActivityKind {
    plural: string;
    /** Whether it has no page of its own. */
    noView?: boolean;
}

/** Where the files of the activity's content lie; the number is its revision, so that an address changes with the file. */
export const contentArea = (module: Module): string => `${context.module(module.id)}/mod_${module.modname}/content/0`;

function fileEntry(call: Call, module: Module, file: SiteFile): ContentEntry {
    const area = file.area.replace(/\/0$/, `/${module.revision}`);

    return {
        type: 'file',
        ...call.file(file),
        fileurl: `${call.fileUrl(file, area)}?forcedownload=1`,
        timecreated: file.timemodified,
        sortorder: 0,
        userid: 3,
        author: file.author ?? null,
        license: 'cc-sa',
    };
}

/** The contents of activities that are files, from the usual area or another one. */
export const listFiles = (call: Call, module: Module, area = contentArea(module)): ContentEntry[] =>
    call.site.filesIn(area).map((file) => fileEntry(call, module, file));

/** The table of contents of a book or package, which stands among its files. */
export const contentsEntry = (module: Module, nodes: unknown[]): ContentEntry => ({
    type: 'content',
    filename: 'structure',
    filepath: '/',
    filesize: 0,
    fileurl: '',
    timecreated: null,
    timemodified: module.timemodified,
    sortorder: 0,
    userid: null,
    author: null,
    license: null,
    mimetype: '',
    isexternalfile: false,
    content: JSON.stringify(nodes),
});

/** The kinds of activity that courses hold. */
export const activityKinds: Record<string, ActivityKind> = {
    assign: { plural: 'Assignments' },
    book: { plural: 'Books' },
    chat: { plural: 'Chats' },
    choice: { plural: 'Choices' },
    data: { plural: 'Databases' },
    feedback: { plural: 'Feedback' },
    folder: { plural: 'Folders' },
    forum: { plural: 'Forums' },
    glossary: { plural: 'Glossaries' },
    h5pactivity: { plural: 'H5P' },
    imscp: { plural: 'IMS content packages' },
    label: { plural: 'Labels', noView: true },
    lesson: { plural: 'Lessons' },
    logbook: { plural: 'Logbooks' },
    lti: { plural: 'External tools' },
    page: { plural: 'Pages' },
    quiz: { plural: 'Quizzes' },
    resource: { plural: 'Files' },
    scorm: { plural: 'SCORM packages' },
    survey: { plural: 'Surveys' },
    url: { plural: 'URLs' },
    wiki: { plural: 'Wikis' },
    workshop: { plural: 'Workshops' },
};

/** The activities of a kind in these courses, or in all courses of the user. */
export function activitiesOf(call: Call, modname: string, courseIds: number[]): Module[] {
    const courses = courseIds.length ? courseIds.map((id) => call.openCourse(id)) : call.site.coursesOf(call.user.id);

    return courses.flatMap(modulesOf).filter((module) => module.modname === modname && call.canOpen(module));
}

/** What the records of all activities have in common. */
export const activityRecord = (call: Call, module: Module) => ({
    id: module.instance,
    coursemodule: module.id,
    course: module.course,
    name: call.name(module.name),
    intro: call.text(module.intro, call.introArea(module)),
    introformat: 1,
    introfiles: call.site.filesIn(call.introArea(module)).map((file) => call.file(file)),
    section: call.site.courses.get(module.course)!.sections.indexOf(module.section),
    visible: module.visible,
    groupmode: module.groupmode,
    groupingid: 0,
});

/** Completes an activity that the site completes by itself, once the user has done what it asks. */
export function completeActivity(call: Call, module: Module): void {
    const { state } = call.site.completionOf(call.user.id, module.id);
    if (module.completion === CompletionTracking.automatic && state === CompletionState.incomplete) {
        call.site.setCompletion(call.user.id, module.id, CompletionState.complete);
    }
}

/** When each user looked at an activity last, by its course module id. */
export const viewTimes = (site: SiteState, userId: number): Map<number, number> => {
    const times = site.store('views', () => new Map<number, Map<number, number>>());
    if (!times.has(userId)) {
        times.set(userId, new Map());
    }

    return times.get(userId)!;
};

/** They ask for work, and are complete with that. */
const ASKS_FOR_WORK = new Set(['assign', 'choice', 'feedback', 'survey']);

/** Notes that the user looked at an activity, which completes those that ask for no more. */
export function viewActivity(call: Call, modname: string, instance: number): unknown {
    const module = call.instance(modname, instance);
    if (!ASKS_FOR_WORK.has(modname)) {
        completeActivity(call, module);
    }
    viewTimes(call.site, call.user.id).set(module.id, now());

    return { status: true, warnings: [] };
}
