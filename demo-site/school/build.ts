import { CompletionTracking } from '../../src/core/course/constants.ts';
import { GroupMode } from '../../src/core/course/providers/groups-constants.ts';
import { context, day, now, type Course, type Module, type Section, type SiteFile, type SiteState, type User } from '../state.ts';

/** A file of a text, which names it `@@PLUGINFILE@@/name`. */
export interface Attachment {
    name: string;
    mimetype: string;
    content: Buffer;
    /** The folder within the text's files; begins and ends with a slash. */
    folder?: string;
}

export type ModuleOptions = Partial<Omit<Module, 'id' | 'instance' | 'modname' | 'course' | 'section' | 'name' | 'after'>> & {
    /** The name of the earlier activity that must be complete first. */
    after?: string;
    files?: Attachment[];
    introFiles?: Attachment[];
};

export type CourseOptions = Partial<Omit<Course, 'id' | 'fullname' | 'shortname' | 'sections'>> & { picture?: Attachment };

/** Adds an empty course to the site. */
export function newCourse(
    site: SiteState,
    id: number,
    shortname: string,
    fullname: string,
    options: CourseOptions = {},
): CourseBuilder {
    const { picture, ...values } = options;
    const course: Course = {
        id,
        shortname,
        fullname,
        category: 1,
        summary: '',
        format: 'topics',
        formatOptions: {},
        startdate: now() - 40 * day,
        enddate: now() + 80 * day,
        timemodified: now() - 3 * day,
        visible: true,
        enableCompletion: true,
        marker: 0,
        enrolment: [{ id: id * 10 + 1, type: 'manual', name: 'Manual enrolments', enabled: true }],
        groups: [],
        customFields: [],
        blocks: [],
        ...values,
        sections: [],
    };
    // A course begins at midnight, and so do its weeks.
    course.startdate -= course.startdate % day;
    site.courses.set(id, course);
    if (picture) {
        attach(site, `${context.course(id)}/course/overviewfiles`, [picture], { open: true });
    }

    return new CourseBuilder(site, course);
}

/** Writes a course as one reads it: a section, and the activities in it. */
export class CourseBuilder {
    readonly course: Course;
    private readonly site: SiteState;
    private section?: Section;

    constructor(site: SiteState, course: Course) {
        this.site = site;
        this.course = course;
    }

    /** Goes on in the section of this name, or begins it; what is added next stands at its end. Without a name, begins one. */
    in(name: string, options: Partial<Omit<Section, 'name' | 'modules'>> & { files?: Attachment[] } = {}): this {
        const { files = [], ...values } = options;
        const { id: courseId, sections } = this.course;
        this.section = name ? sections.find((section) => section.name === name) : undefined;
        if (!this.section) {
            const id = this.site.idFor('section', courseId, name || sections.length);
            this.section = { id, name, summary: '', visible: true, modules: [] };
            sections.push(this.section);
        }
        Object.assign(this.section, values);
        attach(this.site, `${context.course(courseId)}/course/section/${this.section.id}`, files);

        return this;
    }

    add(modname: string, name: string, options: ModuleOptions = {}): this {
        const { files = [], introFiles = [], after, ...values } = options;
        const gate = after && this.course.sections.flatMap((section) => section.modules).find((module) => module.name === after);
        const id = this.site.idFor('module', this.course.id, modname, name);
        const instance = this.site.idFor('instance', this.course.id, modname, name);
        const module: Module = {
            id,
            instance,
            modname,
            course: this.course.id,
            section: this.section!,
            name,
            intro: '',
            showIntro: false,
            visible: true,
            stealth: false,
            indent: 0,
            groupmode: GroupMode.none,
            completion: CompletionTracking.manual,
            timemodified: now() - 5 * day,
            revision: 1,
            afterlink: '',
            customdata: '',
            content: '',
            settings: {},
            ...(gate
                ? {
                      after: gate.id,
                      restriction: `Not available unless: The activity <strong>${after}</strong> is marked complete`,
                  }
                : {}),
            ...values,
        };
        this.site.modules.set(id, module);
        this.section!.modules.push(module);
        attach(this.site, `${context.module(id)}/mod_${modname}/intro`, introFiles);
        attach(this.site, `${context.module(id)}/mod_${modname}/content/0`, files);

        return this;
    }
}

/** The school as the parts of the site add to it. */
export class School {
    readonly site: SiteState;

    constructor(site: SiteState) {
        this.site = site;
    }

    /** Adds to the files that an activity consists of. */
    addFiles(name: string, files: Attachment[]): void {
        const { id, modname } = this.activity(name);
        attach(this.site, `${context.module(id)}/mod_${modname}/content/0`, files);
    }

    /** One of the courses, by its short name: go on with `in`. */
    course(shortname: string): CourseBuilder {
        const course = [...this.site.courses.values()].find((entry) => entry.shortname === shortname);
        if (!course) {
            throw new Error(`There is no course '${shortname}'.`);
        }

        return new CourseBuilder(this.site, course);
    }

    /** A new course, with the teacher and the student in it. */
    addCourse(shortname: string, fullname: string, options?: CourseOptions): CourseBuilder {
        const course = newCourse(this.site, this.site.idFor('course', shortname), shortname, fullname, options);
        this.site.enrol(this.user('teacher').id, course.course.id, 'teacher');
        this.site.enrol(this.user('student').id, course.course.id);

        return course;
    }

    /** The activity with this name, to fill it. */
    activity(name: string): Module {
        return this.site.moduleCalled(name);
    }

    user(username: string): User {
        const user = this.site.userByName(username);
        if (!user) {
            throw new Error(`There is no user '${username}'.`);
        }

        return user;
    }
}

export function attach(site: SiteState, area: string, files: Attachment[], more: Partial<SiteFile> = {}): void {
    for (const { name, mimetype, content, folder = '/' } of files) {
        site.addFile({ area, filepath: folder, filename: name, mimetype, content, timemodified: now() - 5 * day, ...more });
    }
}
