import { createHash, hash, randomBytes } from 'node:crypto';

import { CompletionState } from '../src/core/course/constants.ts';
import type { Habit } from './habits.ts';
import type { SitePlugin } from './plugins.ts';

/** What the site knows. All of it lives in memory and is seeded afresh at every start. */

export interface User {
    id: number;
    username: string;
    password: string;
    firstname: string;
    lastname: string;
    email: string;
    city: string;
    country: string;
    lang: string;
    description: string;
    interests: string;
    phone1: string;
    url: string;
    confirmed: boolean;
    /** Whether the site lets the user in no more. */
    suspended?: boolean;
    /** Whether the next login only allows to change the password. */
    mustChangePassword: boolean;
    policyAgreed: boolean;
    /** Whether all required profile fields are filled in. */
    complete: boolean;
    admin: boolean;
    /** Whether a teacher may see no other groups than those they are in, where these are separate. */
    seesOwnGroups?: boolean;
    firstaccess: number;
    lastaccess: number;
    picture?: SiteFile;
    /** The key with which the user's files can be fetched without a token. */
    accessKey: string;
    preferences: Map<string, string>;
    customFields: Map<string, string>;
}

export interface Category {
    id: number;
    name: string;
    description: string;
    parent: number;
}

export interface SiteFile {
    /** The file's context, component, area and item, as they stand in its address: `41/mod_page/content/0`. */
    area: string;
    /** Begins and ends with a slash. */
    filepath: string;
    filename: string;
    mimetype: string;
    timemodified: number;
    author?: string;
    /** Whether anybody may fetch it, such as a course picture. */
    open?: boolean;
    content: Buffer;
}

/** A voyage is the format of a plug-in. */
export type CourseFormat = 'topics' | 'weeks' | 'singleactivity' | 'social' | 'site' | 'voyage';

export interface Course {
    id: number;
    shortname: string;
    fullname: string;
    category: number;
    summary: string;
    format: CourseFormat;
    /** Format options, as `core_course_get_courses_by_field` lists them. */
    formatOptions: Record<string, string | number>;
    startdate: number;
    enddate: number;
    timemodified: number;
    visible: boolean;
    enableCompletion: boolean;
    marker: number;
    sections: Section[];
    enrolment: EnrolmentMethod[];
    groups: Group[];
    customFields: { name: string; shortname: string; type: string; value: string }[];
    blocks: Block[];
    /** The only user who ever sees it. */
    onlyFor?: number;
}

/** A panel beside a course, on the site home or on the dashboard. */
export interface Block {
    id: number;
    /** The kind of block, such as `timeline` or `html`. */
    name: string;
    title: string;
    content: string;
    footer?: string;
    configs?: Record<string, unknown>;
}

export interface EnrolmentMethod {
    id: number;
    type: 'manual' | 'self' | 'guest';
    name: string;
    enabled: boolean;
    /** The key that must be given, or none. */
    key?: string;
}

export interface Group {
    id: number;
    name: string;
    description: string;
    members: Set<number>;
}

export interface Section {
    id: number;
    name: string;
    summary: string;
    visible: boolean;
    /** Why learners cannot open it yet. */
    restriction?: string;
    modules: Module[];
}

export interface Module {
    /** Course module id, unique in the site. */
    id: number;
    instance: number;
    modname: string;
    course: number;
    section: Section;
    name: string;
    intro: string;
    /** Whether the course page shows the intro. */
    showIntro: boolean;
    visible: boolean;
    /** Available, but not shown on the course page. */
    stealth: boolean;
    /** Why learners cannot open it yet. */
    restriction?: string;
    /** The activity that, once complete, lifts the restriction. */
    after?: number;
    indent: number;
    groupmode: number;
    completion: number;
    timemodified: number;
    /** Grows with every change of the content; part of the address of its files. */
    revision: number;
    afterlink: string;
    customdata: unknown;
    /** The document of a page, the address of a link and so on. */
    content: string;
    /** Further values of the activity's own record, in any shape that its functions read. */
    settings: Record<string, unknown>;
}

