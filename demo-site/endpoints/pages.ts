/*
 * Serves the web pages that a browser sees. showPage picks a page by its path, gives site.switches
 * the chance to answer instead, and then runs the page, which writes its own answer to the
 * exchange. Pages that show school content do so through a Call made for the browser's user or the
 * guest, which decides what is visible and prepares the texts. The pages that handle forms change
 * the user objects in site.state directly, so later requests see the new values. A SiteError
 * thrown by a page is turned into an answer at the end of showPage.
 */
import encodeQR from 'qr';

import { activityKinds } from '../activities.ts';
import { Call } from '../call.ts';
import { SiteError } from '../errors.ts';
import type { Exchange } from '../exchange.ts';
import { escapeHtml, plainText } from '../filters.ts';
import { fullName } from '../people.ts';
import { zonesOfTheShore } from '../school/drawings.ts';
import type { DemoSite } from '../site.ts';
import { context, type Course, type Module, type User } from '../state.ts';
import { form, layout } from './layout.ts';
import { checkLogin } from './login.ts';
import { closeWebSession, openWebSession, webUser } from './sessions.ts';

/** The site's own web pages: plain, but there, so that "open in the browser" opens something. */

type Page = (site: DemoSite, exchange: Exchange) => Promise<void> | void;

/**
 * Escapes both arguments, so callers pass plain text and must not escape it beforehand.
 */
const link = (href: string, text: string): string => `<a href="${escapeHtml(href)}">${escapeHtml(text)}</a>`;
/**
 * Entries are inserted as markup, so each must already be escaped or come from link.
 */
const list = (entries: string[]): string => `<ul>${entries.map((entry) => `<li>${entry}</li>`).join('')}</ul>`;

/**
 * Without a web session the guest takes the user's place, so call.user is always set, and pages
 * recognise a guest by comparing it with site.state.guest.
 */
const caller = (site: DemoSite, exchange: Exchange): Call =>
    new Call(site.state, exchange.siteUrl, webUser(site, exchange) ?? site.state.guest, {
        filter: true,
        fileurl: false,
        isPage: true,
    });

/** Where to go after logging in: only within this site. */
function goal(exchange: Exchange, wanted: unknown): string {
    // Relative addresses are resolved against the site: "/my/" stays here, while "//elsewhere/x"
    // gets another origin and ends at the home page. URL.parse gives null for an unreadable
    // address instead of throwing. The comparison needs siteUrl to be a bare origin, without a
    // path or a final slash.
    const url = typeof wanted === 'string' ? URL.parse(wanted, exchange.siteUrl) : null;

    return url?.origin === exchange.siteUrl ? url.href : `${exchange.siteUrl}/`;
}

function toLogin(exchange: Exchange): void {
    // request.url holds path and query, and encoding keeps both inside the one goto parameter;
    // otherwise the "&" in "/user/view.php?id=5&x=1" would end it early.
    const here = exchange.siteUrl + (exchange.request.url ?? '/');
    exchange.redirect(`${exchange.siteUrl}/login/index.php?goto=${encodeURIComponent(here)}`);
}

/** A page for those who are logged in; others log in first. */
const forUsers =
    (page: (site: DemoSite, exchange: Exchange, user: User) => Promise<void> | void): Page =>
    (site, exchange) => {
        const user = webUser(site, exchange);

        // The wrapped page gets the user already found, so it needs no check of its own for a
        // missing session.
        return user ? page(site, exchange, user) : toLogin(exchange);
    };

const courseLink = (call: Call, course: Course): string => link(`/course/view.php?id=${course.id}`, call.name(course.fullname));

const home: Page = (site, exchange) => {
    const call = caller(site, exchange);
    const guest = call.user === site.state.guest;
    const courses = [...site.state.courses.values()].filter((course) => course.id > 1 && call.canSee(course));
    const greeting = guest
        ? `<p>${link('/login/index.php', 'Log in')} or ${link('/login/signup.php', 'create an account')}.</p>`
        : `<p>You are ${escapeHtml(fullName(call.user))}. ${link('/login/logout.php', 'Log out')}</p>`;
    exchange.html(layout('Tidewater School', greeting + list(courses.map((course) => courseLink(call, course)))));
};

