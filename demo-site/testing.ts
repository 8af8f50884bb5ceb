/*
 * Sends form posts to a running demo site and reads the JSON that comes back. Logging in stores
 * two tokens on the client, and later function calls send the first of them along, so logIn has to
 * be awaited before calls that need a person.
 */
import { demoPassword } from './accounts.ts';
import type { RunningDemoSite } from './server.ts';

/** A client as small as can be, for the site's own tests. */
export class TestClient {
    readonly url: string;
    token = '';
    privateToken = '';

    constructor(site: RunningDemoSite) {
        this.url = site.url;
    }

    /**
     * Resolves to the client itself, so that creating it and logging in fit into one expression.
     */
    async logIn(username: string): Promise<this> {
        const answer = await this.post('/login/token.php', { username, password: demoPassword, service: 'brelvo_mobile_app' });
        const { token, privatetoken } = (await answer.json()) as { token: string; privatetoken: string };
        this.token = token;
        this.privateToken = privatetoken;

        return this;
    }

    post(path: string, fields: Record<string, unknown>): Promise<Response> {
        return fetch(this.url + path, { method: 'POST', body: new URLSearchParams(flatten(fields)) });
    }

    /** Calls a function; what the site refuses comes back as the record that it answers. */
    async call<T>(wsfunction: string, params: Record<string, unknown> = {}): Promise<T> {
        // The fixed fields stand after the spread, so an entry of the same name in params cannot
        // replace the function or the token.
        const answer = await this.post('/webservice/rest/server.php?brelvowsrestformat=json', {
            ...params,
            wsfunction,
            wstoken: this.token,
            brelvowssettingfilter: 'true',
            brelvowssettingfileurl: 'true',
        });

        return (await answer.json()) as T;
    }
}

/**
 * Turns nested values into the bracketed names of a form: { options: [{ name: 'a' }] } becomes
 * options[0][name]=a. An empty list or object yields no field at all, and null is sent as the word
 * null.
 */
function flatten(value: unknown, name = ''): string[][] {
    return typeof value === 'object' && value !== null
        ? Object.entries(value).flatMap(([key, entry]) => flatten(entry, name ? `${name}[${key}]` : key))
        : [[name, String(value)]];
}
