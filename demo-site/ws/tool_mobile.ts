/*
 * Answers the web service calls by which the mobile app gets to know the demo site: its settings,
 * login keys, plugins and what those plugins show. Each export joins a description of the
 * arguments to a handler, which is given the call first and the arguments second. Handlers that
 * need the site read its shared state at the moment of the call, and the one for autologin keys
 * also writes to it.
 */
import { LoginType } from '../../src/core/login/constants.ts';
import { SiteError } from '../errors.ts';
import { fn, int, list, optional, record, text } from '../functions.ts';
import { secret } from '../state.ts';

/**
 * The spread of site.publicConfig comes last, so what is set there wins over the values above.
 * Maintenance depends on undefined alone: an empty message still gives 1, with an empty text.
 */
export const tool_mobile_get_public_config = fn(
    {},
    ({ site, url }) => ({
        wwwroot: url,
        httpswwwroot: url,
        sitename: site.config.get('sitename'),
        guestlogin: 0,
        rememberusername: 2,
        authloginviaemail: 0,
        registerauth: 'email',
        forgottenpasswordurl: '',
        authinstructions: '',
        authnoneenabled: 0,
        enablewebservices: 1,
        enablemobilewebservice: 1,
        maintenanceenabled: site.maintenance === undefined ? 0 : 1,
        maintenancemessage: site.maintenance ?? '',
        typeoflogin: LoginType.app,
        launchurl: `${url}/admin/tool/mobile/launch.php`,
        mobilecssurl: site.styleSheet === undefined ? '' : `${url}/theme/mobile.css`,
        tool_mobile_disabledfeatures: site.config.get('tool_mobile_disabledfeatures'),
        identityproviders: [],
        country: 'GB',
        agedigitalconsentverification: false,
        supportname: 'Tidewater School office',
        supportemail: 'office@tidewater.example',
        autolang: 1,
        lang: 'en',
        langmenu: 1,
        langlist: '',
        locale: '',
        warnings: [],
        ...site.publicConfig,
    }),
    { open: true },
);

export const tool_mobile_get_config = fn({ section: optional(text, '') }, ({ site, url }) => ({
    settings: [...site.config].map(([name, value]) => ({ name, value: value.replaceAll('@@SITE@@', url) })),
    warnings: [],
}));

/** Listed for the app's sake: the endpoint itself takes batches apart. */
export const tool_mobile_call_external_functions = fn(
    {
        requests: list(
            record({
                function: text,
                arguments: optional(text, '{}'),
                settingraw: optional(int),
                settingfileurl: optional(int),
                settingfilter: optional(int),
                settinglang: optional(text),
            }),
        ),
    },
    () => ({ responses: [] }),
);

/**
 * In milliseconds, as it is added to Date.now(): one minute.
 */
const keyLifetime = 60_000;

export const tool_mobile_get_autologin_key = fn({ privatetoken: text }, ({ site, url, user, session }, { privatetoken }) => {
    // Without a session, undefined is compared with the text, so the call fails like one with a
    // wrong token.
    if (session?.privateToken !== privatetoken) {
        throw new SiteError('invalidprivatetoken', 'Invalid private token');
    }
    const key = secret();
    // The entry holds the moment at which the key ends, not the time it lasts.
    site.loginKeys.set(key, { user: user.id, until: Date.now() + keyLifetime });

    return { key, autologinurl: `${url}/admin/tool/mobile/autologin.php`, warnings: [] };
});

/**
 * Handlers and texts travel as JSON strings inside the answer. Replacing the placeholder after
 * stringify reaches it at any depth of the handlers.
 */
export const tool_mobile_get_plugins_supporting_mobile = fn({}, ({ site, url }) => ({
    plugins: site.plugins.map(({ component, addon, handlers, lang }) => ({
        component,
        version: '2020110900',
        addon,
        dependencies: [],
        fileurl: '',
        filehash: '',
        filesize: 0,
        handlers: JSON.stringify(handlers).replaceAll('@@SITE@@', url),
        lang: JSON.stringify(lang),
    })),
    warnings: [],
}));

export const tool_mobile_get_content = fn(
    { component: text, method: text, args: optional(list(record({ name: text, value: optional(text, '') })), []) },
    (call, { component, method, args }) => {
        // Object.hasOwn keeps inherited names such as "toString" from passing as methods of a
        // plugin. An unknown plugin and an unknown method end in the same error.
        const plugin = call.site.plugins.find((entry) => entry.component === component && Object.hasOwn(entry.methods, method));
        if (!plugin) {
            throw new SiteError('codingerror', `Coding error detected: Missing method ${method} of ${component}`);
        }
        // If a name comes twice, its last value counts.
        const values = Object.fromEntries(args.map(({ name, value }) => [name, value]));
        // A method may leave out any of the four named parts. Whatever else it returns lands in
        // others, which is spread last below and so can replace restrict and disabled.
        const { templates = [], javascript = '', otherdata = {}, files = [], ...others } = plugin.methods[method](call, values);

        return {
            templates: templates.map(({ id, html }) => ({ id, html: call.text(html) })),
            javascript,
            otherdata: Object.entries(otherdata).map(([name, value]) => ({ name, value })),
            files,
            restrict: [],
            disabled: false,
            ...others,
        };
    },
);
