/** One build of the app: its files by name, each with the SHA-256 of its content, or nothing if that comes with the drawings. */
export interface AppBuild {
    id: number;
    files: Record<string, string>;
}

/** What the browser may take from the caches by itself, without waking the service worker. Not all browsers can. */
export interface StaticRoute {
    condition: { urlPattern: URLPatternInit; requestDestination?: 'document'; runningStatus?: 'not-running' };
    source: { cacheName: string };
}

const cacheName = 'app';
/** Whoever holds it may fetch or remove files of a whole build. */
const LOCK = 'CoreAppBuilds';

/** The icon set that sites choose from, and languages: far too many files to fetch ahead of their use. Every language needs English. */
const keptOnUse = /^(svg\/|assets\/lang\/(?!en\.json$))/;
/** How long to wait before a file is asked for again, in milliseconds. A new build comes in one go, which a second must not spoil. */
const RETRY_DELAY = 2000;
/** Files whose name changes with their content. */
const hashed = /^[^/]+-[\w-]{8}\.js$/;
/** What a start reads besides the scripts and the page itself. */
const readFirst = /^assets\/(lang\/[^/]+\.json|img\/icon\.svg)$/;
/** What the app itself draws, by file name, all in one file: to keep a file takes a browser as long as a hundred kilobytes. */
const DRAWINGS = 'drawings.json';

/**
 * Keeps the files of one build, so that the app opens without a network. Files are kept under their content's digest: what
 * two builds share is fetched once, and no file of one build is ever taken for that of another.
 */
export class AppFiles {
    private whole?: Promise<boolean>;
    private filling?: Promise<unknown>;
    private drawings?: Record<string, string>;

    constructor(
        private readonly build: AppBuild,
        private readonly base: string,
    ) {}

    /**
     * To wake a service worker takes longer than all the files of a start. Only for a page that is opened in a frame must it be awake.
     * One that is awake may be leaving the page to the server.
     */
    get routes(): StaticRoute[] {
        const find = (pathname: string): URLPatternInit => ({ pathname, search: '', baseURL: this.base });
        const source = { cacheName: this.startCache };

        return [
            { condition: { urlPattern: find(':name.js') }, source: { cacheName } },
            { condition: { urlPattern: find('assets/lang/:name.json') }, source },
            { condition: { urlPattern: find('assets/img/icon.svg') }, source },
            { condition: { urlPattern: find(''), requestDestination: 'document', runningStatus: 'not-running' }, source },
        ];
    }

    /** The name of a file for an address; nothing when it is not the app's own. Pages of the build before may still ask for its scripts. */
    nameOf(url: URL): string | undefined {
        const address = url.origin + url.pathname;
        const name = address === this.base ? 'index.html' : address.slice(this.base.length);

        return address.startsWith(this.base) && (hashed.test(name) || Object.hasOwn(this.build.files, name)) ? name : undefined;
    }

    /**
     * Fetches what is missing. Fails when the server holds another build by now.
     *
     * @param inUse Files that are kept on their first use, and were used before anybody could keep them.
     */
    async keep(inUse: string[] = []): Promise<void> {
        // What another build's worker removes meanwhile would count as kept.
        const fill = async () => (await this.isWhole()) || navigator.locks.request(LOCK, () => this.fill());
        this.filling ??= fill().finally(() => (this.filling = undefined));
        await this.filling;
        this.whole = undefined;
        const names = inUse.filter((name) => Object.hasOwn(this.build.files, name));
        await Promise.all(names.map((name) => this.find(name)));
    }

    /** Leaves the page to the server, which may have a later build. Whoever asks for a file waits until that is so. */
    async forgetPage(): Promise<void> {
        const forgetting = async (): Promise<boolean> => {
            const cache = await caches.open(cacheName);
            await Promise.all([this.mark, this.keyOf('index.html')].map((key) => cache.delete(key)));
            await caches.delete(this.startCache);

            return false;
        };
        await (this.whole = forgetting());
    }

    /**
     * The kept file. Unless its name tells its content, there is none until the whole build is kept, since half of it would be mixed
     * with another.
     */
    async find(name: string): Promise<Response | undefined> {
        if (this.build.files[name] === '') {
            return this.findDrawing(name);
        }
        const kept = await (await caches.open(cacheName)).match(this.keyOf(name));
        if (keptOnUse.test(name)) {
            return kept ?? this.fetchInUse(name).catch(() => undefined);
        }
        if (hashed.test(name)) {
            return kept;
        }
        this.whole ??= this.isWhole();

        return (await this.whole) ? kept : undefined;
    }

    /**
     * Removes what belongs to other builds.
     *
     * @param isAlone Tells, once none is being fetched any more, whether another one is about to take this one's place.
     */
    async removeOthers(isAlone: () => boolean): Promise<void> {
        await navigator.locks.request(LOCK, () => (isAlone() ? this.removeNow() : undefined));
    }