export interface Completion {
    state: number;
    time: number;
    overrideby: number;
}

/** When something of a user's own changed last, and each of its items if they have ids. */
export interface OwnUpdate {
    time: number;
    items: Map<number, number>;
}

export interface Enrolment {
    user: number;
    course: number;
    role: 'student' | 'teacher';
    lastaccess: number;
}

export interface Session {
    token: string;
    privateToken: string;
    service: string;
    user: number;
    /** A forgotten or ended session is still known, so that the app is told why it is refused. */
    expired: boolean;
}

export interface Mail {
    to: string;
    subject: string;
    text: string;
    /** The address that the reader is to open. */
    link: string;
}

/** Seconds by which the clocks of all sites of this process are ahead of the machine's. */
let lead = 0;
export const setLead = (seconds: number): void => void (lead = seconds);
export const now = (): number => Math.floor(Date.now() / 1000) + lead;
export const minute = 60;
export const hour = 60 * minute;
export const day = 24 * hour;
export const week = 7 * day;
export const secret = (): string => randomBytes(16).toString('hex');

export const context = {
    system: 1,
    user: (id: number): number => 1_000_000 + id,
    category: (id: number): number => 2_000_000 + id,
    course: (id: number): number => 3_000_000 + id,
    module: (id: number): number => 4_000_000 + id,
    block: (id: number): number => 5_000_000 + id,
} as const;

export const siteHomeId = 1;

export class SiteState {
    readonly users = new Map<number, User>();
    /** Where somebody was found last. Courses of thousands are filled by name. */
    private readonly idsByName = new Map<string, number>();
    readonly categories = new Map<number, Category>();
    readonly courses = new Map<number, Course>();
    readonly modules = new Map<number, Module>();
    /** Who is in which course. There are thousands, and most answers of the site ask for those of one user or course. */
    private readonly enrolments = { byUser: new Map<number, Enrolment[]>(), byCourse: new Map<number, Enrolment[]>() };
    /** The blocks of everybody's dashboard. */
    readonly dashboard: Block[] = [];
    /** By area, then by path and name. */
    private readonly files = new Map<string, Map<string, SiteFile>>();
    /** Course-wide settings of the site, as `tool_mobile_get_config` gives them. */
    readonly config = new Map<string, string>();
    /** What the site says before login in place of its usual values. */
    readonly publicConfig: Record<string, unknown> = {};
    /** Functions that this site does not offer, as an older one would not. */
    readonly withoutFunctions = new Set<string>();
    /** What this site's answers lack, by function: names of fields, with dots between those that lie in each other. */
    readonly withoutFields = new Map<string, string[]>();
    /** What this site does otherwise than usual. */
    readonly habits = new Set<Habit>();
    /** What all names and texts end in, as if people had gone on writing. */
    addition = '';
    /** What no cleaning of this site takes out, by the word that stands for it in what people write. */
    readonly uncleaned = new Map<string, string>();
    release = '3.10.1 (Build: 20210118)';
    version = '2020092401';
    /** The style sheet that the site gives its app, if it has one. */
    styleSheet?: string;
    /** What is installed to extend the app. */
    plugins: SitePlugin[] = [];
    /** How much room everybody has for files of their own, in bytes. */
    userQuota = 100 * 1024 * 1024;
    /** The largest file that people may upload, in bytes. */
    largestUpload = 50 * 1024 * 1024;
    /** What the site tells everyone while it is closed. */
    maintenance?: string;
    /** The pages of apps in browsers to which a sign-on may lead back. */
    readonly appPages = new Set<string>();
    private readonly sessions = new Map<string, Session>();
    /** Logins of browsers, by the value of their cookie. */
    readonly webSessions = new Map<string, number>();
    /** Keys that let a browser in once; `until` is in milliseconds. */
    readonly loginKeys = new Map<string, { user: number; until: number }>();
    /** What the site would have sent by e-mail, newest last. */
    readonly mails: Mail[] = [];
    /** Starred courses: `user:course`. */
    readonly favourites = new Set<string>();
    private readonly completions = new Map<string, Completion>();
    private readonly stores = new Map<string, unknown>();
    private nextId = 10_000_000;
    private readonly lastingIds = new Set<number>();
    /** By `user:activity`, then by name. */
    private readonly ownUpdates = new Map<string, Map<string, OwnUpdate>>();
    /** How far the clock of updates is ahead, in seconds. */
    ahead = 0;
    private readonly seed: string;