const login: Page = async (site, exchange) => {
    const { username, password, goto } = await exchange.form();
    let problem = '';
    if (exchange.method === 'POST') {
        const user = checkLogin(site, String(username ?? ''), String(password ?? ''));
        // A refusal is told from a user only by its error property, so User must never get a
        // property of that name.
        if (!('error' in user)) {
            // A user who must change the password goes there first, and goto is dropped. The web
            // session is opened in both cases, because the change page sends anyone without one
            // back to the login.
            const next = user.mustChangePassword ? `${exchange.siteUrl}/login/change_password.php` : goal(exchange, goto);
            exchange.redirect(next, openWebSession(site, user));
            return;
        }
        problem = user.error;
    }
    const fields = [
        { name: 'username', label: 'Username' },
        { name: 'password', label: 'Password', type: 'password' },
    ];
    const more = `<p>${link('/login/forgot_password.php', 'Forgotten your password?')}</p>`;
    exchange.html(layout('Log in', form(fields, 'Log in', problem) + more));
};

/** Asks first: any page could lead here. */
const logout: Page = (site, exchange) => {
    if (exchange.method === 'POST') {
        exchange.redirect(`${exchange.siteUrl}/`, closeWebSession(site, exchange));
    } else {
        // A form without fields is just a button that posts to this same address, which then takes
        // the branch above.
        exchange.html(layout('Log out', `<p>Do you really want to log out?</p>${form([], 'Continue')}`));
    }
};

/**
 * Shared by both pages that set a password; its name must match the property that takePassword
 * reads.
 */
const newPassword = { name: 'newpassword', label: 'New password', type: 'password' };

/** Sets the password that was typed. Returns whether there was a good one. */
async function takePassword(exchange: Exchange, user: User): Promise<boolean> {
    // On GET there is nothing to read, so the result is false and the user stays untouched.
    const { newpassword } = exchange.method === 'POST' ? await exchange.form() : {};
    // Seven characters are refused and eight accepted; a missing field counts as too short.
    if (typeof newpassword !== 'string' || newpassword.length < 8) {
        return false;
    }
    user.password = newpassword;
    // Clearing this ends the detour after login and lets checkAccount in rest.ts pass the user
    // again.
    user.mustChangePassword = false;

    return true;
}

/**
 * takePassword also returns false when the form is merely opened, so the method decides whether
 * that was a mistake worth reporting.
 */
const tooShort = (exchange: Exchange): string =>
    exchange.method === 'POST' ? 'Passwords must be at least 8 characters long.' : '';

const changePassword = forUsers(async (_site, exchange, user) => {
    const done = await takePassword(exchange, user);
    exchange.html(
        layout(
            'Change password',
            done ? '<p>Password has been changed.</p>' : form([newPassword], 'Save changes', tooShort(exchange)),
        ),
    );
});

const forgotPassword: Page = async (site, exchange) => {
    const known = site.state.loginKeys.get(exchange.query.get('token') ?? '');
    // The limit is in milliseconds, like Date.now(). An expired key is treated just like an
    // unknown one.
    const user = known && known.until > Date.now() ? site.state.users.get(known.user) : undefined;
    if (!user) {
        exchange.html(layout('Forgotten password', '<p>Ask for a new password in the app. The link in the mail leads here.</p>'));
        return;
    }
    if (await takePassword(exchange, user)) {
        // The key is used up only once a password has been accepted, so after one that was too
        // short the same link still works.
        site.state.loginKeys.delete(exchange.query.get('token')!);
        exchange.html(layout('Forgotten password', '<p>Your password has been set.</p>'));
        return;
    }
    exchange.html(layout('Set a new password', form([newPassword], 'Save changes', tooShort(exchange))));
};

const confirm: Page = (site, exchange) => {
    // The data has the form key/username: "abc/anna" gives the key "abc" and the name "anna".
    // Missing data leaves both empty.
    const [key, username = ''] = (exchange.query.get('data') ?? '').split('/');
    const user = site.state.userByName(username);
    // An unknown name and a wrong key get the same answer, and nothing is changed before both
    // checks have passed.
    if (!user || key !== site.state.derive('confirm', user.id)) {
        exchange.html(layout('Confirm your account', '<p>Invalid confirmation data</p>'), 400);
        return;
    }
    user.confirmed = true;
    const wanted = exchange.query.get('redirect');
    // Besides confirming, this answer opens a web session, so the linked page finds the user
    // logged in. Without a redirect, goal gives the home page and the link reads "Courses".
    exchange.html(
        layout(
            `Thanks, ${fullName(user)}`,
            `<p>Your registration has been confirmed.</p><p>${link(goal(exchange, wanted), wanted ? 'Continue' : 'Courses')}</p>`,
        ),
        200,
        openWebSession(site, user),
    );
};

const policy: Page = (site, exchange) => {
    const user = webUser(site, exchange);
    // Handled before the answer is put together, so the same response already thanks the user.
    if (user && exchange.method === 'POST') {
        user.policyAgreed = true;
    }
    const text = '<p>Be kind, share what you know, and post no pictures of people who did not agree.</p>';
    // Three cases: thanks for those who agreed, a button for users who have not, and the bare text
    // for visitors without a session.
    const answer = user?.policyAgreed ? '<p>You agreed. Thank you!</p>' : user ? form([], 'I agree') : '';
    exchange.html(layout('Site policy', text + answer));
};

