/*
 * Answers web service calls, with a token through rest and without one through ajax. Both read
 * function names and arguments, note them in exchange.received, let site.switches answer instead
 * if it wants to, and then run functions found by name in a shared table. rest finds the session
 * once and sends each call through run, which checks the account and trims the result; ajax runs
 * only functions declared open, as the guest. Failures are thrown as errors and turned into JSON
 * by problem.
 */
import { Call, type CallSettings } from '../call.ts';
import { SiteError } from '../errors.ts';
import type { Exchange } from '../exchange.ts';
import type { FormRecord, FormValue } from '../forms.ts';
import { readValues } from '../functions.ts';
import { functions } from '../parts.ts';
import { checkHabits, withHabits } from '../habits.ts';
import type { DemoSite } from '../site.ts';
import { now, type Session, type User } from '../state.ts';
import { withoutSecrets } from '../switches.ts';

/**
 * A request for this name only carries others: rest unpacks them and sends each through run on its
 * own.
 */
const batch = 'tool_mobile_call_external_functions';

/** What a user may call whose account still lacks something. */
const allowedBeforeReady = new Set([
    batch,
    'core_webservice_get_site_info',
    'tool_mobile_get_config',
    'tool_mobile_get_public_config',
    'tool_mobile_get_autologin_key',
    'core_user_agree_site_policy',
    'core_user_add_user_device',
    'core_user_remove_user_device',
    'auth_email_get_signup_settings',
]);

/**
 * Reports only the first thing lacking: password, then profile, then policy. The exempt functions
 * include the one that agrees to the policy, which a user without consent could otherwise never
 * call.
 */
function checkAccount(user: User, name: string): void {
    if (allowedBeforeReady.has(name)) {
        return;
    }
    if (user.mustChangePassword) {
        throw new SiteError('forcepasswordchangenotice', 'You must change your password to proceed');
    }
    if (!user.complete) {
        throw new SiteError('usernotfullysetup', 'User not fully set-up');
    }
    if (!user.policyAgreed) {
        throw new SiteError('sitepolicynotagreed', 'Site policy not agreed');
    }
}

function openSession(site: DemoSite, token: string): { session: Session; user: User } {
    const session = site.state.session(token);
    const user = session && site.state.users.get(session.user);
    // An unknown token, a session whose user is gone and an expired session all get the same
    // error.
    if (!session || !user || session.expired) {
        throw new SiteError('invalidtoken', 'Invalid token - token not found');
    }
    if (user.suspended) {
        throw new SiteError('accountsuspended', 'Your account has been suspended.');
    }
    // Compared with undefined because an empty text also means maintenance. Administrators may
    // still work.
    if (site.state.maintenance !== undefined && !user.admin) {
        throw new SiteError('sitemaintenance', 'The site is undergoing maintenance and is currently not available');
    }

    return { session, user };
}

/** Runs one function for a user, with all the checks that a site makes. */
export async function run(
    site: DemoSite,
    url: string,
    { session, user }: { session?: Session; user: User },
    name: string,
    params: unknown,
    settings: CallSettings,
): Promise<unknown> {
    // hasOwn keeps names such as "toString" from finding what every object inherits.
    const declared = Object.hasOwn(functions, name) ? functions[name] : undefined;
    if (!declared) {
        throw new SiteError('invalidrecord', `Can't find data record in database table external_functions.`, {
            exception: 'dml_missing_record_exception',
        });
    }
    // A function that exists but is switched off gets a different error from one that is unknown.
    if (site.state.withoutFunctions.has(name)) {
        throw new SiteError('accessexception', 'Access control exception', { exception: 'webservice_access_exception' });
    }
    checkAccount(user, name);
    checkHabits(site.state, name, user, params);
    // Set only after the checks, so a refused call does not count as access.
    user.lastaccess = now();
    const answer = await declared.run(new Call(site.state, url, user, settings, session), readValues(declared.params, params));

    const missing = site.state.withoutFields.get(name) ?? [];

    // Removes one dotted path after another. A function that returns nothing answers null, since
    // JSON has no undefined.
    return missing.reduce<unknown>((rest, path) => leaveOut(rest, path.split('.')), answer === undefined ? null : answer);
}

