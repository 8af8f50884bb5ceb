/*
 * Sends stored files to clients and takes uploads into draft areas. The three download routes
 * differ in how they find the user: by a token in the query, a key in the path or a web login.
 * They then share one path through lookup, access check and sending, which also answers range
 * requests. An upload is stored under a key made of area, folder and name, the same form by which
 * downloads look files up.
 */
import { contentArea } from '../activities.ts';
import { Call } from '../call.ts';
import { SiteError } from '../errors.ts';
import type { Exchange } from '../exchange.ts';
import { applyFilters } from '../filters.ts';
import type { DemoSite } from '../site.ts';
import { context, type SiteFile, type User } from '../state.ts';
import { webUser } from './sessions.ts';

/** Sends a file, or the range of it that was asked for. */
function sendFile(exchange: Exchange, file: SiteFile): void {
    const size = file.content.length;
    const headers: Record<string, string> = {
        'Accept-Ranges': 'bytes',
        'Cache-Control': 'private, max-age=0',
        'Last-Modified': new Date(file.timemodified * 1000).toUTCString(),
        ...(exchange.query.get('forcedownload') === '1'
            ? { 'Content-Disposition': `attachment; filename*=UTF-8''${encodeURIComponent(file.filename)}` }
            : {}),
    };
    // Only a single byte range is understood. A header with several ranges, another unit or no
    // numbers gets the whole file with status 200.
    const range = /^bytes=(\d*)-(\d*)$/.exec(exchange.request.headers.range ?? '');
    if (!range || (!range[1] && !range[2])) {
        exchange.send(200, file.mimetype, file.content, headers);
        return;
    }
    // Without a first number the second counts from the end: for 2000 bytes, "bytes=-500" gives
    // 1500 to 1999. A suffix longer than the file starts at 0, and an end beyond the file is cut
    // to the last byte.
    const start = range[1] ? Number(range[1]) : Math.max(0, size - Number(range[2]));
    const end = range[1] && range[2] ? Math.min(Number(range[2]), size - 1) : size - 1;
    // An empty file ends here for every range, since start 0 already equals its size. So does a
    // reversed range such as "bytes=5-2".
    if (start >= size || start > end) {
        exchange.send(416, 'text/plain', '', { 'Content-Range': `bytes */${size}` });
        return;
    }
    // The end of an HTTP range is inclusive but that of subarray is not, hence the added one:
    // "bytes=0-99" sends 100 bytes.
    exchange.send(206, file.mimetype, file.content.subarray(start, end + 1), {
        ...headers,
        'Content-Range': `bytes ${start}-${end}/${size}`,
    });
}

/** The document of a page is made when it is asked for; its images are named relative to it. */
function pageDocument(site: DemoSite, url: string, path: string, user: User): SiteFile | undefined {
    // Subtracting the context of module 0 turns a context id back into a module id, which holds as
    // long as contexts are a fixed base plus the id.
    const id = Number(/^(\d+)\/mod_page\/content\/index\.html$/.exec(path)?.[1] ?? 0) - context.module(0);
    const module = site.state.modules.get(id);

    // Pages alone get a document. It carries no open mark, so it has to pass the module check in
    // checkAccess like a closed file.
    return module?.modname === 'page'
        ? {
              area: contentArea(module),
              filepath: '/',
              filename: 'index.html',
              mimetype: 'text/html; charset=utf-8',
              timemodified: module.timemodified,
              content: Buffer.from(
                  applyFilters(module.content.replaceAll('@@PLUGINFILE@@/', '').replaceAll('@@SITE@@', url), user.lang),
              ),
          }
        : undefined;
}

/**
 * Refuses by throwing and returns nothing when access is granted. The first part of the area holds
 * both level and id: 4000012 is level 4 and id 12, so module 12 decides.
 */
