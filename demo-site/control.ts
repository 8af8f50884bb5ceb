import { strToU8, zipSync } from 'fflate';

import { run } from './endpoints/rest.ts';
import type { Exchange, ReceivedRequest } from './exchange.ts';
import { availablePlugins, type SitePlugin } from './plugins.ts';
import { newBlocks } from './school/blocks.ts';
import { School } from './school/build.ts';
import { takeHabits } from './habits.ts';
import type { DemoSite } from './site.ts';
import { context, now, setLead, type Mail, type Module, type User } from './state.ts';
import { notify, type Notification } from './notifications.ts';
import type { Failure } from './switches.ts';

/** What an activity may be given while the site runs. */
type ModuleChange = Partial<
    Pick<Module, 'name' | 'intro' | 'content' | 'visible' | 'stealth' | 'restriction' | 'completion' | 'groupmode' | 'settings'>
>;

/**
 * What tests may do to a running site, as if its people and its machines did it. Over HTTP each is a POST to
 * `/__control/NAME` whose body is the JSON list of its arguments; the answer holds what it returns as `result`.
 */
export class Control {
    private readonly site: DemoSite;

    constructor(site: DemoSite) {
        this.site = site;
    }

    /** Starts afresh: people, courses, sessions, switches, list of requests. */
    reset(): void {
        this.site.reset();
    }

    /** Makes answers wait. `on` is the name of a function or file, a path, or `*` for everything. */
    slow(milliseconds: number, on = '*'): void {
        this.site.switches.delays.set(on, milliseconds);
    }

    /** Makes the next answers fail, or every so many-th of them. */
    fail(failure: Failure, on = '*', times = Number.MAX_SAFE_INTEGER, every = 1): void {
        this.site.switches.failures.push({ on, failure, times, every, seen: 0 });
    }

    /** Answers a function once more, and nothing after that. */
    loseAfter(name: string): void {
        this.site.switches.lastAnswered = name;
    }

    /** Answers the next requests with HTTP 429. */
    throttle(times: number, retryAfter?: string): void {
        this.site.switches.throttled = { times, retryAfter };
    }

    /** Sets the clocks of this process's sites so many seconds ahead of the machine's. */
    setClock(lead: number): void {
        setLead(lead);
    }

    /** Moves the site to another name of its machine, and gives its new address. Its old one leads there. */
    move(): string {
        const address = new URL(this.site.url);
        address.hostname = 'localhost';
        this.site.switches.movedTo = address.host;

        return address.origin;
    }

    /** Has the web server send a header with every answer, or not any more: `header('X-Frame-Options', 'DENY')`. */
    header(name: string, value?: string): void {
        const { headers } = this.site.switches;
        if (value === undefined) {
            headers.delete(name);
        } else {
            headers.set(name, value);
        }
    }

    /** Ends delays, failures, throttling and strange headers. */
    behave(): void {
        this.site.switches.clear();
    }

    /** What was received since the start, the last reset, or `forgetRequests`. */
    requests(): ReceivedRequest[] {
        return this.site.switches.requests;
    }

    /** The names of the functions that were called since then. */
    calls(): string[] {
        return this.requests().flatMap(({ functions }) => functions);
    }

    forgetRequests(): void {
        this.site.switches.requests = [];
    }

    /** Ends the sessions of a user: the app is told that its token is invalid. */
    expireTokens(username: string): void {
        this.site.state.sessionsOf(this.user(username).id).forEach((session) => (session.expired = true));
    }

    /** Refuses somebody everything, without ending their sessions, or lets them in again. */
    suspend(username: string, isSuspended = true): void {
        this.user(username).suspended = isSuspended;
    }

    /** Gives somebody another name to log in with; the old one may go to somebody else. */
    renameUser(username: string, newName: string): void {
        this.user(username).username = newName;
    }

    forcePasswordChange(username: string): void {
        this.user(username).mustChangePassword = true;
    }

    /** Has the site policy changed: the user must agree again. */
    forcePolicy(username: string): void {
        this.user(username).policyAgreed = false;
    }

    /** Makes a profile field required that the user has not filled in. */
    forceProfile(username: string): void {
        this.user(username).complete = false;
    }

    /** Closes the site with a message, or opens it again. */
    maintenance(message?: string): void {
        this.site.state.maintenance = message;
    }

    /** Lets a sign-on lead back to this page of an app that is hosted elsewhere. */
    allowAppPage(address: string): void {
        this.site.state.appPages.add(address);
    }

    minimumAppVersion(version: string): void {
        this.site.state.publicConfig['tool_mobile_minimumversion'] = version;
    }

    /** Whether leaving an account in the app ends its session. */
    forceLogout(on = true): void {
        this.setConfig('tool_mobile_forcelogout', on ? '1' : '0');
    }

    /** The largest file that people may upload, in bytes. The app knows it when it has read about the site again. */
    limitUploads(bytes: number): void {
        this.site.state.largestUpload = bytes;
    }

    setConfig(name: string, value: string): void {
        this.site.state.config.set(name, value);
    }