/**
 * Lists use up no step of the path: "courses.name" turns {courses: [{id: 1, name: "a"}]} into
 * {courses: [{id: 1}]}. Changed objects are copied, never edited, because an answer may share
 * objects with the site's state. A path that does not fit leaves the value as it is.
 */
function leaveOut(value: unknown, [field, ...inner]: string[]): unknown {
    if (Array.isArray(value)) {
        return value.map((entry) => leaveOut(entry, [field, ...inner]));
    }
    if (typeof value !== 'object' || value === null || !(field in value)) {
        return value;
    }
    const { [field]: own, ...others } = value as Record<string, unknown>;

    return inner.length ? { ...others, [field]: leaveOut(own, inner) } : others;
}

function problem(error: unknown): Record<string, string> {
    if (error instanceof SiteError) {
        return error.toJSON();
    }
    // Only unexpected errors are logged; a SiteError is an ordinary answer.
    console.error(error);

    return new SiteError('generalexceptionmessage', error instanceof Error ? error.message : String(error)).toJSON();
}

/**
 * The fallback applies only to an absent setting. Any other text than "true" or "1" means off, so
 * "0" switches off even what is on by default.
 */
const isOn = (value: FormValue | undefined, fallback: boolean): boolean =>
    value === undefined ? fallback : value === 'true' || value === '1';

interface BatchedRequest {
    name: string;
    args: unknown;
    settings: CallSettings;
}

/** The calls of a batch: a list whose arguments are JSON texts. */
function readBatch(form: FormRecord): BatchedRequest[] {
    if (typeof form['requests'] !== 'object') {
        throw new SiteError('invalidparameter', 'Invalid parameter value detected', {
            exception: 'invalid_parameter_exception',
            debuginfo: 'requests => missing required key in single structure',
        });
    }

    // Object.values lists whole-number keys in ascending order, so calls keep the order of their
    // indexes however the fields arrived. Answers are matched by position.
    return Object.values(form['requests']).map((entry) => {
        const request = typeof entry === 'object' ? entry : ({} as FormRecord);
        let args: unknown = {};
        try {
            args = JSON.parse(typeof request['arguments'] === 'string' ? request['arguments'] : '{}');
        } catch {
            // Unreadable JSON spoils only this call: the missing arguments are left for run to
            // judge, and the rest of the batch goes on.
            args = undefined;
        }

        return {
            name: String(request['function'] ?? ''),
            args,
            settings: { filter: isOn(request['settingfilter'], false), fileurl: isOn(request['settingfileurl'], true) },
        };
    });
}