    /** Two sites with the same seed give out the same tokens, so that a site can restart without logging everyone out. */
    constructor(seed: string) {
        this.seed = seed;
    }

    /** An id that nothing else on the site has, higher than all that were given before. */
    newId(): number {
        return this.nextId++;
    }

    /**
     * The id of something that the school has from the start. It follows from what the thing is called, and from nothing else:
     * what is added to the school leaves all other ids as they are.
     */
    idFor(...names: (string | number)[]): number {
        // Below where the ids of contexts begin.
        const [first, count] = [200_000, 800_000];
        let place = parseInt(hash('md5', names.join('\n')).slice(0, 8), 16) % count;
        while (this.lastingIds.has(first + place)) {
            place = (place + 1) % count;
        }
        this.lastingIds.add(first + place);

        return first + place;
    }

    /** Notes that a user's own part in an activity has changed, such as their `answers`: `core_course_check_updates` tells it. */
    noteUpdate(userId: number, moduleId: number, name: string, itemId?: number): void {
        const key = `${userId}:${moduleId}`;
        const updates = this.ownUpdates.get(key) ?? new Map<string, OwnUpdate>();
        this.ownUpdates.set(key, updates);
        const items = new Map(updates.get(name)?.items);
        const time = now() + this.ahead;
        if (itemId !== undefined) {
            items.set(itemId, time);
        }
        updates.set(name, { time, items });
    }

    updatesOf(userId: number, moduleId: number): [string, OwnUpdate][] {
        return [...(this.ownUpdates.get(`${userId}:${moduleId}`) ?? [])];
    }

    /** The activity with this name. */
    moduleCalled(name: string): Module {
        const module = [...this.modules.values()].find((entry) => entry.name === name);
        if (!module) {
            throw new Error(`There is no activity '${name}'.`);
        }

        return module;
    }

    /** The memory of one component: made on first use, dropped when the site is reset. */
    store<T>(component: string, create: () => T): T {
        if (!this.stores.has(component)) {
            this.stores.set(component, create());
        }

        return this.stores.get(component) as T;
    }

    /** Drops what an activity remembers of what people did in it. */
    forgetWork({ id, modname }: Module): void {
        const name = `mod_${modname}:${id}`;
        [...this.stores.keys()].filter((key) => `${key}:`.startsWith(`${name}:`)).forEach((key) => this.stores.delete(key));
    }

    addFile(file: Omit<SiteFile, 'timemodified'> & { timemodified?: number }): SiteFile {
        const stored = { timemodified: now(), ...file };
        if (!this.files.has(stored.area)) {
            this.files.set(stored.area, new Map());
        }
        this.files.get(stored.area)!.set(stored.filepath + stored.filename, stored);

        return stored;
    }

    removeFile(file: SiteFile): void {
        this.files.get(file.area)?.delete(file.filepath + file.filename);
    }

    /** The files of an area, such as `4000041/mod_page/content/0`. */
    filesIn(area: string): SiteFile[] {
        return [...(this.files.get(area)?.values() ?? [])];
    }

