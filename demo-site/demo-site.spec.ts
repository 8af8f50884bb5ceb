/*
 * Runs a demo site on a real port and checks over HTTP what an app or a browser would get from it.
 * One server serves nearly all tests; before each it is reset and the student logs in anew, so
 * tests do not depend on each other's changes. Most calls go through the student's `TestClient`,
 * while `site.control` plays the other people and the machines. Two tests need a second site,
 * which they start and close themselves.
 */
import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';

import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest';

import { fn, int } from './functions.ts';
import { headersForApps } from './headers.ts';
import { functions } from './parts.ts';
import { startDemoSite, type RunningDemoSite } from './server.ts';
import { TestClient } from './testing.ts';

interface Section {
    /**
     * Below zero for the section in which activities are listed that are open but not shown on the
     * course page.
     */
    id: number;
    modules: {
        id: number;
        modname: string;
        name: string;
        contents?: { filename: string; fileurl: string; filesize: number; mimetype: string }[];
    }[];
}

describe('The demo site', () => {
    let site: RunningDemoSite;
    let student: TestClient;

    // Looks the id up by name, so that tests need not know the numbers. Call it inside a test, as
    // `site` is set only in `beforeAll`.
    const pageCalled = (name: string): number => site.control.findModule(name);

    // Port 0 lets the system choose a free one, so runs side by side do not collide.
    beforeAll(async () => {
        site = await startDemoSite({ port: 0, quiet: true });
    });

    // The reset has to come first: it ends sessions, so a token from an earlier login would be
    // worthless.
    beforeEach(async () => {
        site.control.reset();
        student = await new TestClient(site).logIn('student');
    });

    afterAll(() => site.close());

    // In each row only one thing is wrong. `constructor` stands for names that a plain object
    // inherits: a lookup that does not ask for own keys would find something there and try to call
    // it.
    it.each([
        ['a missing parameter', 'core_course_get_contents', {}, 'invalidparameter'],
        ['an unknown parameter', 'core_course_get_contents', { courseid: 2, course: 2 }, 'invalidparameter'],
        ['a parameter of the wrong type', 'core_course_get_contents', { courseid: 'two' }, 'invalidparameter'],
        ['a list where a text belongs', 'core_course_get_contents', { courseid: [2] }, 'invalidparameter'],
        ['an unknown function', 'core_course_get_everything', {}, 'invalidrecord'],
        ['the name of an inherited member', 'constructor', {}, 'invalidrecord'],
        ['a course that does not exist', 'core_course_get_contents', { courseid: 4711 }, 'invalidrecord'],
    ])('refuses %s', async (_what, name, params, errorcode) => {
        expect(await student.call(name, params)).toMatchObject({ errorcode, exception: expect.any(String) });
    });

    it('answers a batch in order, one refusal apart from the others, and counts it as one request', async () => {
        // Drops what the login has left in the list, as the match below expects exactly one
        // request.
        site.control.forgetRequests();
        const { responses } = await student.call<{ responses: { error: boolean; data?: string; exception?: string }[] }>(
            'tool_mobile_call_external_functions',
            {
                requests: [
                    { function: 'core_webservice_get_site_info', arguments: '{}', settingfilter: '1', settingfileurl: '1' },
                    { function: 'core_course_get_contents', arguments: '{"courseid":"4711"}' },
                    {
                        function: 'core_course_get_contents',
                        arguments: '{"courseid":"2","options":[{"name":"cmid","value":"1"}]}',
                    },
                ],
            },
        );

        // The second call asks for a course that does not exist. That the third is still answered
        // shows that a refusal does not end the batch.
        expect(responses.map((response) => response.error)).toEqual([false, true, false]);
        // Each result is JSON text inside the JSON answer, so it has to be parsed a second time.
        expect(JSON.parse(responses[0].data!)).toMatchObject({ username: 'student' });
        expect(JSON.parse(responses[1].exception!)).toMatchObject({ errorcode: 'invalidrecord' });
        // An array in `toMatchObject` must have the same length, which proves that there is one
        // entry. `{ length: 3 }` checks how many functions were called without naming them.
        expect(site.control.requests()).toMatchObject([{ batched: true, functions: { length: 3 }, status: 200 }]);
        // The list can be read through `/__control/`, so it must not give away tokens.
        expect(JSON.stringify(site.control.requests())).not.toContain(student.token);
    });

    it('serves files to those who may have them, whole or in ranges', async () => {
        const sections = await student.call<Section[]>('core_course_get_contents', { courseid: 2 });
        const files = sections.flatMap((section) => section.modules).flatMap((module) => module.contents ?? []);
        // More than 1000 bytes, so that the ranges asked for below lie well within the file.
        const file = files.find((entry) => entry.filesize > 1000)!;
        // Joined with `&`, which relies on the file's address having a query already.
        const url = `${file.fileurl}&token=${student.token}`;

        const head = await fetch(url, { method: 'HEAD' });
        expect(head.headers.get('content-length')).toBe(String(file.filesize));
        expect(head.headers.get('content-type')).toBe(file.mimetype);
        // The bytes with which the parts are compared below.
        const whole = Buffer.from(await (await fetch(url)).arrayBuffer());
        expect(whole).toHaveLength(file.filesize);

        // Both ends of an HTTP range count, so 100-199 is 100 bytes. `subarray` leaves its end
        // out, hence 200 there.
        const part = await fetch(url, { headers: { Range: 'bytes=100-199' } });
        expect([part.status, part.headers.get('content-range')]).toEqual([206, `bytes 100-199/${file.filesize}`]);
        expect(Buffer.from(await part.arrayBuffer())).toEqual(whole.subarray(100, 200));
        // A range without a start means the last bytes, here 10, not the bytes from 0 to 10.
        const end = await fetch(url, { headers: { Range: 'bytes=-10' } });
        expect(Buffer.from(await end.arrayBuffer())).toEqual(whole.subarray(-10));
        // Offsets start at 0, so the last byte is at `filesize - 1` and a range from `filesize` on
        // holds nothing.
        expect((await fetch(url, { headers: { Range: `bytes=${file.filesize}-` } })).status).toBe(416);

        const { userprivateaccesskey } = await student.call<{ userprivateaccesskey: string }>('core_webservice_get_site_info');
        // The access key goes into the path instead of a token in the query, so such an address
        // works without any parameter.
        const byKey = file.fileurl.replace('/webservice/pluginfile.php/', `/tokenpluginfile.php/${userprivateaccesskey}/`);
        expect((await fetch(byKey)).status).toBe(200);
        // The same file without token or key, and then with a wrong key, is refused.
        expect((await fetch(file.fileurl)).status).toBe(403);
        expect((await fetch(byKey.replace(userprivateaccesskey, 'guessed'))).status).toBe(403);
    });

    it('takes uploads into a draft area that only their owner reads', async () => {
        const body = new FormData();
        body.set('token', student.token);
        // The name holds what the site removes: apostrophe, quotation marks and ampersand. The
        // spaces on both sides of `&` stay, so two of them follow each other in the stored name.
        body.set('file', new File(['bonjour'], `l'été "1" & 2.txt`, { type: 'text/plain' }));
        const [stored] = await (await fetch(`${site.url}/webservice/upload.php`, { method: 'POST', body })).json();
        expect(stored).toMatchObject({ filename: 'lété 1  2.txt', filearea: 'draft', itemid: expect.any(Number) });

        // Files are addressed by context, component, area, item and name. The name needs encoding
        // because of its accents and spaces.
        const path = `${stored.contextid}/user/draft/${stored.itemid}/${encodeURIComponent(stored.filename)}`;
        const address = `${site.url}/webservice/pluginfile.php/${path}?token=`;
        expect(await (await fetch(address + student.token)).text()).toBe('bonjour');
        const teacher = await new TestClient(site).logIn('teacher');
        // Another user's valid token gets 404 and not 403, so the answer does not tell that the
        // file exists.
        expect((await fetch(address + teacher.token)).status).toBe(404);
    });

    it('refuses single files of an upload, and deletes drafts by name or folder', async () => {
        // Set before the first upload; the file of 11 bytes below is one too large.
        site.control.limitUploads(10);
        // Every file gets a field of its own, since `set` with a repeated name would replace the
        // one before.
        const upload = async (itemid: number, ...files: File[]) => {
            const body = new FormData();
            body.set('token', student.token);
            body.set('itemid', String(itemid));
            files.forEach((file, index) => body.set(`file_${index}`, file));

            return (await fetch(`${site.url}/webservice/upload.php`, { method: 'POST', body })).json();
        };
        // Sent with item id 0, the file gets a draft area whose id comes back. The later uploads
        // name that id to land in the same area.
        const [{ itemid }] = await upload(0, new File(['a'], 'a.txt'));
        // One file for each outcome: a name that is taken, 11 bytes where 10 are allowed, an
        // ending that is refused also in capitals, and one that is fine.
        const sent = [
            new File(['b'], 'a.txt'),
            new File(['b'.repeat(11)], 'b.txt'),
            new File([''], 'c.EXE'),
            new File(['d'], 'd.txt'),
        ];
        const answers = (await upload(itemid, ...sent)) as { errortype?: string }[];
        // Answers keep the order of the files. The last has no `errortype`, so three refusals
        // before it did not stop it.
        expect(answers.map(({ errortype }) => errortype)).toEqual([
            'filenameexist',
            'fileoversized',
            'filetypenotallowed',
            undefined,
        ]);

        const drop = (filename: string) =>
            student.call('core_files_delete_draft_files', { draftitemid: itemid, files: [{ filepath: '/', filename }] });
        await drop('a.txt');
        // The name was refused as taken above; that it is accepted now proves the deletion.
        expect(await upload(itemid, sent[0])).toMatchObject([{ filename: 'a.txt', itemid }]);
        await drop('');
        // Both names were in use until the folder was emptied, so neither would be accepted if a
        // file had stayed.
        expect(await upload(itemid, sent[0], sent[3])).toMatchObject([{ itemid }, { itemid }]);
    });

    it('hands the app a signed token after a login in the browser', async () => {
        // The header stands in for filling in the login form. Redirects are not followed, because
        // the address with the token is what is to be read, and `fetch` could not open the app's
        // scheme.
        const answer = await fetch(
            `${site.url}/local/mobile/launch.php?service=local_mobile&passport=12.5&urlscheme=quenlarkapp`,
            { headers: { 'X-Demo-Login': 'student' }, redirect: 'manual' },
        );
        const [scheme, payload] = answer.headers.get('location')!.split('://token=');
        // The payload is Base64 of three parts joined by `:::`.
        const [signature, token, privateToken] = Buffer.from(payload, 'base64').toString().split(':::');

        expect(scheme).toBe('quenlarkapp');
        // The app can work this out itself from the site's address and the passport it sent, and
        // so tell that the answer belongs to its own request. The passport enters as the text that
        // was sent, `12.5`.
        expect(signature).toBe(
            createHash('md5')
                .update(site.url + '12.5')
                .digest('hex'),
        );
        expect(privateToken).toBeTruthy();
        // Using the token for a call shows that it is a real session of the student and not just
        // well formed.
        student.token = token;
        expect(await student.call('core_webservice_get_site_info')).toMatchObject({ username: 'student' });

        const returnTo = async (scheme: string) => {
            const web = `${site.url}/local/mobile/launch.php?service=local_mobile&passport=1&urlscheme=${encodeURIComponent(scheme)}`;

            return fetch(web, { headers: { 'X-Demo-Login': 'student' }, redirect: 'manual' });
        };
        // A page on localhost needs no permission. `://token=` is put behind the given text, so
        // with a `#` at its end the token lands in the fragment, which browsers do not send to a
        // server.
        expect((await returnTo('http://localhost:1/app/return.html#')).headers.get('location')).toMatch(
            /^http:\/\/localhost:1\/app\/return\.html#:\/\/token=\w/,
        );
        expect((await returnTo('javascript')).status).toBe(400);
        // The same address is refused before `allowAppPage` and accepted after it. The permission
        // names the page without `#`, and it covers that page alone: another one on the same host
        // is still refused.
        expect((await returnTo('https://app.example/return.html#')).status).toBe(400);
        site.control.allowAppPage('https://app.example/return.html');
        expect((await returnTo('https://app.example/return.html#')).status).toBe(303);
        expect((await returnTo('https://app.example/other.html#')).status).toBe(400);
    });

    // `as const` keeps the names literal, so that TypeScript accepts `site.control[action]` as a
    // method that takes a user name.
    it.each([
        ['expireTokens', 'invalidtoken'],
        ['forcePasswordChange', 'forcepasswordchangenotice'],
        ['forcePolicy', 'sitepolicynotagreed'],
        ['forceProfile', 'usernotfullysetup'],
    ] as const)('%s stops the calls of that user alone', async (action, errorcode) => {
        // Logged in before the action, so the teacher's session is one that the action could have
        // hit.
        const teacher = await new TestClient(site).logIn('teacher');
        site.control[action]('student');

        expect(await student.call('core_course_get_contents', { courseid: 2 })).toMatchObject({ errorcode });
        expect(await teacher.call('core_course_get_contents', { courseid: 2 })).toBeInstanceOf(Array);
    });

    it('sends what the README tells administrators to send, whatever it answers, and refuses OPTIONS', async () => {
        const readme = readFileSync(new URL('../README.md', import.meta.url), 'utf8');
        // Collects header names and values from the lines that match; the first item of each match
        // is the whole line and is skipped.
        const read = (command: RegExp) =>
            Object.fromEntries([...readme.matchAll(command)].map(([, name, value]) => [name, value]));
        // The README gives the headers in the syntax of two web servers. Whoever changes
        // `headersForApps` has to change both.
        expect(read(/^add_header ([\w-]+) "(.+)" always;$/gm)).toEqual(headersForApps);
        expect(read(/^Header always set ([\w-]+) "(.+)"$/gm)).toEqual(headersForApps);

        // Success, missing file, redirect and refused method: a browser hides an answer from the
        // app if these headers are absent, also when it reports an error.
        for (const [path, status, method] of [
            ['/login/token.php', 200, 'POST'],
            ['/pluginfile.php/1/missing.png', 404, 'GET'],
            ['/user/edit.php', 303, 'GET'],
            ['/webservice/upload.php', 405, 'OPTIONS'],
        ] as const) {
            const answer = await fetch(site.url + path, { method, redirect: 'manual' });
            const sent = [...answer.headers].filter(([name]) => /^(access-control|cross-origin)/.test(name));
            // `Headers` gives its names in lower case and sorted, so the entries of
            // `headersForApps` have to be in alphabetical order. The path is compared along with
            // the rest so that a failure shows which one it was.
            expect([path, answer.status, sent]).toEqual([
                path,
                status,
                Object.entries(headersForApps).map(([name, value]) => [name.toLowerCase(), value]),
            ]);
        }
    });

    it('fails as told, as often as told', async () => {
        // Goes over HTTP and not through `site.control`, so that the route for tests in other
        // processes is covered too. The arguments travel as a JSON list.
        const control = async (name: string, ...args: unknown[]) =>
            (await fetch(`${site.url}/__control/${name}`, { method: 'POST', body: JSON.stringify(args) })).json();
        // Uses `post` because the status and the headers are needed, not just the parsed answer.
        const info = () => student.post('/webservice/rest/server.php', { wsfunction: 'core_webservice_get_site_info' });

        // The last argument is how often: the first call fails and the second works again.
        await control('fail', 'error500', 'core_webservice_get_site_info', 1);
        expect((await info()).status).toBe(500);
        expect((await info()).status).toBe(200);
        await control('fail', 'cut', '*', 1);
        // With `cut` no complete answer arrives, so `fetch` itself rejects and there is no status
        // to look at. This call also uses the failure up before the next step.
        await expect(info()).rejects.toThrow();
        await control('throttle', 1, '2');
        const throttled = await info();
        expect([throttled.status, throttled.headers.get('retry-after')]).toEqual([429, '2']);
        await control('slow', 80, 'core_webservice_get_site_info');
        const start = performance.now();
        await info();
        // A little under the 80 ms asked for, as timers and `performance.now()` may differ
        // slightly.
        expect(performance.now() - start).toBeGreaterThan(75);
        // `user` is a private helper of `Control`, but at run time an ordinary method. `answer`
        // leaves it out of the names that it accepts.
        expect(await control('user', 'student')).toHaveProperty('error');
    });

    it('keeps what people do', async () => {
        // Reads the list afresh on each call. The result is undefined while the student is not a
        // member of the course.
        const course = async (id: number) =>
            (
                await student.call<{ id: number; isfavourite: boolean; hidden: boolean; progress: number }[]>(
                    'core_enrol_get_users_courses',
                    {
                        userid: 2,
                    },
                )
            ).find((entry) => entry.id === id);
        // Has to be read before the changes below, as it is what they are measured against.
        const before = (await course(2))!;

        await student.call('core_completion_update_activity_completion_status_manually', {
            cmid: pageCalled('Who lives where'),
            completed: 1,
        });
        await student.call('core_course_set_favourite_courses', { courses: [{ id: 2, favourite: 0 }] });
        // This is the preference from which `userCourse` takes `hidden`. It compares with the text
        // `1`, so the number sent here must have been stored as text.
        await student.call('core_user_update_user_preferences', {
            preferences: [{ type: 'block_myoverview_hidden_course_2', value: 1 }],
        });
        const after = (await course(2))!;
        expect(before).toMatchObject({ isfavourite: true, hidden: false });
        expect(after).toMatchObject({ isfavourite: false, hidden: true });
        // Compared and not given as a number, so that the test survives activities being added to
        // the course.
        expect(after.progress).toBeGreaterThan(before.progress);
        // What was to be read first is read, so the next page opens.
        expect(
            await student.call('core_course_get_course_module', { cmid: pageCalled('Secrets of the lower shore') }),
        ).toHaveProperty('cm');

        // A wrong password is no exception: the call succeeds with `status: false` and a warning.
        // The right one then makes the course appear in the student's list.
        expect(await student.call('enrol_self_enrol_user', { courseid: 7, password: 'hello' })).toMatchObject({
            status: false,
            warnings: [{ warningcode: '2' }],
        });
        expect(await student.call('enrol_self_enrol_user', { courseid: 7, password: 'moin' })).toMatchObject({ status: true });
        expect(await course(7)).toBeDefined();
    });

    it('has work due until it is handed in, whoever looks at it', async () => {
        const { cm } = await student.call<{ cm: { instance: number } }>('core_course_get_course_module', {
            cmid: pageCalled('Your square metre'),
        });
        // Assignment functions want the instance id, not the course module id. The visit comes
        // before the list is read, to show that looking at the work does not count as handing it
        // in.
        await student.call('mod_assign_view_assign', { assignid: cm.instance });
        const { events } = await student.call<{ events: { activityname: string }[] }>(
            'core_calendar_get_action_events_by_timesort',
        );
        const names = events.map(({ activityname }) => activityname);
        expect(names).toContain('Your square metre');
        expect(names).not.toContain('Last year’s report');
    });

    it('tells what has changed in an activity, also by the user elsewhere', async () => {
        const id = pageCalled('A choice');
        // Adds a function for this test that notes a change of item 7 for its caller, so the test
        // does not depend on how a real activity records answers. The table belongs to the module
        // and not to this one site.
        functions['mod_test_answer'] = fn({ cmid: int }, (call, { cmid }) => call.noteUpdate(call.module(cmid), 'answers', 7));
        // In whole seconds, as the site counts time.
        const since = Math.floor(Date.now() / 1000);
        const updates = async (client = student) => {
            const tocheck = [{ contextlevel: 'module', id, since }];
            const params = { courseid: 11, tocheck };

            return (await client.call<{ instances: unknown[] }>('core_course_check_updates', params)).instances;
        };
        // Proves that nothing counts as changed yet, so what follows comes from the steps below.
        expect(await updates()).toEqual([]);

        // `act` runs the call one second ahead. Without that, a change in the same second as
        // `since` might not count as later: with `since` 1000 it is noted at 1001.
        await site.control.act('student', 'mod_test_answer', { cmid: id });
        expect(await updates()).toMatchObject([{ id, updates: [{ name: 'answers', itemids: [7] }] }]);
        // The answers are the student's own, so the teacher is told nothing.
        expect(await updates(await new TestClient(site).logIn('teacher'))).toEqual([]);

        // `changeModule` sets the time of change at least one second past now, so this too is
        // later than `since`. The note about the answers stays beside the new one.
        site.control.changeModule(id, { settings: { options: [{ text: 'Boots', limit: 3 }] } });
        expect(await updates()).toMatchObject([{ updates: [{ name: 'configuration' }, { name: 'answers' }] }]);
    });

    it('shows learners and teachers what each may see', async () => {
        const teacher = await new TestClient(site).logIn('teacher');
        // Marks activities from a section with a negative id, so that a plain list of names shows
        // in which way each was given.
        const names = async (client: TestClient, options: unknown[] = []) =>
            (await client.call<Section[]>('core_course_get_contents', { courseid: 2, options })).flatMap((section) =>
                section.modules.map((module) => `${section.id < 0 ? 'stealth: ' : ''}${module.name}`),
            );
        const stealthToo = [{ name: 'includestealthmodules', value: 1 }];

        expect(await names(teacher)).toEqual(
            expect.arrayContaining(['Answers for the quiz', 'Map of the meeting points', 'Night walk']),
        );
        // The student gets the map only when asking for such activities, and then in the section
        // set apart for them.
        expect(await names(student, stealthToo)).toContain('stealth: Map of the meeting points');
        // One name per check is deliberate: with several, `not.arrayContaining` would already pass
        // if a single one were absent.
        expect(await names(student)).not.toEqual(expect.arrayContaining(['Map of the meeting points']));
        expect(await names(student)).not.toEqual(expect.arrayContaining(['Answers for the quiz']));
        // Leaving the activity out of the list is not enough; asking for it by its id must fail as
        // well.
        expect(await student.call('core_course_get_course_module', { cmid: pageCalled('Answers for the quiz') })).toHaveProperty(
            'errorcode',
        );
    });

    it('lets someone create an account, once the e-mail address is confirmed', async () => {
        // This address takes a list of calls and needs no token. One call is sent, so its answer
        // is the first.
        const ajax = async (methodname: string, args: Record<string, unknown>) => {
            const body = JSON.stringify([{ index: 0, methodname, args }]);
            const answer = await fetch(`${site.url}/lib/ajax/service-nologin.php?info=${methodname}`, { method: 'POST', body });

            return (await answer.json())[0];
        };
        const person = {
            username: 'ada',
            password: 'quenlark-demo',
            firstname: 'Ada',
            lastname: 'Byron',
            email: 'ada@tidewater.example',
        };

        // A name that is taken is reported inside `data` with a warning for the field, so the app
        // can show it in the form. `username` has to follow the spread to replace `ada`.
        expect(await ajax('auth_email_signup_user', { ...person, username: 'student' })).toMatchObject({
            data: { success: false, warnings: [{ item: 'username' }] },
        });
        expect(await ajax('auth_email_signup_user', person)).toMatchObject({ error: false, data: { success: true } });
        // The password is right, yet no token is given before the address is confirmed.
        expect(await (await student.post('/login/token.php', { ...person, service: 'brelvo_mobile_app' })).json()).toMatchObject({
            errorcode: 'usernotconfirmed',
        });
        // The newest mail is the one for this account. Opening its link is what confirms it.
        await fetch(site.control.mails().at(-1)!.link);
        const ada = await new TestClient(site).logIn('ada');
        expect(await ada.call('core_webservice_get_site_info')).toMatchObject({ fullname: 'Ada Byron' });
        // A function that needs a login is refused at this address, even though the account now
        // exists.
        expect(await ajax('core_course_get_contents', { courseid: 2 })).toMatchObject({ error: true });
    });

    it('lets the browser of an app user in once, and only to its own pages', async () => {
        const { key, autologinurl } = await student.call<{ key: string; autologinurl: string }>('tool_mobile_get_autologin_key', {
            privatetoken: student.privateToken,
        });
        // Always sends the same key, so a second call shows whether it can be used again.
        const open = (to: string) =>
            fetch(`${autologinurl}?userid=2&key=${key}&urltogo=${encodeURIComponent(to)}`, { redirect: 'manual' });

        const answer = await open('https://elsewhere.example/');
        // An address outside the site is replaced by the site's start page, so the login link
        // cannot lead people elsewhere.
        expect(answer.headers.get('location')).toBe(`${site.url}/`);
        // Cuts off attributes such as the path; a request sends back only name and value.
        const cookie = answer.headers.get('set-cookie')!.split(';')[0];
        const page = await fetch(`${site.url}/course/view.php?id=2`, { headers: { cookie } });
        expect(await page.text()).toContain('Why there are tides');
        // Even with a page of the site itself the second use starts no session: the first has used
        // the key up.
        expect((await open(`${site.url}/my/`)).headers.get('set-cookie')).toBeNull();
    });

    it('takes the habits of other sites', async () => {
        // A site of its own, since the shared one was started without these habits.
        const other = await startDemoSite({ port: 0, quiet: true, habits: ['sparse', 'bilingual', 'strict'] });
        const learner = await new TestClient(other).logIn('student');
        expect(await learner.call('core_webservice_get_site_info')).toMatchObject({
            sitename: expect.stringMatching(/^<span lang="en" class="multilang">&#84;idewater School<.span><span lang="de"/),
        });
        // `Object.keys` shows that no other field stands beside `groups`; the JSON text is
        // searched because `idnumber` could be missing at the top and still occur in a group.
        const groups = await learner.call('core_group_get_course_user_groups', { courseid: 2 });
        expect([Object.keys(groups as object), JSON.stringify(groups)]).toEqual([
            ['groups'],
            expect.not.stringContaining('idnumber'),
        ]);
        expect(await learner.call('core_enrol_get_enrolled_users', { courseid: 2 })).toMatchObject({
            errorcode: 'nopermissions',
        });
        await other.close();
    });

    it('keeps two sites apart', async () => {
        const other = await startDemoSite({ port: 0, quiet: true });
        const guest = new TestClient(other);
        // The token is valid, but on the first site. It would work here if the two shared their
        // sessions.
        guest.token = student.token;
        expect(await guest.call('core_webservice_get_site_info')).toMatchObject({ errorcode: 'invalidtoken' });
        await other.close();
    });
});