/** `/webservice/rest/server.php` */
export async function rest(site: DemoSite, exchange: Exchange): Promise<void> {
    // Whatever remains in params belongs to the function, so each control field must be taken out
    // here.
    const { wstoken, wsfunction, brelvowsrestformat, brelvowssettingfilter, brelvowssettingfileurl, ...params } =
        await exchange.form();
    const name = typeof wsfunction === 'string' ? wsfunction : '';
    let calls: BatchedRequest[] = [];
    let failure: unknown;
    try {
        calls =
            name === batch
                ? readBatch(params as FormRecord)
                : [
                      {
                          name,
                          args: params,
                          settings: { filter: isOn(brelvowssettingfilter, false), fileurl: isOn(brelvowssettingfileurl, true) },
                      },
                  ];
    } catch (error) {
        // Kept for later instead of answered now, so that the request is still recorded and the
        // switches get their turn; answer throws it again.
        failure = error;
    }
    const names = calls.map((call) => call.name);
    Object.assign(exchange.received, {
        functions: names,
        batched: name === batch,
        params: calls.map((call) => withoutSecrets(call.args)),
    });
    // Only defined here. spoil receives the function rather than a result, so no call has run when
    // it decides.
    const answer = async (): Promise<unknown> => {
        try {
            if (failure) {
                throw failure;
            }
            // Checked once for the whole batch, so a bad token gives a single error instead of a
            // list of responses.
            const session = openSession(site, typeof wstoken === 'string' ? wstoken : '');
            if (name !== batch) {
                return withHabits(site.state, name, await run(site, exchange.siteUrl, session, name, params, calls[0].settings));
            }
            const responses = [];
            for (const call of calls) {
                // A failing call fills its own place in the list and the later ones still run.
                // Data and exception are JSON texts inside the JSON answer, so the app parses
                // twice.
                try {
                    const data = await run(site, exchange.siteUrl, session, call.name, call.args, call.settings);
                    responses.push({ error: false, data: JSON.stringify(withHabits(site.state, call.name, data)) });
                } catch (error) {
                    responses.push({ error: true, exception: JSON.stringify(problem(error)) });
                }
            }

            return { responses };
        } catch (error) {
            return problem(error);
        }
    };
    if (await site.switches.spoil(exchange, [exchange.path, name, ...names], answer)) {
        return;
    }
    // Without the json format the answer is an empty XML document, and no function is run.
    if (brelvowsrestformat !== 'json') {
        exchange.send(200, 'application/xml; charset=utf-8', '<?xml version="1.0" encoding="UTF-8" ?>\n<RESPONSE></RESPONSE>');
        return;
    }
    exchange.json(await answer());
    // Reached only after a regular JSON answer has been sent.
    site.switches.noteAnswer(names);
}

interface AjaxRequest {
    index: number;
    methodname: string;
    args: unknown;
}

/** `/lib/ajax/service.php` and `/lib/ajax/service-nologin.php` */
export async function ajax(site: DemoSite, exchange: Exchange): Promise<void> {
    // A GET without args gives an empty text, which JSON.parse rejects, so it ends in the coding
    // error below.
    const body = exchange.method === 'GET' ? (exchange.query.get('args') ?? '') : (await exchange.body()).toString('utf8');
    let requests: AjaxRequest[];
    try {
        requests = JSON.parse(body) as AjaxRequest[];
        if (!Array.isArray(requests)) {
            // Caught just below, so a body that is no list gets the same answer as broken JSON.
            throw new Error('A list is expected.');
        }
    } catch {
        exchange.json({ error: 'Coding error detected, it must be fixed by a programmer', errorcode: 'codingerror' });
        return;
    }
    const names = requests.map((request) => String(request.methodname));
    Object.assign(exchange.received, {
        functions: names,
        batched: false,
        params: requests.map((request) => withoutSecrets(request.args)),
    });
    if (await site.switches.spoil(exchange, [exchange.path, ...names])) {
        return;
    }

    const answers = [];
    for (const request of requests) {
        try {
            const declared = Object.hasOwn(functions, request.methodname) ? functions[request.methodname] : undefined;
            if (!declared) {
                throw new SiteError('invalidrecord', `Can't find data record in database table external_functions.`);
            }
            // There is no token here, so only functions declared open may run, and they run as the
            // guest.
            if (!declared.open) {
                throw new SiteError('servicerequireslogin', 'Access to this function is only allowed after login');
            }
            const call = new Call(site.state, exchange.siteUrl, site.state.guest, { filter: true, fileurl: false });
            answers.push({
                error: false,
                data:
                    withHabits(
                        site.state,
                        request.methodname,
                        await declared.run(call, readValues(declared.params, request.args ?? {})),
                    ) ?? null,
            });
        } catch (error) {
            // Unlike in a batch of rest, the exception is an object here, not a JSON text.
            answers.push({ error: true, exception: problem(error) });
            // Stops at the first failure, so the list can be shorter than the requests: if the
            // second of three fails, two answers are sent.
            break;
        }
    }
    exchange.json(answers);
}
