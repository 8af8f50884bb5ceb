import { createHash } from 'node:crypto';

import type { Exchange } from '../exchange.ts';
import { escapeHtml } from '../filters.ts';
import type { DemoSite } from '../site.ts';
import type { User } from '../state.ts';
import { withoutSecrets } from '../switches.ts';
import { form, layout } from './layout.ts';
import { openWebSession, webUser } from './sessions.ts';

const services = ['brelvo_mobile_app', 'local_mobile'];

interface Refusal {
    error: string;
    errorcode: string;
}

/** Checks a name and a password as the site does before it lets anyone in. */
export function checkLogin(site: DemoSite, username: string, password: string): User | Refusal {
    const user = site.state.userByName(username.trim());
    if (!user || user === site.state.guest || user.password !== password) {
        return { error: 'Invalid login, please try again', errorcode: 'invalidlogin' };
    }
    if (!user.confirmed) {
        return { error: 'You need to confirm your account', errorcode: 'usernotconfirmed' };
    }

    return user;
}

/** `/login/token.php` */
export async function token(site: DemoSite, exchange: Exchange): Promise<void> {
    const fields = await exchange.form();
    exchange.received.params = [withoutSecrets(fields)];
    if (await site.switches.spoil(exchange, [exchange.path])) {
        return;
    }
    const { username, password, service } = fields;
    if (typeof username !== 'string' || typeof password !== 'string' || typeof service !== 'string') {
        const missing = ['username', 'password', 'service'].find((name) => typeof fields[name] !== 'string');
        exchange.json({ error: `A required parameter (${missing}) was missing`, errorcode: 'missingparam' });
        return;
    }
    if (site.state.maintenance !== undefined) {
        exchange.json({ error: 'The site is undergoing maintenance', errorcode: 'sitemaintenance' });
        return;
    }
    const user = checkLogin(site, username, password);
    if ('error' in user) {
        exchange.json(user);
        return;
    }
    if (user.mustChangePassword) {
        exchange.json({ error: 'You must change your password to proceed.', errorcode: 'forcepasswordchangenotice' });
        return;
    }
    if (!services.includes(service)) {
        exchange.json({ error: 'Web service is not available', errorcode: 'servicenotavailable' });
        return;
    }
    const session = site.state.openSession(user.id, service);
    exchange.json({ token: session.token, privatetoken: session.privateToken });
}

/** `/local/mobile/check.php`: this site has no extended service; the standard one serves all. */
export async function extendedServiceCheck(site: DemoSite, exchange: Exchange): Promise<void> {
    if (!(await site.switches.spoil(exchange, [exchange.path]))) {
        exchange.json({ code: 3, error: 'The additional features service is not enabled.' });
    }
}

const ownSchemes = /^(https?|javascript|data|file|blob|vbscript|about)$/i;

/**
 * Whether the answer may go there. An app that runs in a browser cannot be opened by a scheme of its own, and names one of its
 * pages. The site lists those, or anybody could have the token sent to them; apps on this very machine need no place in the list.
 */
function isOfApp(site: DemoSite, urlscheme: unknown): urlscheme is string {
    if (typeof urlscheme !== 'string') {
        return false;
    }
    const page = /^https?:\/\//i.test(urlscheme) ? URL.parse(urlscheme) : null;

    return page
        ? urlscheme.endsWith('#') && (/(^|\.)localhost$/.test(page.hostname) || site.state.appPages.has(urlscheme.slice(0, -1)))
        : /^[a-z][a-z0-9+.-]*$/i.test(urlscheme) && !ownSchemes.test(urlscheme);
}

/**
 * `/local/mobile/launch.php` and `/admin/tool/mobile/launch.php`: logs in on the site's own page, then hands the app a token
 * through its URL scheme. A request with the header `X-Demo-Login: student` skips the page and is redirected at once.
 */
export async function launch(site: DemoSite, exchange: Exchange): Promise<void> {
    const { service, passport, urlscheme = 'quenlarkapp', username, password } = await exchange.form();
    if (await site.switches.spoil(exchange, [exchange.path])) {
        return;
    }
    if (typeof service !== 'string' || typeof passport !== 'string' || !services.includes(service)) {
        exchange.html(layout('Log in', '<p>This address lacks what the app should have given.</p>'), 400);
        return;
    }
    if (!isOfApp(site, urlscheme)) {
        exchange.html(layout('Log in', '<p>Only apps can be opened from here.</p>'), 400);
        return;
    }

    const driven = exchange.request.headers['x-demo-login'];
    let user = typeof driven === 'string' ? site.state.userByName(driven) : webUser(site, exchange);
    let problem = '';
    if (!user && exchange.method === 'POST') {
        const checked = checkLogin(site, String(username ?? ''), String(password ?? ''));
        if ('error' in checked) {
            problem = checked.error;
        } else {
            user = checked;
        }
    }
    if (!user) {
        const fields = [
            { name: 'username', label: 'Username' },
            { name: 'password', label: 'Password', type: 'password' },
        ];
        exchange.html(layout('Log in to Tidewater School', form(fields, 'Log in', problem)));
        return;
    }

    const session = site.state.openSession(user.id, service);
    const signature = createHash('md5')
        .update(exchange.siteUrl + passport)
        .digest('hex');
    const answer = Buffer.from([signature, session.token, session.privateToken].join(':::')).toString('base64');
    const address = `${urlscheme}://token=${answer}`;
    if (driven) {
        exchange.redirect(address);
        return;
    }
    const link = escapeHtml(address);
    exchange.html(
        layout(
            'You are logged in',
            `<p>The app opens now. If it does not, <a id="launchapp" href="${link}">open it from here</a>.</p>` +
                `<script>location.href = document.getElementById('launchapp').href</script>`,
        ),
        200,
        openWebSession(site, user),
    );
}

/** `/admin/tool/mobile/autologin.php`: a key from the app lets its user's browser in, once. */
export function autologin(site: DemoSite, exchange: Exchange): void {
    const key = exchange.query.get('key') ?? '';
    const userId = Number(exchange.query.get('userid'));
    const known = site.state.loginKeys.get(key);
    site.state.loginKeys.delete(key);
    const user = known && known.user === userId && known.until > Date.now() ? site.state.users.get(userId) : undefined;
    const wanted = URL.parse(exchange.query.get('urltogo') ?? '/', exchange.siteUrl);
    const target = wanted && wanted.origin === exchange.siteUrl ? wanted.href : `${exchange.siteUrl}/`;
    exchange.redirect(target, user ? openWebSession(site, user) : {});
}
