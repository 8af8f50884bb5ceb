/*
 * Builds the answer to a request for a course's contents, as the asking user may see them. Raw
 * name and value pairs first become one options object; the sections are then walked in order,
 * filtered by those options and by the user's rights, and each activity left over is turned into a
 * record. Rights come from the call, so one course gives different answers to a teacher and a
 * learner. Stealth activities that a learner may see are set aside during the walk and can only be
 * appended once it is over.
 */
import { stealthModulesSectionId } from '../src/core/course/constants.ts';
import { activityKinds } from './activities.ts';
import type { Call } from './call.ts';
import { isTracked } from './courses.ts';
import { SiteError } from './errors.ts';
import { parts } from './parts.ts';
import { context, week, type Course, type Module, type Section } from './state.ts';

/** What is wanted of a course's contents. */
interface ContentsOptions {
    excludemodules: boolean;
    /**
     * Leaves out the list of files only; their count, size and types are still given.
     */
    excludecontents: boolean;
    includestealthmodules: boolean;
    /**
     * Here and in the fields below, undefined means no filter, while 0 is a value to match.
     */
    sectionid?: number;
    sectionnumber?: number;
    cmid?: number;
    modname?: string;
    /**
     * Compared with the activity's `instance`, whereas `cmid` is compared with its `id`.
     */
    modid?: number;
}

function moduleRecord(call: Call, module: Module, options: ContentsOptions): Record<string, unknown> {
    const { site, user, url } = call;
    const kind = activityKinds[module.modname];
    const open = call.canOpen(module);
    // A learner who can open the activity is not told of its restriction; teachers always are, and
    // so are learners who are still kept out.
    const restriction = open && !site.teaches(user, module.course) ? undefined : module.restriction;
    const completion = site.completionOf(user.id, module.id);
    const part = parts[`mod_${module.modname}`];
    // Undefined leaves both `contents` and `contentsinfo` out of the record. An empty list still
    // gives a `contentsinfo`, with a count, size and last change of 0.
    const contents = open ? part?.contents?.(call, module) : undefined;
    // Asked for even when the activity cannot be opened. What it gives goes before the module's
    // own `afterlink` and `customdata`.
    const row = part?.row?.(call, module);

    return {
        id: module.id,
        ...(kind.noView || !open ? {} : { url: `${url}/mod/${module.modname}/view.php?id=${module.id}` }),
        name: call.name(module.name),
        instance: module.instance,
        contextid: context.module(module.id),
        ...(module.showIntro || kind.noView ? { description: call.text(module.intro, call.introArea(module)) } : {}),
        visible: module.visible ? 1 : 0,
        uservisible: open,
        ...(restriction ? { availabilityinfo: call.text(restriction) } : {}),
        visibleoncoursepage: module.stealth ? 0 : 1,
        modicon: `${url}/theme/image.php/icon/${module.modname}.svg`,
        modname: module.modname,
        modplural: kind.plural,
        availability: null,
        indent: module.indent,
        onclick: '',
        afterlink: row?.afterlink ?? (module.afterlink || null),
        customdata: JSON.stringify(row?.customdata ?? module.customdata),
        noviewlink: kind.noView ?? false,
        completion: module.completion,
        ...(module.completion && isTracked(call, site.courses.get(module.course)!, user.id)
            ? {
                  completiondata: {
                      state: completion.state,
                      timecompleted: completion.time,
                      overrideby: completion.overrideby || null,
                      valueused: call.opensOthers(module.id),
                  },
              }
            : {}),
        ...(contents
            ? {
                  ...(options.excludecontents ? {} : { contents }),
                  contentsinfo: {
                      filescount: contents.length,
                      filessize: contents.reduce((size, entry) => size + entry.filesize, 0),
                      lastmodified: Math.max(0, ...contents.map((entry) => entry.timemodified)),
                      mimetypes: [...new Set(contents.map((entry) => entry.mimetype).filter(Boolean))],
                      repositorytype: '',
                  },
              }
            : {}),
    };
}

/** Learners see what is visible, and what is restricted when the site says why. */
const listed = (call: Call, module: Module): boolean =>
    call.site.teaches(call.user, module.course) || (module.visible && (call.canOpen(module) || !!module.restriction));

