import { CompletionState } from '../src/core/course/constants.ts';
import { loginNeeded, notFound } from './errors.ts';
import { applyFilters, chooseLanguage, withEntities } from './filters.ts';
import {
    context,
    siteHomeId,
    type Course,
    type Module,
    type Session,
    type SiteFile,
    type SiteState,
    type User,
} from './state.ts';

/** A file as all web services list it. */
export interface ExternalFile {
    filename: string;
    filepath: string;
    filesize: number;
    fileurl: string;
    timemodified: number;
    mimetype: string;
    isexternalfile: boolean;
}

export interface CallSettings {
    /** Whether texts pass the site's filters. */
    filter: boolean;
    /** Whether addresses of files in texts lead to where a token opens them. If not, they stay placeholders, as they are stored. */
    fileurl: boolean;
    /** Whether a browser shows the texts, which opens files by its session. */
    isPage?: boolean;
    /** Whether names come as they were typed, whatever the site's habits. */
    plainNames?: boolean;
}

/** One call of a web-service function: who asks, and how answers are to be written. */
export class Call {
    readonly site: SiteState;
    /** The site's address, without a slash at its end. */
    readonly url: string;
    readonly user: User;
    readonly session?: Session;
    readonly settings: CallSettings;

    constructor(site: SiteState, url: string, user: User, settings: CallSettings, session?: Session) {
        this.site = site;
        this.url = url;
        this.user = user;
        this.settings = settings;
        this.session = session;
    }

    /** A text as the answer shows it. Its own files lie in `area` and are named `@@PLUGINFILE@@/name` in it. */
    text(html: string, area = ''): string {
        const { fileurl, filter, isPage } = this.settings;
        const script = isPage ? '/pluginfile.php/' : '/webservice/pluginfile.php/';
        const files = fileurl || isPage ? this.url + script + area : '@@PLUGINFILE@@';
        const linked = html.replaceAll('@@PLUGINFILE@@', files).replaceAll('@@SITE@@', this.url);

        return filter ? applyFilters(linked, this.user.lang) : linked;
    }

    /** A name as the answer shows it. */
    name(name: string): string {
        const shown = this.settings.filter ? chooseLanguage(name, this.user.lang) : name;

        return this.site.habits.has('bilingual') && !this.settings.plainNames ? withEntities(shown) : shown;
    }

    fileUrl(file: SiteFile, area = file.area): string {
        const path = `${area}${file.filepath}${file.filename}`.split('/').map(encodeURIComponent).join('/');

        return `${this.url}/webservice/pluginfile.php/${path}`;
    }

    file(file: SiteFile): ExternalFile {
        return {
            filename: file.filename,
            filepath: file.filepath,
            filesize: file.content.length,
            fileurl: this.fileUrl(file),
            timemodified: file.timemodified,
            mimetype: file.mimetype,
            isexternalfile: false,
        };
    }

    /** The files that the user uploaded into a draft area. */
    draftFiles(draftId: number): SiteFile[] {
        return this.site.filesIn(`${context.user(this.user.id)}/user/draft/${draftId}`);
    }

    /** Makes an area hold exactly what the user left in a draft area, as saving a form does. */
    takeDraft(draftId: number, area: string, maxbytes = 0): SiteFile[] {
        // What is too big is left out without a word.
        const drafts = this.draftFiles(draftId).filter(({ content }) => !maxbytes || content.length <= maxbytes);
        this.site.filesIn(area).forEach((file) => this.site.removeFile(file));

        return drafts.map((file) => this.site.addFile({ ...file, area }));
    }

    userPicture(user: User): string {
        return user.picture ? this.fileUrl(user.picture) : `${this.url}/theme/image.php/u/f1.svg`;
    }

    /** Whether the user may know that the course exists. */
    canSee(course: Course): boolean {
        return (
            (course.onlyFor === undefined || course.onlyFor === this.user.id) &&
            (course.visible || this.site.teaches(this.user, course.id))
        );
    }

    /** The course, when this user may see it at all. */
    course(id: number): Course {
        const course = this.site.courses.get(id);
        if (!course || !this.canSee(course)) {
            throw notFound('course');
        }

        return course;
    }

    /** The course, when this user may go inside: enrolled, or let in as a guest. */
    openCourse(id: number): Course {
        const course = this.course(id);
        const guests = course.enrolment.some((method) => method.type === 'guest' && method.enabled && !method.key);
        if (id !== siteHomeId && !guests && !this.user.admin && !this.site.enrolment(this.user.id, id)) {
            throw loginNeeded();
        }

        return course;
    }

    /** Whether something still keeps learners like this one out. */
    isRestricted(module: Module): boolean {
        const { state } = this.site.completionOf(this.user.id, module.after ?? 0);

        return !!module.restriction && state !== CompletionState.complete && state !== CompletionState.completePass;
    }

    /** Whether the user may open the activity now. */
    canOpen(module: Module): boolean {
        return (
            this.site.teaches(this.user, module.course) ||
            (module.visible && !this.isRestricted(module) && module.section.visible && !module.section.restriction)
        );
    }

    /** Whether what happens in an activity may open another one. */
    opensOthers(id: number): boolean {
        return [...this.site.modules.values()].some(({ after }) => after === id);
    }

    /** The activity with this course module id, when this user may open it. */
    module(id: number, modname?: string): Module {
        const module = this.site.modules.get(id);
        if (!module || (modname && module.modname !== modname)) {
            throw notFound('course_modules');
        }
        this.openCourse(module.course);
        if (!this.canOpen(module)) {
            throw loginNeeded();
        }

        return module;
    }

    /** The activity with this id among those of its kind, when this user may open it. */
    instance(modname: string, instance: number): Module {
        const module = [...this.site.modules.values()].find((entry) => entry.modname === modname && entry.instance === instance);
        if (!module) {
            throw notFound(modname);
        }

        return this.module(module.id);
    }

    /** Notes that the user's own part in an activity has changed, such as their `answers` or one of their `attempts`. */
    noteUpdate(module: Module, name: string, itemId?: number): void {
        this.site.noteUpdate(this.user.id, module.id, name, itemId);
    }

    /** Where the files of an activity's intro lie. */
    introArea = (module: Module): string => `${context.module(module.id)}/mod_${module.modname}/intro`;
}