    /** One by one, so that whoever reads meanwhile does not wait for all of it. */
    private async removeNow(): Promise<void> {
        const cache = await caches.open(cacheName);
        const own = new Set([...Object.keys(this.build.files).map((name) => this.keyOf(name)), this.mark]);
        // The latest first, which is the mark: a build that has lost some of its files is not whole.
        for (const request of [...(await cache.keys())].reverse()) {
            if (!own.has(request.url)) {
                await cache.delete(request);
            }
        }
        await Promise.all((await this.listOtherStarts()).map((name) => caches.delete(name)));
    }

    /** Whether the app can start from here. */
    async isWhole(): Promise<boolean> {
        return !!(await (await caches.open(cacheName)).match(this.mark));
    }

    private get startCache(): string {
        return `start-${this.build.id}`;
    }

    private async listOtherStarts(): Promise<string[]> {
        return (await caches.keys()).filter((name) => name.startsWith('start-') && name !== this.startCache);
    }

    private async findDrawing(name: string): Promise<Response | undefined> {
        this.drawings ??= (await (await this.find(DRAWINGS))?.json()) as Record<string, string> | undefined;

        return this.drawings && new Response(this.drawings[name], { headers: { 'Content-Type': 'image/svg+xml' } });
    }

    private get mark(): string {
        return `${this.base}?whole=${this.build.id}`;
    }

    private keyOf(name: string): string {
        return this.base + (hashed.test(name) ? name : `${name}?${encodeURIComponent(this.build.files[name])}`);
    }

    private async fill(): Promise<void> {
        const cache = await caches.open(cacheName);
        const kept = new Set((await cache.keys()).map(({ url }) => url));
        const languages = this.listLanguages(kept);
        const names = Object.keys(this.build.files).filter(
            (name) => this.build.files[name] && (!keptOnUse.test(name) || languages.has(name)),
        );
        const fetchNext = async (): Promise<void> => {
            for (let name = names.pop(); name !== undefined; name = names.pop()) {
                if (!kept.has(this.keyOf(name))) {
                    await cache.put(this.keyOf(name), fitForAll(await this.fetch(name)));
                }
            }
        };
        const ends = await Promise.allSettled(Array.from({ length: 6 }, fetchNext));
        const failed = ends.find((end) => end.status === 'rejected');
        if (failed) {
            // Whoever asks again goes on from here.
            throw failed.reason;
        }

        await Promise.all(
            Object.keys(this.build.files)
                .filter((name) => readFirst.test(name))
                .map((name) => this.copyToStart(name)),
        );
        // Once the page is there, the browser may start from here, and needs the rest.
        await this.copyToStart('index.html', '');
        await cache.put(this.mark, new Response());
    }

    /** Those that a build before this one has kept, since people speak them still. */
    private listLanguages(kept: Set<string>): Set<string> {
        const names = [...kept].map((url) => url.slice(this.base.length).replace(/\?.*/, ''));

        return new Set(names.filter((name) => name.startsWith('assets/lang/')));
    }

    private async copyToStart(name: string, address = name): Promise<void> {
        const kept = await (await caches.open(cacheName)).match(this.keyOf(name));
        // While the app is being developed its build names no files.
        if (kept) {
            await (await caches.open(this.startCache)).put(this.base + address, kept);
        }
    }

    private async fetchInUse(name: string): Promise<Response> {
        const response = await this.fetch(name);
        await (await caches.open(cacheName)).put(this.keyOf(name), fitForAll(response.clone()));
        if (readFirst.test(name)) {
            await this.copyToStart(name);
        }

        return response;
    }

    /** Fetches a file. Fails when the server holds it with another content. */
    private async fetch(name: string): Promise<Response> {
        const options: RequestInit = { cache: 'no-cache', integrity: `sha256-${this.build.files[name]}` };
        let response = await fetch(this.base + name, options).catch(() => undefined);
        if (!response?.ok) {
            await new Promise((resolve) => setTimeout(resolve, RETRY_DELAY));
            // Others on the domain may have set so many cookies that the server refuses to read them.
            response = await fetch(this.base + name, { ...options, credentials: 'omit' });
        }
        if (!response.ok) {
            throw new Error(`${name}: ${response.status}`);
        }

        return response;
    }
}

/**
 * Some servers lead from the page's file to its folder, or name headers that their answers vary with. Browsers open no page whose answer
 * was redirected, and for what varies they find nothing in a cache when they look there by themselves.
 */
function fitForAll(response: Response): Response {
    const varies = !/^(accept-encoding)?$/i.test(response.headers.get('Vary') ?? '');
    if (!varies && !response.redirected) {
        // As it is, the browser may keep a script's compiled form with it.
        return response;
    }
    const headers = new Headers(response.headers);
    headers.delete('Vary');

    return new Response(response.body, { headers });
}
