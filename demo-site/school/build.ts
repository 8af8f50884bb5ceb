import { CompletionTracking } from '../../src/core/course/constants.ts';
import { GroupMode } from '../../src/core/course/providers/groups-constants.ts';
import { context, now, type Course, type Module, type Section, type SiteFile, type SiteState } from '../state.ts';

export const day = 24 * 60 * 60;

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

/** Writes a course as one reads it: a section, and the activities in it. */
export class CourseBuilder {
    readonly course: Course;
    private readonly site: SiteState;
    private section?: Section;

    constructor(site: SiteState, id: number, shortname: string, fullname: string, options: CourseOptions = {}) {
        const { picture, ...values } = options;
        this.site = site;
        this.course = {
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
        this.course.startdate -= this.course.startdate % day;
        site.courses.set(id, this.course);
        if (picture) {
            this.attach(`${context.course(id)}/course/overviewfiles`, [picture], { open: true });
        }
    }

    /** Begins a section; what is added next stands in it. */
    in(name: string, options: Partial<Omit<Section, 'name' | 'modules'>> & { files?: Attachment[] } = {}): this {
        const { files = [], ...values } = options;
        const id = this.course.id * 100 + this.course.sections.length;
        this.section = { id, name, summary: '', visible: true, modules: [], ...values };
        this.course.sections.push(this.section);
        this.attach(`${context.course(this.course.id)}/course/section/${id}`, files);

        return this;
    }

    add(modname: string, name: string, options: ModuleOptions = {}): this {
        const { files = [], introFiles = [], after, ...values } = options;
        const gate = after && this.course.sections.flatMap((section) => section.modules).find((module) => module.name === after);
        const id = this.site.modules.size + 11;
        const instance = (this.site.instances.get(modname) ?? 0) + 1;
        this.site.instances.set(modname, instance);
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
        this.attach(`${context.module(id)}/mod_${modname}/intro`, introFiles);
        this.attach(`${context.module(id)}/mod_${modname}/content/0`, files);

        return this;
    }

    private attach(area: string, files: Attachment[], more: Partial<SiteFile> = {}): void {
        for (const { name, mimetype, content, folder = '/' } of files) {
            this.site.addFile({
                area,
                filepath: folder,
                filename: name,
                mimetype,
                content,
                timemodified: now() - 5 * day,
                ...more,
            });
        }
    }
}
