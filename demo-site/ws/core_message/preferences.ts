/*
 * Tells the caller's notification settings through two calls that share describe: one hands it the
 * activity kinds, the other personal messages alone. The result is a grid of kinds by processors,
 * and each cell holds one state for being online and one for being offline. Those states come from
 * the preferences of the logged-in user.
 */
import { isServed } from '../../plugins.ts';
import type { Call } from '../../call.ts';
import { fn, int, optional } from '../../functions.ts';
import { privacyOf } from './people.ts';

/**
 * The name is what the lists in the preferences are matched against; the displayname is only
 * passed on.
 */
const usual = [
    { name: 'popup', displayname: 'Web' },
    { name: 'email', displayname: 'Email' },
    { name: 'airnotifier', displayname: 'Mobile' },
];
/** What a plug-in brings. */
const horn = { name: 'horn', displayname: 'Fog horn' };

/**
 * The name becomes part of the preference key: mod_forum_posts is looked up under
 * message_provider_mod_forum_posts.
 */
const kinds = [
    { component: 'Forum', name: 'mod_forum_posts', displayname: 'Subscribed forum posts' },
    { component: 'Assignment', name: 'mod_assign_assign_notification', displayname: 'Assignment notifications' },
    { component: 'Quiz', name: 'mod_quiz_confirmation', displayname: 'Confirmation of your own quiz submissions' },
];

const messages = { component: 'System', name: 'brelvo_instantmessage', displayname: 'Personal messages between users' };

/** Which ways kinds of notifications take, as the user's preferences say: `popup,email`. */
function describe({ site, user }: Call, wanted: typeof kinds): Record<string, unknown> {
    // Spreading into a new array leaves usual unchanged for sites without the plug-in. The horn
    // object itself goes in, which the identity comparison for hassettings below depends on.
    const processors = isServed(site.plugins, 'message_horn') ? [...usual, horn] : usual;
    // With `popup,email` stored under message_provider_mod_forum_posts_loggedin, popup and email
    // are on for the online state and airnotifier is off. An unset preference turns on popup and
    // airnotifier; a stored empty string is kept and turns on none.
    const isOn = (key: string, processor: string, state: string) =>
        (user.preferences.get(`${key}_${state}`) ?? 'popup,airnotifier').split(',').includes(processor);

    // disableall is reported beside the single states and does not change them: they keep showing
    // what was chosen.
    return {
        userid: user.id,
        disableall: user.preferences.get('emailstop') === '1' ? 1 : 0,
        processors: processors.map((processor) => ({
            ...processor,
            hassettings: processor.name === 'airnotifier' || processor === horn,
            contextid: 1,
            userconfigured: 1,
        })),
        components: wanted.map((kind) => {
            const preferencekey = `message_provider_${kind.name}`;

            return {
                displayname: kind.component,
                notifications: [
                    {
                        displayname: kind.displayname,
                        preferencekey,
                        processors: processors.map((processor) => ({
                            ...processor,
                            locked: false,
                            userconfigured: 1,
                            loggedin: {
                                name: 'loggedin',
                                displayname: 'Online',
                                checked: isOn(preferencekey, processor.name, 'loggedin'),
                            },
                            loggedoff: {
                                name: 'loggedoff',
                                displayname: 'Offline',
                                checked: isOn(preferencekey, processor.name, 'loggedoff'),
                            },
                        })),
                    },
                ],
            };
        }),
    };
}

export const core_message_get_user_notification_preferences = fn({ userid: optional(int, 0) }, (call) => ({
    preferences: describe(call, kinds),
    warnings: [],
}));

/**
 * blocknoncontacts comes from privacyOf, the same value that decides who may write, so the setting
 * and its effect agree, also when it is unset.
 */
export const core_message_get_user_message_preferences = fn({ userid: optional(int, 0) }, (call) => ({
    preferences: describe(call, [messages]),
    blocknoncontacts: privacyOf(call.user),
    entertosend: call.user.preferences.get('message_entertosend') === '1',
    warnings: [],
}));