const editProfile = forUsers(async (_site, exchange, user) => {
    const { city } = exchange.method === 'POST' ? await exchange.form() : {};
    // A blank city changes nothing. A real one also marks the account complete, which checkAccount
    // in rest.ts demands for most functions.
    if (typeof city === 'string' && city.trim()) {
        user.city = city.trim();
        user.complete = true;
    }
    // Until the profile is complete the field starts empty, even if a city is stored.
    const fields = [{ name: 'city', label: 'City or town', value: user.complete ? user.city : '' }];
    exchange.html(
        layout(
            `Profile of ${fullName(user)}`,
            form(fields, 'Update profile') + (user.complete ? '<p>All is filled in.</p>' : ''),
        ),
    );
});

/** Logs the app in when it scans this. */
function loginCode(site: DemoSite, exchange: Exchange, user: User): string {
    // Runs each time users open their own profile, so showing the page has a side effect: it opens
    // an app session.
    const { token, privateToken } = site.state.openSession(user.id, 'brelvo_mobile_app');
    const address = `quenlarkapp://${exchange.siteUrl}?token=${token}&privateToken=${privateToken}`;
    // Low error correction leaves more room for data, which keeps the code for this long address
    // coarser and easier to scan. The border of 4 modules is the quiet zone that scanners expect.
    const code = encodeQR(address, 'svg', { ecc: 'low', border: 4 });

    return `<h2>Mobile app</h2><p>Scan this code in the app to log in.</p><div id="login-code" style="max-width: 16rem">${code}</div>`;
}

const profile = forUsers((site, exchange) => {
    const call = caller(site, exchange);
    // A missing id becomes 0 and a non-numeric one NaN; when no user is found, the page shows the
    // caller's own profile.
    const user = site.state.users.get(Number(exchange.query.get('id'))) ?? call.user;
    const text = call.text(user.description) + `<p>${escapeHtml(user.city)}</p>`;
    // The login code holds tokens for the account shown, so it appears only when that is the
    // caller's own.
    exchange.html(layout(fullName(user), text + (user === call.user ? loginCode(site, exchange, user) : '')));
});

const course: Page = (site, exchange) => {
    const call = caller(site, exchange);
    // The result is used without a check, so a course that cannot be opened has to be reported by
    // throwing; showPage answers a SiteError.
    const found = call.openCourse(Number(exchange.query.get('id')));
    // Kinds marked noView have no page to link to, so their intro stands in the list itself.
    const row = (module: Module) =>
        activityKinds[module.modname].noView
            ? call.text(module.intro, call.introArea(module))
            : link(`/mod/${module.modname}/view.php?id=${module.id}`, call.name(module.name));
    const sections = found.sections
        .filter((section) => section.visible)
        .map((section) => {
            // Stealth modules are left out here even if canOpen accepts them. A section with
            // nothing to show keeps its heading above an empty list.
            const shown = section.modules.filter((module) => call.canOpen(module) && !module.stealth);

            return `<h2>${escapeHtml(call.name(section.name))}</h2>${list(shown.map(row))}`;
        });
    exchange.html(layout(call.name(found.fullname), call.text(found.summary) + sections.join('')));
};

const activity: Page = (site, exchange) => {
    const call = caller(site, exchange);
    // "/mod/page/view.php" gives "page", which is handed on together with the id. showPage sends
    // only paths of this form here, so the empty fallback just satisfies the types.
    const [, modname] = /^\/mod\/(\w+)\//.exec(exchange.path) ?? [];
    const module = call.module(Number(exchange.query.get('id')), modname);
    const intro = call.text(module.intro, call.introArea(module));
    // For a url module the content is the address itself. Other kinds hold text, passed with the
    // place of its files, which ends in "/mod_page/content/3" for revision 3 of a page.
    const content =
        module.modname === 'url'
            ? `<p>${link(module.content, module.content)}</p>`
            : call.text(module.content, `${context.module(module.id)}/mod_${module.modname}/content/${module.revision}`);
    exchange.html(layout(call.name(module.name), intro + content));
};

/** The mails that the site would have sent, for people who try the sign-up without a test at hand. */
const mails: Page = (site, exchange) => {
    const entries = site.state.mails.map(
        (mail) =>
            `<strong>${escapeHtml(mail.subject)}</strong> to ${escapeHtml(mail.to)}<br>${escapeHtml(mail.text)}<br>${link(mail.link, 'Open')}`,
    );
    // reverse works in place, but on the array that map has just made, so the order of
    // site.state.mails is kept. The mail added last comes first.
    exchange.html(layout('Mails sent by this site', entries.length ? list(entries.reverse()) : '<p>None yet.</p>'));
};