    /** Changes what the site says before login, such as `typeoflogin`. */
    setPublicConfig(name: string, value: unknown): void {
        this.site.state.publicConfig[name] = value;
    }

    /** Gives the app a style sheet of the site's own; pictures lie under `/theme/image.php/`. */
    setStyleSheet(css?: string): void {
        this.site.state.styleSheet = css;
    }

    /**
     * Installs plug-ins for the app, by their components, in place of those that there were; all that there are without a list.
     *
     * @param copies How often each: copies have names of their own.
     */
    installPlugins(components?: string[], copies = 1): void {
        const { state } = this.site;
        const wanted = availablePlugins.filter(({ component, isRival }) => components?.includes(component) ?? !isRival);
        state.plugins = Array.from({ length: copies }, (_, copy) =>
            wanted.map((plugin) => ({ ...plugin, addon: plugin.addon + (copy || '') })),
        ).flat();

        const known = state.store('plugins', () => new Set<SitePlugin>());
        for (const plugin of wanted.filter((entry) => !known.has(entry))) {
            known.add(plugin);
            plugin.school?.(new School(state));
        }
    }

    /** Has these types of blocks on everybody's dashboard; all that there are without a list. */
    setDashboard(names?: string[]): void {
        const { state } = this.site;
        state.dashboard.splice(0, Infinity, ...newBlocks(state, names));
    }

    /** Makes the site an older one: its release, and functions that it lacks. */
    beOlder(release: string, version: string, withoutFunctions: string[] = []): void {
        const { state } = this.site;
        state.release = release;
        state.version = version;
        withoutFunctions.forEach((name) => state.withoutFunctions.add(name));
    }

    /** Switches a function off, or on again. */
    allow(name: string, isAllowed: boolean): void {
        const { withoutFunctions } = this.site.state;
        if (isAllowed) {
            withoutFunctions.delete(name);
        } else {
            withoutFunctions.add(name);
        }
    }

    /** Has a function answer without fields that sites may leave out: `leaveOut('mod_quiz_get_user_attempts', 'attempts.layout')`. */
    leaveOut(name: string, ...fields: string[]): void {
        this.site.state.withoutFields.set(name, fields);
    }

    /** Has everybody add a word to all that they wrote: names, texts, messages. */
    addToTexts(addition: string): void {
        this.site.state.addition = addition;
    }

    /** Has a word that people write stand for HTML that the site gives out without cleaning it. */
    leaveUncleaned(word: string, html: string): void {
        this.site.state.uncleaned.set(word, html);
    }

    /** Makes the site one that knows no conversations, only messages from one person to another. */
    olderMessaging(): void {
        takeHabits(this.site.state, ['old']);
    }

    /** The course module id of the activity with this name. */
    findModule(name: string): number {
        return this.site.state.moduleCalled(name).id;
    }

    /** What the learners of a course can open. */
    findActivities(course: number): { name: string; modname: string }[] {
        return [...this.site.state.modules.values()]
            .filter((module) => module.course === course && module.visible && !module.restriction && module.modname !== 'label')
            .map(({ name, modname }) => ({ name, modname }));
    }

    /** The address of the activity's page on the site. */
    findAddress(name: string): string {
        const { id, modname } = this.site.state.moduleCalled(name);

        return `${this.site.url}/mod/${modname}/view.php?id=${id}`;
    }

    /** The name of the first activity of a kind. */
    findActivity(modname: string): string {
        return [...this.site.state.modules.values()].find((module) => module.modname === modname)!.name;
    }

    /** Has somebody leave a course, or take part in it again. */
    setMember(username: string, course: number, role?: 'student' | 'teacher'): void {
        const { id } = this.user(username);
        if (role) {
            this.site.state.enrol(id, course, role);
        } else {
            this.site.state.unenrol(id, course);
        }
    }

    /** Puts a teacher into these groups, and lets them see no others where groups are separate. */
    limitToGroups(username: string, ids: number[]): void {
        const user = this.user(username);
        user.seesOwnGroups = true;
        [...this.site.state.courses.values()]
            .flatMap(({ groups }) => groups)
            .filter(({ id }) => ids.includes(id))
            .forEach(({ members }) => members.add(user.id));
    }

    /** Changes an activity as a teacher would. Of `settings` only those given change. */
    changeModule(id: number, { settings, ...values }: ModuleChange): void {
        const module = this.site.state.modules.get(id);
        if (!module) {
            throw new Error(`There is no activity ${id}.`);
        }
        Object.assign(module, values, {
            settings: { ...module.settings, ...settings },
            timemodified: Math.max(now(), module.timemodified) + 1,
            revision: module.revision + 1,
        });
    }

    /** Deletes what people did in an activity, as teachers do who use a course again. */
    emptyActivity(name: string): void {
        this.site.state.forgetWork(this.site.state.moduleCalled(name));
    }

    /** Puts another content into a file of an activity, such as `package/0/exercise.h5p`, and perhaps another name. */
    changeFile(activity: string, path: string, content: Buffer, filename?: string): void {
        const { id, modname } = this.site.state.moduleCalled(activity);
        const file = this.site.state.file(`${context.module(id)}/mod_${modname}/${path}`)!;
        Object.assign(file, { content, timemodified: now() });
        if (filename) {
            this.site.state.removeFile(file);
            this.site.state.addFile({ ...file, filename });
        }
    }

