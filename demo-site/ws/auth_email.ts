/*
 * Describes the form for signing up by email, checks what was typed into it and creates the
 * person. A new person starts unconfirmed, and a confirmation mail goes out as the last step. The
 * settings tell an app in advance what the signup will ask for, so the two functions have to agree
 * on the password length and on the names of the profile fields.
 */
import { sendConfirmation } from '../mails.ts';
import { fn, list, optional, record, text } from '../functions.ts';
import { addPerson } from '../school/people.ts';
import { now } from '../state.ts';
import { warn, type Warning } from '../warnings.ts';

const open = { open: true };

export const auth_email_get_signup_settings = fn(
    {},
    ({ site, url }) => ({
        namefields: ['firstname', 'lastname'],
        passwordpolicy:
            'The password must have:<ul><li>at least 8 characters</li><li>letters, digits or signs such as &#039;</li></ul>',
        sitepolicy: (site.config.get('sitepolicy') ?? '').replaceAll('@@SITE@@', url),
        sitepolicyhandler: '',
        ...(site.config.get('recaptchapublickey') ? { recaptchapublickey: site.config.get('recaptchapublickey') } : {}),
        defaultcity: '',
        country: 'GB',
        profilefields: [
            {
                id: 1,
                shortname: 'pronouns',
                name: 'Pronouns',
                datatype: 'text',
                description: '',
                descriptionformat: 1,
                categoryid: 1,
                categoryname: 'About you',
                sortorder: 1,
                required: 0,
                locked: 1,
                visible: 2,
                forceunique: 0,
                signup: 1,
                defaultdata: '',
                defaultdataformat: 0,
                param1: '30',
                param2: '100',
                param3: '0',
                param4: '',
                param5: '',
            },
        ],
        warnings: [],
    }),
    open,
);

export const auth_email_signup_user = fn(
    {
        username: text,
        password: text,
        firstname: text,
        lastname: text,
        email: text,
        city: optional(text, ''),
        country: optional(text, ''),
        recaptchachallengehash: optional(text, ''),
        recaptcharesponse: optional(text, ''),
        customprofilefields: optional(list(record({ type: text, name: text, value: text })), []),
        redirect: optional(text, ''),
    },
    ({ site, url }, values) => {
        const { username, password, email } = values;
        const warnings: Warning[] = [];
        // Refusals are collected instead of thrown, so that one answer can name the username, the
        // email and the password together, each at most once.
        const refuse = (item: string, message: string) => warnings.push(warn('fielderror', message, item));
        // The plus sign also refuses an empty name, and a capital as in Anna fails too. Only a
        // well-formed name is looked up among the people.
        if (!/^[a-z0-9._@-]+$/.test(username)) {
            refuse('username', 'The username can only contain lowercase letters, digits and the signs . _ - @');
        } else if (site.userByName(username)) {
            refuse('username', 'This username already exists, choose another');
        }
        if (!/^[^@\s]+@[^@\s]+\.[^@\s]+$/.test(email)) {
            refuse('email', 'Invalid email address');
        } else if ([...site.users.values()].some((user) => user.email === email)) {
            refuse('email', 'This email address is already registered');
        }
        if (password.length < 8) {
            refuse('password', 'Passwords must be at least 8 characters long.');
        }
        // Nothing has been stored up to here, so a refused signup leaves no trace and can be sent
        // again.
        if (warnings.length) {
            return { success: false, warnings };
        }

        // The prefix of a custom field is cut off, so profile_field_pronouns is kept under
        // pronouns, the short name that the settings give. When a name comes twice, the later
        // value wins.
        const user = addPerson(site, site.newId(), username, `${values.firstname} ${values.lastname}`, {
            firstname: values.firstname,
            lastname: values.lastname,
            password,
            email,
            city: values.city,
            country: values.country,
            confirmed: false,
            policyAgreed: true,
            firstaccess: now(),
            customFields: new Map(
                values.customprofilefields.map((field) => [field.name.replace(/^profile_field_/, ''), field.value]),
            ),
        });
        sendConfirmation(site, url, user, values.redirect);

        return { success: true, warnings: [] };
    },
    open,
);