    /** The file at an address: its area, folders and name. */
    file(path: string): SiteFile | undefined {
        for (let slash = path.lastIndexOf('/'); slash > 0; slash = path.lastIndexOf('/', slash - 1)) {
            const file = this.files.get(path.slice(0, slash))?.get(path.slice(slash));
            if (file) {
                return file;
            }
        }

        return undefined;
    }

    /** Who asks when nobody is logged in. */
    get guest(): User {
        return this.userByName('guest')!;
    }

    userByName(username: string): User | undefined {
        const name = username.toLowerCase();
        const known = this.users.get(this.idsByName.get(name) ?? NaN);
        if (known?.username === name) {
            return known;
        }
        for (const user of this.users.values()) {
            this.idsByName.set(user.username, user.id);
            if (user.username === name) {
                return user;
            }
        }

        return undefined;
    }

    coursesOf(userId: number): Course[] {
        return (this.enrolments.byUser.get(userId) ?? []).map((entry) => this.courses.get(entry.course)!);
    }

    membersOf(courseId: number): Enrolment[] {
        return [...(this.enrolments.byCourse.get(courseId) ?? [])];
    }

    enrolment(userId: number, courseId: number): Enrolment | undefined {
        return this.enrolments.byUser.get(userId)?.find((entry) => entry.course === courseId);
    }

    enrol(userId: number, courseId: number, role: Enrolment['role'] = 'student', lastaccess = 0): void {
        if (!this.enrolment(userId, courseId)) {
            const entry = { user: userId, course: courseId, role, lastaccess };
            const { byUser, byCourse } = this.enrolments;
            for (const [index, id] of [
                [byUser, userId],
                [byCourse, courseId],
            ] as const) {
                const entries = index.get(id);
                if (entries) {
                    entries.push(entry);
                } else {
                    index.set(id, [entry]);
                }
            }
        }
    }

    unenrol(userId: number, courseId: number): void {
        const { byUser, byCourse } = this.enrolments;
        byUser.set(userId, byUser.get(userId)?.filter(({ course }) => course !== courseId) ?? []);
        byCourse.set(courseId, byCourse.get(courseId)?.filter(({ user }) => user !== userId) ?? []);
    }

    /** Whether the user sees hidden things and may change the course. */
    teaches(user: User, courseId: number): boolean {
        return user.admin || this.enrolment(user.id, courseId)?.role === 'teacher';
    }

    completionOf(userId: number, moduleId: number): Completion {
        return this.completions.get(`${userId}:${moduleId}`) ?? { state: CompletionState.incomplete, time: 0, overrideby: 0 };
    }

    setCompletion(userId: number, moduleId: number, state: number, overrideby = 0, time = now()): void {
        this.completions.set(`${userId}:${moduleId}`, { state, time, overrideby });
    }

    /** The session of a token, also when it has ended. */
    session(token: string): Session | undefined {
        return this.sessions.get(token);
    }

    /** The user's session with a service: the one under way, or a new one. */
    openSession(userId: number, service: string): Session {
        const earlier = this.sessionsOf(userId).filter((session) => session.service === service);
        const current = earlier.find((session) => !session.expired);
        if (current) {
            return current;
        }
        const session = {
            token: this.derive('token', userId, service, earlier.length),
            privateToken: this.derive('private', userId, service, earlier.length).repeat(2),
            service,
            user: userId,
            expired: false,
        };
        this.sessions.set(session.token, session);

        return session;
    }

    /** Everything that lets somebody in, as far as it was handed out: what must be seen nowhere. */
    secrets(): string[] {
        return [...this.sessions.values()].flatMap(({ token, privateToken }) => [token, privateToken]);
    }

    sessionsOf(userId: number): Session[] {
        return [...this.sessions.values()].filter((session) => session.user === userId);
    }

    /** A key that nobody can guess, and that is the same after a restart with the same seed. */
    derive(...parts: (string | number)[]): string {
        return createHash('md5')
            .update([this.seed, ...parts].join(':'))
            .digest('hex');
    }
}
