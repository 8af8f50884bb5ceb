/*
 * Creates one user of the demo school and stores it in the site under its id. The record starts
 * from defaults for a finished, confirmed account; the caller's values are spread last and win. A
 * picture is drawn and filed after that, so it also replaces any picture among the values. An id
 * that is already taken is overwritten in the map.
 */
import { demoPassword } from '../accounts.ts';
import { context, day, now, type SiteFile, type SiteState, type User } from '../state.ts';
import { portrait } from './media.ts';

export function addPerson(
    site: SiteState,
    id: number,
    username: string,
    name: string,
    values: Partial<User> = {},
    hasPicture = true,
): User {
    // Only the first word is the first name: 'Siobhán Ní Bhriain' gives 'Siobhán' and 'Ní
    // Bhriain'. A single word leaves the last name empty.
    const [firstname, ...rest] = name.split(' ');
    const user: User = {
        id,
        username,
        password: demoPassword,
        firstname,
        lastname: rest.join(' '),
        email: `${username}@tidewater.example`,
        city: 'Tidewater',
        country: 'GB',
        lang: 'en',
        description: '',
        interests: '',
        phone1: '',
        url: '',
        confirmed: true,
        mustChangePassword: false,
        policyAgreed: true,
        complete: true,
        admin: false,
        firstaccess: now() - 200 * day,
        lastaccess: now() - (id % 9) * day,
        accessKey: site.derive('files', username),
        preferences: new Map(),
        customFields: new Map(),
        ...values,
    };
    if (hasPicture) {
        user.picture = addPicture(site, id, name);
    }
    site.users.set(id, user);

    return user;
}

function addPicture(site: SiteState, id: number, name: string): SiteFile {
    return site.addFile({
        area: `${context.user(id)}/user/icon`,
        filepath: '/',
        filename: 'f1.svg',
        mimetype: 'image/svg+xml',
        content: portrait(name, id),
        open: true,
    });
}
