import type { SiteState, User } from './state.ts';

/** Asks a new user to confirm the e-mail address. `redirect` is where the page that confirms it leads. */
export function sendConfirmation(site: SiteState, url: string, user: User, redirect: string): void {
    const key = site.derive('confirm', user.id);
    site.mails.push({
        to: user.email,
        subject: 'Tidewater School: account confirmation',
        text: `Hello ${user.firstname}, confirm your new account here:`,
        link: `${url}/login/confirm.php?data=${key}/${user.username}${redirect ? `&redirect=${encodeURIComponent(redirect)}` : ''}`,
    });
}
