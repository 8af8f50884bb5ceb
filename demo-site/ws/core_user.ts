/*
 * Serves the account side of the site: site policy, profiles, preferences, picture, private files
 * and registered devices. The functions work on the user, file and device objects the site holds,
 * so a change made by one call is what the next one reads. Where a userid is optional, 0 stands
 * for the caller, and the functions for preferences and picture refuse anyone else's id. Uploads
 * arrive as draft files first and are then copied into an area that belongs to the user.
 */
import type { Call } from '../call.ts';
import { devices } from '../devices.ts';
import { notAllowed, notFound, SiteError } from '../errors.ts';
import { bool, fn, int, list, oneOf, optional, record, text } from '../functions.ts';
import { fullName, participant, userRecord } from '../people.ts';
import { context, now, type User } from '../state.ts';
import { warn } from '../warnings.ts';

/**
 * The single place that names the area for private files. Counting, the quota check and adding
 * must all use it, or they would look at different files.
 */
const privateFiles = (user: User): string => `${context.user(user.id)}/user/private/0`;

/**
 * Agreeing twice is not an error: the second call changes nothing and answers false with a
 * warning.
 */
export const core_user_agree_site_policy = fn({}, ({ user }) => {
    if (user.policyAgreed) {
        return {
            status: false,
            warnings: [warn('alreadyagreed', 'The user already agreed to the site policy', 'user', user.id)],
        };
    }
    user.policyAgreed = true;

    return { status: true, warnings: [] };
});

/**
 * Values are compared as text, so the id 3 is found by '3'. Values that match nobody are left out
 * without an error, and the guest account is not returned even when it matches.
 */
export const core_user_get_users_by_field = fn(
    { field: oneOf('id', 'idnumber', 'username', 'email'), values: list(text) },
    (call, { field, values }) =>
        [...call.site.users.values()]
            .filter((user) => user !== call.site.guest && values.includes(String(field === 'idnumber' ? '' : user[field])))
            .map((user) => userRecord(call, user)),
);

/**
 * Builds the participant entry for one user in one course, or throws. A missing user is told apart
 * from one who exists but is not enrolled, so the account must be looked up before the enrolment.
 */
function member(call: Call, userId: number, courseId: number): Record<string, unknown> {
    const course = call.openCourse(courseId);
    const user = call.site.users.get(userId);
    if (!user) {
        throw new SiteError('userdeleted', 'This user account has been deleted');
    }
    if (!call.site.enrolment(userId, courseId)) {
        throw new SiteError(
            'notenrolledprofile',
            'This profile is not available because this user is not enrolled in this course.',
        );
    }

    return participant(call, user, course);
}

/**
 * The whole call fails if a single pair does, since the error from member is not caught.
 */
export const core_user_get_course_user_profiles = fn(
    { userlist: list(record({ userid: int, courseid: int })) },
    (call, { userlist }) => userlist.map(({ userid, courseid }) => member(call, userid, courseid)),
);

export const core_user_view_user_profile = fn({ userid: int, courseid: optional(int, 0) }, (call, { userid, courseid }) => {
    // Course ids 0 and 1 need only an existing account. Any higher id goes through member for its
    // checks, and the entry it builds is dropped.
    if (courseid > 1) {
        member(call, userid, courseid);
    } else if (!call.site.users.has(userid)) {
        throw new SiteError('userdeleted', 'This user account has been deleted');
    }

    return { status: true, warnings: [] };
});

export const core_user_view_user_list = fn({ courseid: int }, (call, { courseid }) => {
    call.openCourse(courseid);

    return { status: true, warnings: [] };
});

export const core_user_get_user_preferences = fn(
    { name: optional(text, ''), userid: optional(int, 0) },
    ({ user }, { name, userid }) => {
        // This comes before anything is read, and an id of 0 passes as the caller's own.
        if (userid && userid !== user.id) {
            throw notAllowed("Read another user's preferences");
        }
        const all = [...user.preferences].map(([key, value]) => ({ name: key, value }));

        // Asking by name gives exactly one entry, with null for a preference that was not set.
        // Without a name the reply holds only those that are set.
        return {
            preferences: name ? [{ name, value: user.preferences.get(name) ?? null }] : all,
            warnings: [],
        };
    },
);

/**
 * The list is applied in order after the emailstop flag, so for a repeated type the last entry
 * wins, and an entry of type emailstop overrides the flag.
 */