function checkAccess(call: Call, file: SiteFile): void {
    const [contextId, component, filearea] = file.area.split('/');
    const level = Math.floor(Number(contextId) / 1_000_000);
    const id = Number(contextId) % 1_000_000;
    if (file.open) {
        return;
    }
    if (level === 4) {
        call.module(id);
    } else if (level === 3) {
        call.openCourse(id);
    } else if (level === 1 && (filearea === 'draft' || filearea === 'private') && component === 'user' && id !== call.user.id) {
        // Reads the same as the error for a missing file, so the answer does not reveal that
        // another user's file exists.
        throw new SiteError('filenotfound', 'Sorry, the requested file could not be found');
    }
}

/** Sends the file at `path`, when this user may have it. */
async function serve(site: DemoSite, exchange: Exchange, path: string, user: User | undefined): Promise<void> {
    let wanted: string;
    try {
        wanted = decodeURIComponent(path);
    } catch {
        // Broken percent signs make decodeURIComponent throw; the request then goes on through the
        // ordinary lookup instead of failing here.
        wanted = '';
    }
    // The switches get the full path and the bare file name to match against. A true result ends
    // the request before anything is looked up.
    if (await site.switches.spoil(exchange, [exchange.path, wanted.slice(wanted.lastIndexOf('/') + 1)])) {
        return;
    }
    const reader = user ?? site.state.guest;
    // The number after "content" only tells copies of different age apart.
    const key = wanted.replace(/^(\d+\/mod_\w+\/content\/)\d+\//, (_, start: string) => `${start}0/`);
    // Stored files come first under the key with its number set to 0, so content/3/a.png is found
    // as content/0/a.png. The page document is tried with the path as wanted, because its pattern
    // has no number after "content".
    const file = site.state.file(key) ?? pageDocument(site, exchange.siteUrl, wanted, reader);
    try {
        if (!file) {
            throw new SiteError('filenotfound', 'Sorry, the requested file could not be found');
        }
        // Comes after the lookup, so a missing file is a 404 even for visitors. Without a user
        // only open files pass, and with the habit 'closed' not even those.
        if (!user && (!file.open || site.state.habits.has('closed'))) {
            throw new SiteError('invalidtoken', 'Invalid token - token not found');
        }
        checkAccess(new Call(site.state, exchange.siteUrl, reader, { filter: false, fileurl: false }), file);
    } catch (error) {
        const problem = error as SiteError;
        // Both codes mean that something was not found; every other refusal becomes 403.
        const status = problem.errorcode === 'filenotfound' || problem.errorcode === 'invalidrecord' ? 404 : 403;
        exchange.json({ error: problem.message, errorcode: problem.errorcode }, status);
        return;
    }
    // Stays outside the try block, so that a failure while sending is not answered as a refusal.
    sendFile(exchange, file);
}

/**
 * Yields undefined alike for a missing, unknown or expired token. Callers choose the answer: serve
 * falls back to the guest, while upload refuses.
 */
function userOfToken(site: DemoSite, token: unknown): User | undefined {
    const session = typeof token === 'string' ? site.state.session(token) : undefined;

    return session && !session.expired ? site.state.users.get(session.user) : undefined;
}

/** `/webservice/pluginfile.php/...?token=` */
export async function webserviceFile(site: DemoSite, exchange: Exchange): Promise<void> {
    const path = exchange.path.slice('/webservice/pluginfile.php/'.length);
    await serve(site, exchange, path, userOfToken(site, exchange.query.get('token')));
}

/** `/tokenpluginfile.php/KEY/...` */
export async function tokenPluginFile(site: DemoSite, exchange: Exchange): Promise<void> {
    // This habit refuses before the key is read, and with HTML where the wrong key below gets
    // JSON.
    if (site.state.habits.has('keyless')) {
        exchange.html('<h1>Forbidden</h1>', 403);
        return;
    }
    const [, key = '', path = ''] = /^\/tokenpluginfile\.php\/([^/]+)\/(.+)$/.exec(exchange.path) ?? [];
    const user = [...site.state.users.values()].find((entry) => entry.accessKey === key);
    if (!user) {
        exchange.json({ error: 'Incorrect key', errorcode: 'invalidkey' }, 403);
        return;
    }
    await serve(site, exchange, path, user);
}

/** `/pluginfile.php/...`, for browsers that are logged in to the site. */
export async function pluginFile(site: DemoSite, exchange: Exchange): Promise<void> {
    await serve(site, exchange, exchange.path.slice('/pluginfile.php/'.length), webUser(site, exchange));
}

/** Extensions of programs, which this school does not take. */
const refusedTypes = ['bat', 'com', 'exe', 'msi', 'scr'];

/** `/webservice/upload.php`: takes files into a draft area, from where a function fetches them. */
export async function upload(site: DemoSite, exchange: Exchange): Promise<void> {
    const parts = await exchange.parts();
    // A part without a file name is a form field; one with a file name is an upload, even if both
    // share a name.
    const field = (name: string) => parts.find((part) => part.name === name && part.filename === undefined)?.content.toString();
    const files = parts.filter((part) => part.filename !== undefined);
    // Noted before the switches run, so that a spoiled upload still leaves its parameters on
    // record.
    exchange.received.params = [
        { filearea: field('filearea'), itemid: field('itemid'), files: files.map((file) => file.filename) },
    ];
    if (await site.switches.spoil(exchange, [exchange.path])) {
        return;
    }
    // Unlike refused downloads, these pass no status of their own; the client has to read
    // errorcode in the body.
    const refuse = (error: string, errorcode: string) => exchange.json({ error, errorcode, exception: 'brelvo_exception' });
    const user = userOfToken(site, field('token') ?? exchange.query.get('token'));
    if (!user) {
        refuse('Invalid token - token not found', 'invalidtoken');
        return;
    }
    const filearea = field('filearea') ?? 'draft';
    if (filearea !== 'draft') {
        refuse('Only draft areas take files', 'invalidfilearea');
        return;
    }
    if (!files.length) {
        refuse('No file was sent', 'nofile');
        return;
    }

    // A missing, zero or non-numeric itemid gets a new id. Sending back the returned itemid adds
    // more files to the same draft area.
    const itemid = Number(field('itemid') ?? 0) || site.state.newId();
    const area = `${context.user(user.id)}/user/draft/${itemid}`;
    const filepath = field('filepath') ?? '/';
    // Every file gets its own entry in the order sent, so one refused file does not stop the
    // others. A name such as "docs/a.txt" is kept as "a.txt", and one made only of dots becomes
    // "file".
    exchange.json(
        files.map(({ filename = '', mimetype, content }) => {
            // A name is only a name: what looks like a folder in it is dropped, and so are signs that mean something elsewhere.
            const name =
                filename
                    .replace(/^.*[/\\]/, '')
                    .replace(/[\p{Cc}"&':<>`|]/gu, '')
                    .replace(/^\.+$/, '') || 'file';
            if (content.length > site.state.largestUpload) {
                return { filename: name, errortype: 'fileoversized', error: `The file '${name}' is too large` };
            }
            // "setup.EXE" is refused as exe. Without a dot the whole name is compared, so a file
            // called just "exe" is refused too.
            if (refusedTypes.includes(name.slice(name.lastIndexOf('.') + 1).toLowerCase())) {
                return { filename: name, errortype: 'filetypenotallowed', error: `Programs such as '${name}' are not allowed` };
            }
            // Since each file is stored before the next is checked, this also covers two equal
            // names in one request. The key is plain joining, so filepath must bring its slashes
            // at both ends.
            if (site.state.file(area + filepath + name)) {
                return { filename: name, errortype: 'filenameexist', error: `The file '${name}' already exists` };
            }
            site.state.addFile({
                area,
                filepath,
                filename: name,
                mimetype,
                content,
                author: `${user.firstname} ${user.lastname}`,
            });

            return {
                component: 'user',
                contextid: context.user(user.id),
                userid: user.id,
                filearea,
                filename: name,
                filepath,
                itemid,
                license: 'allrightsreserved',
                author: `${user.firstname} ${user.lastname}`,
                source: name,
                filesize: content.length,
            };
        }),
    );
}
