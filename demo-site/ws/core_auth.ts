/*
 * Answers what an app may ask around logging in: whether an age counts as minor, whether that
 * check is switched on, and requests for another confirmation mail or a password reset. Both mail
 * functions look the person up in the state of the site. The reset also stores a login key there,
 * and the link in its mail carries the same key.
 */
import { sendConfirmation } from '../mails.ts';
import { SiteError } from '../errors.ts';
import { fn, float, optional, text } from '../functions.ts';
import { warn } from '../warnings.ts';

const open = { open: true };
const ageOfConsent = 16;

/**
 * Compares strictly, so 15.9 is a minor and 16 is not. The country does not change the result.
 */
export const core_auth_is_minor = fn({ age: float, country: text }, (_call, { age }) => ({ status: age < ageOfConsent }), open);

/**
 * Only the boolean true counts as switched on; a missing setting or the text 'true' gives false.
 */
export const core_auth_is_age_digital_consent_verification_enabled = fn(
    {},
    ({ site }) => ({ status: site.publicConfig['agedigitalconsentverification'] === true }),
    open,
);

export const core_auth_resend_confirmation_email = fn(
    { username: text, password: text, redirect: optional(text, '') },
    ({ site, url }, { username, password, redirect }) => {
        const user = site.userByName(username);
        // An unknown name and a wrong password end in the same error, so the answer does not tell
        // which of them it was.
        if (!user || user.password !== password) {
            throw new SiteError('invalidlogin', 'Invalid login, please try again');
        }
        // Comes after the password check, so that only somebody who knows the password learns that
        // the account is confirmed.
        if (user.confirmed) {
            throw new SiteError('alreadyconfirmed', 'Registration has already been confirmed');
        }
        sendConfirmation(site, url, user, redirect);

        return { status: true, warnings: [] };
    },
    open,
);

export const core_auth_request_password_reset = fn(
    { username: optional(text, ''), email: optional(text, '') },
    ({ site, url }, { username, email }) => {
        if (!username && !email) {
            const message = 'Enter either a username or an email address';

            return {
                status: 'dataerror',
                notice: '',
                warnings: [warn('fielderror', message, 'username'), warn('fielderror', message, 'email')],
            };
        }
        // A username takes precedence, and the email counts only when the username is empty. The
        // guest account gets no mail.
        const user = username ? site.userByName(username) : [...site.users.values()].find((entry) => entry.email === email);
        if (user && user !== site.guest) {
            const key = site.derive('reset', user.id, Date.now());
            // The end is in milliseconds like Date.now(): 30 * 60 * 1000 = 1,800,000, half an hour
            // ahead.
            site.loginKeys.set(key, { user: user.id, until: Date.now() + 30 * 60 * 1000 });
            site.mails.push({
                to: user.email,
                subject: 'Tidewater School: Password reset request',
                text: `Hello ${user.firstname}, set a new password here:`,
                link: `${url}/login/forgot_password.php?token=${key}`,
            });
        }

        // The same answer for a name that nobody has, so that nobody can find out who is here.
        return {
            status: 'emailpasswordconfirmmaybesent',
            notice:
                '<p>If you supplied a correct username or unique email address then an email should have been sent to you.</p>\n' +
                '<p>If you don&#039;t receive an email, please contact the site administrator.</p>',
            warnings: [],
        };
    },
    open,
);