export const core_user_update_user_preferences = fn(
    {
        userid: optional(int, 0),
        emailstop: optional(bool),
        preferences: optional(list(record({ type: text, value: optional(text) })), []),
    },
    ({ user }, { userid, emailstop, preferences }) => {
        if (userid && userid !== user.id) {
            throw notAllowed("Change another user's preferences");
        }
        // Undefined means the caller did not mention it, which must not be confused with false.
        // The flag is kept as text beside the other preferences.
        if (emailstop !== undefined) {
            user.preferences.set('emailstop', emailstop ? '1' : '0');
        }
        // A preference without a value goes back to how it was before anyone chose.
        preferences.forEach(({ type, value }) =>
            value === undefined ? user.preferences.delete(type) : user.preferences.set(type, value),
        );

        return null;
    },
);

export const core_user_update_picture = fn(
    { draftitemid: int, delete: optional(bool, false), userid: optional(int, 0) },
    (call, { draftitemid, delete: remove, userid }) => {
        const { site, user } = call;
        if (userid && userid !== user.id) {
            throw notAllowed("Change another user's picture");
        }
        // Only the first draft file is used; further ones are ignored.
        const [file] = call.draftFiles(draftitemid);
        // Without a file the optional chain is undefined, so a missing file is refused in the same
        // way as one that is not an image. Removal needs no file and skips the test.
        if (!remove && !file?.mimetype.startsWith('image/')) {
            return { success: false, warnings: [] };
        }
        user.picture = remove
            ? undefined
            : site.addFile({ ...file, area: `${context.user(user.id)}/user/icon`, filepath: `/${draftitemid}/`, open: true });

        // The address is asked for after the picture has changed, so it reflects the new state.
        return { success: true, profileimageurl: call.userPicture(user), warnings: [] };
    },
);

export const core_user_get_private_files_info = fn({ userid: optional(int, 0) }, ({ site, user }) => {
    const files = site.filesIn(privateFiles(user));
    const size = files.reduce((sum, file) => sum + file.content.length, 0);

    // Folders are counted as distinct paths, the top one included: two files in / and one in /a/
    // make two folders.
    return {
        filecount: files.length,
        foldercount: new Set(files.map((file) => file.filepath)).size,
        filesize: size,
        filesizewithoutreferences: size,
        warnings: [],
    };
});

export const core_user_add_user_private_files = fn({ draftid: int }, (call, { draftid }) => {
    const { site, user } = call;
    const drafts = call.draftFiles(draftid);
    if (!drafts.length) {
        throw notFound('files');
    }
    // Existing files and drafts are summed before any draft is added, so an upload that is too
    // large leaves the area as it was. Filling the quota exactly is allowed.
    const size = [...site.filesIn(privateFiles(user)), ...drafts].reduce((sum, file) => sum + file.content.length, 0);
    if (size > site.userQuota) {
        throw new SiteError('maxareabytes', 'The files are too large for the space that is left');
    }
    drafts.forEach((file) => site.addFile({ ...file, area: privateFiles(user), author: fullName(user) }));

    return null;
});

export const core_user_add_user_device = fn(
    { appid: text, name: text, model: text, platform: text, version: text, pushid: text, uuid: text },
    ({ site, user }, device) => {
        const known = devices(site);
        // A device is the same only if uuid, app and user all agree, so two users of one phone
        // each keep their own row.
        const earlier = known.findIndex(
            (entry) => entry.uuid === device.uuid && entry.appid === device.appid && entry.user === user.id,
        );
        const row = { ...device, user: user.id, id: site.newId(), enable: true, timecreated: now(), timemodified: now() };
        // Replaces the earlier row where it stands, or appends: with no match the position is the
        // list's length and nothing is cut out. A replaced row gets a new id and new times too.
        known.splice(earlier < 0 ? known.length : earlier, earlier < 0 ? 0 : 1, row);

        return [];
    },
);

export const core_user_remove_user_device = fn({ uuid: text, appid: optional(text, '') }, ({ site, user }, { uuid, appid }) => {
    const known = devices(site);
    // An empty appid removes the device for each of the user's apps. The filter gives a separate
    // list, so cutting rows out of known does not disturb the loop over gone.
    const gone = known.filter((entry) => entry.uuid === uuid && entry.user === user.id && (!appid || entry.appid === appid));
    gone.forEach((entry) => known.splice(known.indexOf(entry), 1));

    return {
        removed: gone.length > 0,
        warnings: gone.length ? [] : [warn('devicedoesnotexist', 'The device does not exist', 'uuid')],
    };
});