/** Icons of activities, and the picture of people who have none. */
const icon: Page = (_site, exchange) => {
    // Takes the last part of the path without its extension: ".../forum.svg" gives "forum" and so
    // an icon with the letter F. An empty name shows a question mark.
    const name = plainText(exchange.path.slice(exchange.path.lastIndexOf('/') + 1).replace(/\.\w+$/, ''));
    const drawn =
        name === 'f1'
            ? '<rect width="24" height="24" fill="#d9dde3"/><circle cx="12" cy="9" r="4" fill="#7c8896"/><path d="M3 24a9 9 0 0118 0z" fill="#7c8896"/>'
            : `<rect width="24" height="24" rx="5" fill="#17607a"/><text x="12" y="17" font-size="13" fill="#fff" text-anchor="middle" font-family="sans-serif">${escapeHtml((name[0] ?? '?').toUpperCase())}</text>`;
    exchange.send(
        200,
        'image/svg+xml',
        `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24" width="96" height="96">${drawn}</svg>`,
        { 'Cache-Control': 'max-age=3600' },
    );
};

/** The question whether somebody is a person, as the app frames it. Nobody is hard to convince here. */
const recaptcha: Page = (_site, exchange) =>
    exchange.html(
        layout(
            'Are you a person?',
            `<button type="button" onclick="window.recaptchacallback?.('a person')">I am a person</button>`,
        ),
    );

/**
 * Paths must match exactly, so each spelling of an address needs its own entry.
 */
const pages: Record<string, Page> = {
    '/': home,
    '/index.php': home,
    '/my/': home,
    '/my/index.php': home,
    '/course/': home,
    '/course/index.php': home,
    '/course/view.php': course,
    '/enrol/index.php': course,
    '/login/index.php': login,
    '/login/change_password.php': changePassword,
    '/login/forgot_password.php': forgotPassword,
    '/login/confirm.php': confirm,
    '/login/signup.php': (_site, exchange) =>
        exchange.html(
            layout('New account', '<p>Create your account in the app: add this site, then choose to create an account.</p>'),
        ),
    '/login/logout.php': logout,
    '/theme/mobile.css': (site, exchange) => exchange.send(200, 'text/css', site.state.styleSheet ?? ''),
    '/webservice/recaptcha.php': recaptcha,
    '/user/edit.php': editProfile,
    '/user/policy.php': policy,
    '/user/view.php': profile,
    '/user/profile.php': profile,
    '/mails': mails,
    '/pix/shore.svg': (_site, exchange) => exchange.send(200, zonesOfTheShore.mimetype, zonesOfTheShore.content),
};

function pluginStyles({ state }: DemoSite, path: string): Page | undefined {
    const styles = state.plugins.find(({ styles: sheets }) => sheets && Object.hasOwn(sheets, path))?.styles?.[path];

    // Only undefined means that no plug-in has this sheet; an empty sheet is still served.
    return styles === undefined ? undefined : (_site, exchange) => exchange.send(200, 'text/css', styles);
}

/** Answers with the site's page at this address, if there is one. */
export async function showPage(site: DemoSite, exchange: Exchange): Promise<boolean> {
    // The table comes first and plug-in styles last, so a plug-in cannot replace one of the site's
    // own pages.
    const page = Object.hasOwn(pages, exchange.path)
        ? pages[exchange.path]
        : /^\/mod\/\w+\/view\.php$/.test(exchange.path)
          ? activity
          : exchange.path.startsWith('/theme/image.php/')
            ? icon
            : pluginStyles(site, exchange.path);
    // False promises that nothing has been sent, so the caller can still answer.
    if (!page) {
        return false;
    }
    // Comes before the page runs, so a request answered by the switches changes nothing through
    // the page.
    if (await site.switches.spoil(exchange, [exchange.path])) {
        return true;
    }
    try {
        // The await is needed: without it, the rejection of an async page would slip past this
        // catch.
        await page(site, exchange);
    } catch (error) {
        if (!(error instanceof SiteError)) {
            throw error;
        }
        // A logged-in user is told the reason, while others may only lack a login and are sent
        // there, to return afterwards. A page must therefore throw before it sends anything.
        if (webUser(site, exchange)) {
            exchange.html(layout('Not available', `<p>${escapeHtml(error.message)}</p>`), 404);
        } else {
            toLogin(exchange);
        }
    }

    return true;
}
