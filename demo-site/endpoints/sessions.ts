import type { Exchange } from '../exchange.ts';
import type { DemoSite } from '../site.ts';
import { secret, type User } from '../state.ts';

/** Logins of browsers, which hold a cookie instead of a token. */
const cookieName = 'BrelvoSession';

export function webUser(site: DemoSite, exchange: Exchange): User | undefined {
    const id = site.state.webSessions.get(exchange.cookie(cookieName) ?? '');

    return id === undefined ? undefined : site.state.users.get(id);
}

/** Logs the browser in; the header goes with the answer. */
export function openWebSession(site: DemoSite, user: User): Record<string, string> {
    const key = secret();
    site.state.webSessions.set(key, user.id);

    return { 'Set-Cookie': `${cookieName}=${key}; Path=/; HttpOnly; SameSite=Lax` };
}

export function closeWebSession(site: DemoSite, exchange: Exchange): Record<string, string> {
    site.state.webSessions.delete(exchange.cookie(cookieName) ?? '');

    return { 'Set-Cookie': `${cookieName}=; Path=/; Max-Age=0` };
}