    /** Puts other files into a package that keeps score. */
    changePackage(activity: string, files: Record<string, string>): void {
        const packed = zipSync(Object.fromEntries(Object.entries(files).map(([name, text]) => [name, strToU8(text)])));
        this.changeFile(activity, 'package/1/shore.zip', Buffer.from(packed));
    }

    /** Loses a file of an activity: `package/0/exercise.h5p`. */
    loseFile(activity: string, path: string): void {
        const { id, modname } = this.site.state.moduleCalled(activity);
        this.site.state.removeFile(this.site.state.file(`${context.module(id)}/mod_${modname}/${path}`)!);
    }

    /** Puts a file into an activity, such as a picture of a text: `mod_forum/post/7/crab.png`. Gives its address. */
    addFile(activity: string, path: string, content: string | Buffer = 'a file'): string {
        const { id } = this.site.state.moduleCalled(activity);
        const parts = path.split('/');
        const filename = parts.pop()!;
        const area = `${context.module(id)}/${parts.join('/')}`;
        this.site.state.addFile({ area, filepath: '/', filename, content: Buffer.from(content), mimetype: 'image/png' });

        return `${this.site.url}/webservice/pluginfile.php/${area}/${filename}`;
    }

    /** Has somebody upload files in a browser, by their folders and names: `{ '/drafts/essay.txt': 'One' }`. Gives the draft area. */
    fillDraft(username: string, contents: Record<string, string>): number {
        const { state } = this.site;
        const id = state.newId();
        for (const [path, content] of Object.entries(contents)) {
            const start = path.lastIndexOf('/') + 1;
            state.addFile({
                area: `${context.user(this.user(username).id)}/user/draft/${id}`,
                filepath: path.slice(0, start),
                filename: path.slice(start),
                mimetype: path.endsWith('.html') ? 'text/html' : path.endsWith('.svg') ? 'image/svg+xml' : 'text/plain',
                content: Buffer.from(content),
            });
        }

        return id;
    }

    /** The text of a file at its address. */
    readFile(address: string): string {
        const path = decodeURIComponent(new URL(address).pathname.replace(/^.*?pluginfile\.php\//, ''));

        return this.site.state.file(path)!.content.toString();
    }

    /**
     * Has somebody use the site elsewhere, through one of its functions: `act('teacher', 'mod_forum_add_discussion', { ... })`.
     * What changes counts as changed from the next second on.
     */
    async act(username: string, name: string, params: Record<string, unknown> = {}): Promise<unknown> {
        const { state, url } = this.site;
        state.ahead = 1;
        try {
            return await run(this.site, url, { user: this.user(username) }, name, params, {
                filter: true,
                fileurl: true,
                plainNames: true,
            });
        } finally {
            state.ahead = 0;
        }
    }

    /** What a function answers to somebody with all texts as the site keeps them. */
    readStored(username: string, name: string, params: Record<string, unknown> = {}): Promise<unknown> {
        const settings = { filter: false, fileurl: false, plainNames: true };

        return run(this.site, this.site.url, { user: this.user(username) }, name, params, settings);
    }

    /** Tells a user something; `about` is the name of an activity to which it leads. */
    notify(username: string, notification: Partial<Notification>): number {
        return notify(this.site.state, this.user(username).id, notification).id;
    }

    /** Changes how far a user is with an activity. */
    setCompletion(username: string, module: number, state: number): void {
        this.site.state.setCompletion(this.user(username).id, module, state);
    }

    completion(username: string, module: number): number {
        return this.site.state.completionOf(this.user(username).id, module).state;
    }

    /** The tokens and private tokens that the site has given out. */
    secrets(): string[] {
        return this.site.state.secrets();
    }

    /** What the site sent by e-mail, with the links to open. */
    mails(): Mail[] {
        return this.site.state.mails;
    }

    async answer(exchange: Exchange): Promise<void> {
        const name = exchange.path.slice('/__control/'.length);
        const own = Object.getOwnPropertyNames(Control.prototype).filter(
            (key) => !['constructor', 'answer', 'user'].includes(key),
        );
        if (exchange.method !== 'POST' || !own.includes(name)) {
            exchange.json({ error: `POST to /__control/ followed by one of: ${own.join(', ')}` }, 404);
            return;
        }
        try {
            const body = (await exchange.body()).toString('utf8');
            const given: unknown = body ? JSON.parse(body) : [];
            const action = this[name as keyof this] as (...args: unknown[]) => unknown;
            exchange.json({ result: (await action.apply(this, Array.isArray(given) ? given : [given])) ?? null });
        } catch (error) {
            exchange.json({ error: (error as Error).message }, 400);
        }
    }

    private user(username: string): User {
        const user = this.site.state.userByName(username);
        if (!user) {
            throw new Error(`There is no user ${username}.`);
        }

        return user;
    }
}