function sectionName(course: Course, section: Section, number: number): string {
    if (section.name) {
        return section.name;
    }
    // Section 0 has this name in every format, so weeks are counted from section 1.
    if (!number) {
        return 'General';
    }
    if (course.format !== 'weeks') {
        return `Topic ${number}`;
    }
    // Times are in seconds, but `Date` takes milliseconds. The fixed time zone keeps the day from
    // depending on the machine.
    const date = (time: number) =>
        new Date(time * 1000).toLocaleDateString('en-GB', { day: 'numeric', month: 'long', timeZone: 'UTC' });
    const start = course.startdate + (number - 1) * week;

    // One second less keeps the end within the week: a start at midnight UTC on 4 January gives "4
    // January - 10 January", not 11 January, where the next section begins.
    return `${date(start)} - ${date(start + week - 1)}`;
}

export function readOptions(given: { name: string; value: string }[]): ContentsOptions {
    // If a name is given twice, its last value counts.
    const values = new Map(given.map(({ name, value }) => [name, value]));
    const known = [
        'excludemodules',
        'excludecontents',
        'includestealthmodules',
        'sectionid',
        'sectionnumber',
        'cmid',
        'modname',
        'modid',
    ];
    const wrong = given.find(({ name }) => !known.includes(name));
    if (wrong) {
        throw new SiteError('errorinvalidparam', `Invalid parameter: ${wrong.name}`);
    }
    const isOn = (name: string) => ['1', 'true'].includes(values.get(name) ?? '');
    // Text that is no number becomes NaN, which equals no id, so that filter then matches nothing.
    const number = (name: string) => (values.has(name) ? Number(values.get(name)) : undefined);

    return {
        excludemodules: isOn('excludemodules'),
        excludecontents: isOn('excludecontents'),
        includestealthmodules: isOn('includestealthmodules'),
        sectionid: number('sectionid'),
        sectionnumber: number('sectionnumber'),
        cmid: number('cmid'),
        modname: values.get('modname'),
        modid: number('modid'),
    };
}

/** The sections of a course with their activities, as this user sees them. */
export function sectionsOf(call: Call, course: Course, options: ContentsOptions): unknown[] {
    const teaches = call.site.teaches(call.user, course.id);
    const wanted = (module: Module) =>
        (options.cmid === undefined || module.id === options.cmid) &&
        (options.modname === undefined || module.modname === options.modname) &&
        (options.modid === undefined || module.instance === options.modid);

    const stealth: Module[] = [];
    // The index is the section's number. Returning an empty list drops a section without
    // renumbering those after it.
    const sections = course.sections.flatMap((section, number) => {
        const asked =
            (options.sectionid === undefined || section.id === options.sectionid) &&
            (options.sectionnumber === undefined || number === options.sectionnumber);
        if (!asked || (!section.visible && !teaches)) {
            return [];
        }
        // A learner still gets a restricted section, marked as not open, but in it only activities
        // that have a restriction of their own.
        const open = teaches || !section.restriction;
        const modules = options.excludemodules
            ? []
            : section.modules.filter((module) => wanted(module) && listed(call, module) && (open || module.restriction));
        // Teachers see stealth activities where they stand; learners get them in a section of their own.
        const shown = modules.filter((module) => teaches || !module.stealth);
        // Must come before the return below: a stealth activity asked for by `cmid` may leave its
        // section empty and still has to reach the extra one.
        stealth.push(...modules.filter((module) => !shown.includes(module)));
        // When looking for an activity by `cmid` or `modname`, sections without a match are left
        // out; `modid` alone keeps them.
        if ((options.cmid ?? options.modname) !== undefined && !shown.length) {
            return [];
        }

        return [
            {
                id: section.id,
                name: call.name(sectionName(course, section, number)),
                visible: section.visible ? 1 : 0,
                summary: call.text(section.summary, `${context.course(course.id)}/course/section/${section.id}`),
                summaryformat: 1,
                section: number,
                hiddenbynumsections: 0,
                uservisible: open,
                ...(section.restriction ? { availabilityinfo: call.text(section.restriction) } : {}),
                modules: shown.map((module) => moduleRecord(call, module, options)),
            },
        ];
    });
    // Without this option, a learner's answer does not mention the stealth activities at all. For
    // teachers the list is always empty.
    if (options.includestealthmodules && stealth.length) {
        sections.push({
            id: stealthModulesSectionId,
            name: '',
            visible: 1,
            summary: '',
            summaryformat: 1,
            section: 0,
            hiddenbynumsections: 0,
            uservisible: true,
            modules: stealth.map((module) => moduleRecord(call, module, options)),
        });
    }

    return sections;
}
