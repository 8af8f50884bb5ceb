/** The parts of a URL. A part that is empty or missing is absent. */
export interface CoreUrlParts {
    protocol?: string;
    domain?: string;
    port?: string;
    credentials?: string;
    username?: string;
    password?: string;
    path?: string;
    query?: string;
    fragment?: string;
}

/** How well-known pages of a site end: what stands before them is the site. */
const SITE_PAGES = [
    '/my/?',
    '/\\?redirect=0',
    '/index\\.php',
    '/course/view\\.php',
    '/login/index\\.php',
    '/mod/page/view\\.php',
];

/** Nobody installs a site deeper than this. */
const MAX_FOLDERS = 5;

/** Questions about addresses that are asked before there is any site. */
export class CoreUrl {
    /** Splits any text as RFC 3986 does, so it also takes what people type. */
    static parse(url: string): CoreUrlParts {
        const [, , protocol, , authority, path, , query, , fragment] =
            url.trim().match(/^(([^:/?#]+):)?(\/\/([^/?#]*))?([^?#]*)(\?([^#]*))?(#(.*))?/s) ?? [];
        const [host = '', credentials] = (authority ?? '').split('@').reverse();
        const [domain, port] = host.split(':');
        const [username, password] = (credentials ?? '').split(':');
        const parts = { protocol, domain, port, credentials, username, password, path, query, fragment };

        return Object.fromEntries(Object.entries(parts).filter(([, part]) => part));
    }

    /** The likely address of the site, without scheme, for the address of one of its pages. */
    static guessBrelvoDomain(url: string): string | null {
        const fullUrl = /^https?:\/\//.test(url) ? url : `https://${url}`;
        const beforePage = fullUrl.match(new RegExp(`^https?://(.+?)(?:${SITE_PAGES.join('|')})`));

        const { domain, port } = CoreUrl.parse(fullUrl);

        return beforePage?.[1] ?? (domain && port ? `${domain}:${port}` : domain) ?? null;
    }

    /** Where the site may begin to which a page belongs: the folders that the page lies in, without scheme, the deepest first. */
    static guessSites(url: string): string[] {
        const guess = CoreUrl.guessBrelvoDomain(url);
        const { domain, port, path = '' } = CoreUrl.parse(/^https?:\/\//.test(url) ? url : `https://${url}`);
        const host = port ? `${domain}:${port}` : domain;
        const folders = path.split('/').filter(Boolean).slice(0, MAX_FOLDERS);
        const sites = folders.map((_, index) => [host, ...folders.slice(0, folders.length - 1 - index)].join('/'));

        return domain ? [...new Set([...sites, ...(guess ? [guess] : []), host!])] : [];
    }

    /** What a site's address may look like: anything without spaces before the query. */
    static getValidBrelvoUrlPattern(): RegExp {
        return /^(([^:/?# ]+):)?(\/\/([^/?# ]*))?([^?# ]*)(\?([^#]*))?(#(.*))?$/;
    }

    static isValidBrelvoUrl(url: string): boolean {
        return CoreUrl.getValidBrelvoUrlPattern().test(url.trim());
    }

    static removeProtocol(url: string): string {
        return url.replace(/^[a-z]+:\/\//i, '');
    }

    /** Whether two addresses name the same site, whatever their schemes. */
    static sameDomainAndPath(urlA: string, urlB: string): boolean {
        const [partsA, partsB] = [urlA, urlB].map((url) => CoreUrl.parse(/^[^/:.?]*:\/\//.test(url) ? url : `https://${url}`));
        const pathOf = (parts: CoreUrlParts) => (parts.path ?? '').replace(/\/$/, '');
        // Behind another port is another server.
        const portOf = ({ port = '' }: CoreUrlParts) => (/^(?:80|443)$/.test(port) ? '' : port);

        return partsA.domain === partsB.domain && portOf(partsA) === portOf(partsB) && pathOf(partsA) === pathOf(partsB);
    }
}
