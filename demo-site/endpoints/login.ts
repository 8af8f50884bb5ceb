import type { Exchange } from '../exchange.ts';
import type { DemoSite } from '../site.ts';
import type { User } from '../state.ts';
import { withoutSecrets } from '../switches.ts';

const services = ['brelvo_mobile_app', 'local_mobile'];

interface Refusal {
    error: string;
    errorcode: string;
}

/** Checks a name and a password as the site does before it lets anyone in. */
export function checkLogin(site: DemoSite, username: string, password: string): User | Refusal {
    const user = site.state.userByName(username.trim());
    if (!user || user.password !== password) {
        return { error: 'Invalid login, please try again', errorcode: 'invalidlogin' };
    }
    if (!user.confirmed) {
        return { error: 'You need to confirm your account', errorcode: 'usernotconfirmed' };
    }

    return user;
}

/** `/login/token.php` */
export async function token(site: DemoSite, exchange: Exchange): Promise<void> {
    const form = await exchange.form();
    exchange.received.params = [withoutSecrets(form)];
    if (await site.switches.spoil(exchange, [exchange.path])) {
        return;
    }
    const { username, password, service } = form;
    if (typeof username !== 'string' || typeof password !== 'string' || typeof service !== 'string') {
        const missing = ['username', 'password', 'service'].find((name) => typeof form[name] !== 'string');
        exchange.json({ error: `A required parameter (${missing}) was missing`, errorcode: 'missingparam' });
        return;
    }
    if (site.switches.maintenance !== undefined) {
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
export function extendedServiceCheck(_site: DemoSite, exchange: Exchange): void {
    exchange.json({ code: 3, error: 'The additional features service is not enabled.' });
}

export function launch(_site: DemoSite, exchange: Exchange): void {
    exchange.html('', 501);
}

export function autologin(_site: DemoSite, exchange: Exchange): void {
    exchange.html('', 501);
}
