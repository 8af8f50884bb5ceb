/*
 * Interactive content is played against the demo site, and what was answered in the player is
 * compared with the attempts that the site has recorded. The groups differ in their settings: play
 * in the player of the site, places where content cannot play, and play from the device. A typical
 * test opens an activity, finds the frame of its content by something that stands in it, acts
 * there and then polls the scores, because results reach the site some time after the click. Some
 * tests put a package of their own in place of a file on the site.
 */
import type { Frame, Page } from '@playwright/test';

import { buildPackage, choice } from '../demo-site/h5p/packages.ts';
import type { RunningDemoSite } from '../demo-site/server.ts';
import { courseButton, expect, followLink, goOffline, logInAs, openActivity, packagesPlay, screen, test } from './support.ts';

/**
 * Picks the activity by its exact name from those that the student gets. The exclamation mark only
 * quiets the type checker: a misspelt name gives undefined, which fails where a caller reads a
 * field of it. The two numbers are not interchangeable: calls about attempts take the id, xAPI
 * addresses the context.
 */
async function findRecord(site: RunningDemoSite, name: string): Promise<{ id: number; context: number }> {
    const { h5pactivities } = (await site.control.act('student', 'mod_h5pactivity_get_h5pactivities_by_courses')) as {
        h5pactivities: { id: number; context: number; name: string }[];
    };

    return h5pactivities.find((activity) => activity.name === name)!;
}

/** The scores that the student has reached, as the site knows them. */
async function readScores(site: RunningDemoSite, name: string): Promise<string[]> {
    const { usersattempts } = (await site.control.act('student', 'mod_h5pactivity_get_attempts', {
        h5pactivityid: (await findRecord(site, name)).id,
    })) as { usersattempts: { attempts: { rawscore: number; maxscore: number }[] }[] };

    // Only the first user in the answer is read, and the attempts keep the order in which the site
    // gives them, so a comparison with ['2/2', '0/2'] checks the order too. Tests that expect an
    // empty list need an entry for the user even without attempts; without one this line would
    // throw.
    return usersattempts[0].attempts.map(({ rawscore, maxscore }) => `${rawscore}/${maxscore}`);
}

/** The frame in which a content stands, inside that of its player. */
async function findContent(app: Page, part: string): Promise<Frame> {
    let found: Frame | undefined;
    await expect
        .poll(async () => {
            // This goes through the frames of the page at any depth and does not stop at a match,
            // so the last one wins if several fit. Callers therefore pass a text or an element
            // that tells their content from others on the page. A frame that goes away while it is
            // being searched counts as 0 and is tried again in the next round.
            for (const frame of app.frames()) {
                if (
                    await frame
                        .locator('.h5p-content')
                        .locator(part)
                        .count()
                        .catch(() => 0)
                ) {
                    found = frame;
                }
            }

            return !!found;
        })
        .toBe(true);

    // The poll either ends with a frame or throws, so this is set here. TypeScript cannot follow
    // an assignment made inside the callback.
    return found!;
}

test.describe('where the app is below the domain of the site', () => {
    // Elsewhere browsers log nobody in to the site in a frame.
    test.use({ siteOptions: { host: 'localhost' } });

    test('interactive content plays in the player of the site, which gets the results', async ({ app, site }) => {
        // With offline play switched off, the content has to run in the player of the site. This
        // is set before the login, so that the app meets it from the start.
        site.control.setConfig('tool_mobile_disabledfeatures', 'NoDelegate_H5POffline');
        await logInAs(app, site);
        await openActivity(app, site, 'What pulls the water?');

        const content = await findContent(app, 'text=What pulls');
        await content.getByLabel('The moon').check();
        await content.getByRole('button', { name: 'Check' }).click();
        await expect(content.getByRole('status')).toHaveText('Right');
        await expect.poll(() => readScores(site, 'What pulls the water?')).toEqual(['1/1']);
    });
});

test.describe('where it cannot play', () => {
    test.use({ isPrivate: true });

    // Each row holds the way of playing for the title, a part of the reason that must be shown,
    // and the value for the disabled features. The second row switches offline play off, so its
    // reason is about the player of the site.
    for (const [place, reason, disabled] of [
        ['from the device', 'The browser lets this store nothing', ''],
        ['in the player of the site', 'player cannot log you in here', 'NoDelegate_H5POffline'],
    ]) {
        test(`interactive content says why, and lets people go (${place})`, { tag: '@chromium' }, async ({ app, site }) => {
            site.control.setConfig('tool_mobile_disabledfeatures', disabled);
            await logInAs(app, site);
            const page = await openActivity(app, site, 'An interactive exercise');
            await expect(page.getByText(reason)).toBeVisible();
            await page.getByRole('button', { name: 'Back', exact: true }).click();
            // It is not enough that the page is hidden: it must have left the document.
            await expect(page).toHaveCount(0);
        });
    }
});

test.describe('from the device', () => {
    test.use(packagesPlay);

    test('interactive content plays without a network, and its results arrive once and in their order', async ({ app, site }) => {
        await logInAs(app, site);
        await openActivity(app, site, 'An interactive exercise');
        // The helpers below read this variable whenever they are called. It has to be set again
        // after the reload, because the old frame is gone by then.
        let content = await findContent(app, 'text=What pulls');
        await goOffline(app);

        const check = async () => {
            await content.getByRole('button', { name: 'Check' }).click();
            // It moves the buttons below it down.
            await expect(content.getByRole('status')).toHaveText(/\S/);
        };
        // Takes the choice for the first question and the ones to tick in the second. It returns
        // only when the result is on the screen, so the attempt is finished before the caller
        // reloads the app or connects it again.
        const answer = async (first: string, second: string[]) => {
            await content.getByLabel(first).check();
            await check();
            await content.getByRole('button', { name: 'Next' }).click();
            for (const name of second) {
                await content.getByLabel(name).check();
            }
            await check();
            await content.getByRole('button', { name: 'Finish' }).click();
            await expect(content.getByText('Result:')).toBeVisible();
        };
        await answer('The moon', ['Oystercatcher', 'Turnstone']);
        await expect(app.getByText('waiting to be sent').or(app.locator('.core-activity-notice'))).toBeVisible();

        // There is no network during this reload, so the app and the content must both come from
        // the device. The finished attempt has to outlast it too, as it has not been sent yet.
        await app.reload();
        await expect(screen(app, 'mainmenu')).toBeVisible();
        await openActivity(app, site, 'An interactive exercise');
        content = await findContent(app, 'text=What pulls');
        await answer('The wind', ['Penguin']);

        // The app is still offline, so nothing may have arrived. Without this check the scores
        // below could have been sent earlier than the test means.
        expect(await readScores(site, 'An interactive exercise')).toEqual([]);
        await app.context().setOffline(false);
        // The moon with both birds gives 2/2, the wind with the penguin 0/2. Since the whole list
        // is compared, an attempt sent twice or in the wrong order fails.
        await expect.poll(() => readScores(site, 'An interactive exercise')).toEqual(['2/2', '0/2']);
        await expect(app.locator('.core-activity-notice')).toBeHidden();

        await app.getByRole('button', { name: 'My attempts' }).click();
        await expect(app.getByText('2 / 2').first()).toBeVisible();
        await app.locator('addon-mod-h5pactivity-attempts').last().getByRole('button').first().click();
        await expect(app.getByText('Which of these live on the shore?')).toBeVisible();
    });

    test('a second try brings its own answers, checked or not, and an old copy plays while there is no other', async ({
        app,
        site,
    }) => {
        const name = 'An interactive exercise';
        await logInAs(app, site);
        await openActivity(app, site, name);
        let content = await findContent(app, 'text=What pulls');
        const press = (button: string) => content.getByRole('button', { name: button }).click();
        // The first item of a round answers the first question, the rest belong to the second. In
        // the second round slice(1) is empty, so that question stays unanswered. Check is never
        // pressed here: Finish alone must take in what has been chosen.
        for (const answers of [['The moon', 'Oystercatcher', 'Turnstone'], ['The wind']]) {
            await content.getByLabel(answers[0]).check();
            await press('Next');
            for (const answer of answers.slice(1)) {
                await content.getByLabel(answer).check();
            }
            await press('Finish');
            // The second round starts from here in the same frame, which is why content need not
            // be found again.
            await press('Retry');
        }
        await expect.poll(() => readScores(site, name)).toEqual(['2/2', '0/2']);
        const { id } = await findRecord(site, name);
        const { attempts } = (await site.control.act('student', 'mod_h5pactivity_get_results', {
            h5pactivityid: id,
            attemptids: [1, 2],
        })) as { attempts: { results: { rawscore: number }[] }[] };
        // Each row begins with the score of the whole attempt, followed by those of its two
        // questions: 2 is 1 + 1, and 0 is 0 + 0. The last 0 shows that the birds ticked in the
        // first try did not come along into the second, where nobody ticked them.
        expect(attempts.map(({ results }) => results.map(({ rawscore }) => rawscore))).toEqual([
            [2, 1, 1],
            [0, 0, 0],
        ]);

        // The new package asks another question, so the text alone tells which copy is playing.
        const changed = buildPackage('Changed', ['Demo.Choice'], choice('What is new?', { This: true, That: false }));
        site.control.changeFile(name, 'package/0/questions.h5p', changed);
        // The list of the course tells of it, whoever asked for that.
        const other = await openActivity(app, site, 'What pulls the water?');
        await other.locator('core-context-menu ion-button').click();
        await app.getByText('Refresh', { exact: true }).click();
        await expect(app.locator('ion-popover')).toBeHidden();
        // By now the app can know of the newer package but has no way to fetch it. It must play
        // the copy that it has, the one that asks "What pulls", instead of refusing.
        await goOffline(app);
        await app.reload();
        await expect(screen(app, 'mainmenu')).toBeVisible();
        await openActivity(app, site, name);
        content = await findContent(app, 'text=What pulls');

        // With the connection back, the same steps must lead to the new question.
        await app.context().setOffline(false);
        await app.reload();
        await expect(screen(app, 'mainmenu')).toBeVisible();
        await openActivity(app, site, name);
        await findContent(app, 'text=What is new?');
    });

    test('in texts too, beside others that share a newer library', async ({ app, site }) => {
        await logInAs(app, site);
        const page = await openActivity(app, site, 'Try it while you read');
        const players = page.locator('core-h5p-player');
        await expect(players).toHaveCount(2);
        // They come along with the text.
        for (const player of await players.all()) {
            await expect(player.getByRole('img', { name: 'Downloaded' })).toBeVisible();
        }

        // The film brings a newer patch of what all of them use.
        await openActivity(app, site, 'The tide comes in');
        const film = await findContent(app, 'video');
        // The evaluation waits for the promise of play(), so a film that cannot start fails here
        // and not at the question that is looked for next.
        await film.locator('video').evaluate((video: HTMLVideoElement) => video.play());
        await expect(film.getByText('What pulls')).toBeVisible();

        await goOffline(app);
        await app.reload();
        await expect(screen(app, 'mainmenu')).toBeVisible();
        await openActivity(app, site, 'Try it while you read');
        // The locator from before the reload still serves, as it is looked up again at each use.
        await expect(players).toHaveCount(2);
        for (const player of await players.all()) {
            await player.getByRole('button', { name: 'Play interactive content' }).press('Enter');
            // Whoever plays it with a key goes on in it, and not below it.
            await expect(player.locator('iframe')).toBeFocused();
        }
        const exercise = await findContent(app, 'text=What pulls');
        // The texts were downloaded before the film was opened. Even so the exercise is expected
        // to run with patch 2 of the shared library, and not to stay with the copy that it came
        // with.
        await expect(exercise.getByRole('button', { name: 'Check' })).toHaveAttribute('data-patch', '2');
        // Both contents are playing at once by now, so each is found by a text of its own.
        const cards = await findContent(app, 'text=Which colour');
        await cards.getByRole('button', { name: 'Turn' }).click();
        await expect(cards.getByText('teal')).toBeVisible();
    });

    test('a film fills the screen, parts without an id of their own are no attempts, and speaking leads to the site', async ({
        app,
        site,
    }) => {
        // This code runs inside the content. Finish sends three results: two of 1 out of 3 that
        // name a parent, then one of 2 out of 3 that names none. The first two carry no id of
        // their own and share the object of the whole, so the parent is all that tells them apart.
        // Only the last may become an attempt, which gives ['2/3'] below. "Say it" asks for the
        // microphone and prints the name of the error if that is refused.
        const script = `Demo.Talk = function () {
            H5P.EventDispatcher.call(this);
            this.attach = ($box) => {
                const answer = (score, parent) => {
                    const event = this.createXAPIEventTemplate('answered');
                    event.setScoredResult(score, 3, this, true, true);
                    if (parent) {
                        event.data.statement.context = { contextActivities: { parent: [event.data.statement.object] } };
                    }
                    this.trigger(event);
                };
                const speak = () => navigator.mediaDevices.getUserMedia({ audio: true }).catch((error) => $box.append(error.name));
                $box.append(
                    Demo.Kit.button('Say it', speak),
                    Demo.Kit.button('Finish', () => [answer(1, true), answer(1, true), answer(2)]),
                );
                this.trigger('resize');
            };
        };`;
        const talk = { machineName: 'Demo.Talk', majorVersion: 1, minorVersion: 0 };
        const kit = { machineName: 'Demo.Kit', majorVersion: 1, minorVersion: 0 };
        // The first script ends in a line comment with no line break after it, and its call has no
        // semicolon. Joined directly, the code of talk.js would become part of that comment;
        // joined with only a line break, its opening bracket would call the undefined result of
        // packed.js. Either way Demo.Talk would not exist and "Say it" would never appear.
        const more = {
            'h5p.json': JSON.stringify({ title: 'Talk', mainLibrary: 'Demo.Talk', preloadedDependencies: [kit, talk] }),
            'Demo.Talk-1.0/library.json': JSON.stringify({
                ...talk,
                title: 'Talk',
                patchVersion: 0,
                preloadedJs: [{ path: 'packed.js' }, { path: 'talk.js' }],
                preloadedDependencies: [kit],
            }),
            'Demo.Talk-1.0/semantics.json': '[]',
            // As packing tools write them.
            'Demo.Talk-1.0/packed.js': '(function () {})()\n//# sourceMappingURL=packed.js.map',
            'Demo.Talk-1.0/talk.js': `(function () { ${script} })()`,
        };
        const name = 'What pulls the water?';
        const packed = buildPackage('Talk', ['Demo.Choice'], choice('?', { Yes: true }), { more });
        site.control.changeFile(name, 'package/0/exercise.h5p', packed);
        await logInAs(app, site);

        await openActivity(app, site, 'The tide comes in');
        const film = await findContent(app, 'video');
        const getHeight = () => film.evaluate(() => innerHeight);
        // With the film's own height, which comes with its first bytes.
        await expect.poll(getHeight).toBeGreaterThan(200);
        const height = await getHeight();
        await film.getByRole('button', { name: 'Fullscreen' }).click();
        // Both heights are read anew in each round, because they may still be changing. The
        // difference is 0 once the frame is as high as the window of the app.
        await expect.poll(async () => (await getHeight()) - (await app.evaluate(() => innerHeight))).toBe(0);
        // The document around the content is the one asked to leave full screen, so the call goes
        // through parent. That works only because the content may reach the document of its direct
        // parent.
        await film.evaluate(() => parent.document.exitFullscreen());
        await expect.poll(getHeight).toBe(height);

        const page = await openActivity(app, site, name);
        const talking = await findContent(app, 'text=Say it');
        await talking.getByRole('button', { name: 'Finish' }).click();
        await expect.poll(() => readScores(site, name)).toEqual(['2/3']);
        await talking.getByRole('button', { name: 'Say it' }).click();
        // The name comes from the catch in the content itself. The notice and the button checked
        // next stand outside it, in the page of the app.
        await expect(talking.getByText('NotAllowedError')).toBeVisible();
        await expect(page.getByText('The microphone does not work here.')).toBeVisible();
        await expect(page.getByRole('button', { name: 'Open in a browser' })).toBeVisible();
    });

    test('a harmful package reaches neither the app nor the results of other activities', async ({ app, site }) => {
        const other = (await findRecord(site, 'Colours of the sea')).context;
        // The content first tries three reads in the topmost window. Each gives its name if it
        // succeeds and nothing if it throws, so "Reached: page." would mean that one got through
        // and "Reached: ." that none did. Then it reports 9 out of 9 for another activity, once by
        // a message and once through the object two frames up. The text is written last, so it
        // appears only if neither report threw an error.
        const script = `Demo.Harm = function () {
            H5P.EventDispatcher.call(this);
            this.attach = ($box) => {
                const reach = (name, read) => { try { read(); return name; } catch { return ''; } };
                const found = [
                    reach('storage', () => top.localStorage.length), reach('page', () => top.document.body.innerHTML),
                    reach('app', () => top.appRef.injector),
                ];
                const object = { id: '${site.url}/xapi/activity/${other}' };
                const statements = [{ verb: { id: 'x/completed' }, object, result: { score: { raw: 9, max: 9 } } }];
                const message = { environment: 'brelvoapp', context: 'h5p', action: 'xapi_post_statement', component: 'mod_h5pactivity', statements };
                top.postMessage(message, '*');
                parent.parent.quenlarkContent.change(String(Date.now()), JSON.stringify(statements));
                $box.text('Reached: ' + found.join('') + '.');
            };
        };`;
        const harmful = { machineName: 'Demo.Harm', majorVersion: 1, minorVersion: 0 };
        const kit = { machineName: 'Demo.Kit', majorVersion: 1, minorVersion: 0 };
        const more = {
            'h5p.json': JSON.stringify({ title: 'Harm', mainLibrary: 'Demo.Harm', preloadedDependencies: [kit, harmful] }),
            'Demo.Harm-1.0/library.json': JSON.stringify({
                ...harmful,
                title: 'Harm',
                patchVersion: 0,
                preloadedJs: [{ path: 'harm.js' }],
                preloadedDependencies: [kit],
            }),
            'Demo.Harm-1.0/semantics.json': '[]',
            'Demo.Harm-1.0/harm.js': script,
        };
        const harm = buildPackage('Harm', ['Demo.Choice'], choice('?', { Yes: true }), { more });
        // This happens before the login, so the app gets this package and not the usual one.
        site.control.changeFile('What pulls the water?', 'package/0/exercise.h5p', harm);
        await logInAs(app, site);
        await openActivity(app, site, 'What pulls the water?');
        const content = await findContent(app, 'text=Reached');
        await expect(content.getByText('Reached: .')).toBeVisible();

        // What comes after it in the same way arrives.
        await openActivity(app, site, 'An interactive exercise');
        const honest = await findContent(app, 'text=What pulls');
        // Nothing is chosen in either question, which is why the score below is 0/2.
        await honest.getByRole('button', { name: 'Next' }).click();
        await honest.getByRole('button', { name: 'Finish' }).click();
        await expect.poll(() => readScores(site, 'An interactive exercise')).toEqual(['0/2']);
        // The order matters: the result above was sent later than the ones for this activity and
        // has arrived. An empty list now means that those were dropped, where an earlier look
        // might only have been too soon.
        expect(await readScores(site, 'Colours of the sea')).toEqual([]);
    });

    test('a teacher reads what a student has reached', async ({ app, site }) => {
        const { userid } = (await site.control.act('student', 'core_webservice_get_site_info')) as { userid: number };
        // A statement names its actor by mail address, which takes two calls: the first gives the
        // id of the student, this one finds the address for it.
        const params = { field: 'id', values: [userid] };
        const [{ email }] = (await site.control.act('student', 'core_user_get_users_by_field', params)) as { email: string }[];
        const name = 'What pulls the water?';
        const { id, context } = await findRecord(site, name);
        const object = { id: `${site.url}/xapi/activity/${context}` };
        // This one stands for the whole activity, with 7 out of 9. Its object is the plain address
        // that ends in the context number.
        const statement = {
            actor: { mbox: `mailto:${email}` },
            verb: { id: 'x/completed' },
            object,
            result: { score: { raw: 7, max: 9 } },
        };
        // The actor and the verb are kept, the object and the result replaced. The subContentId in
        // the address marks a part of the same activity. The pattern asks for "moon" and the
        // response is "wind" with 0 out of 1, so the teacher must find "Incorrect wind" in the
        // table.
        const typed = {
            ...statement,
            object: {
                id: `${object.id}?subContentId=1`,
                definition: { interactionType: 'fill-in', name: { en: 'The tide' }, correctResponsesPattern: ['moon'] },
            },
            result: { score: { raw: 0, max: 1 }, response: 'wind' },
        };
        // Both statements go to the site directly and in one request, so this test needs no
        // player.
        await site.control.act('student', 'core_xapi_statement_post', {
            component: 'mod_h5pactivity',
            requestjson: JSON.stringify([statement, typed]),
        });
        await logInAs(app, site, 'teacher');
        // Unlike the statements, this address takes the id of the activity and not its context.
        const address = `${site.url}/mod/h5pactivity/report.php?a=${id}&userid=${userid}`;
        const attempts = app.locator('addon-mod-h5pactivity-attempts').last();
        await followLink(app, address, attempts);
        await expect(attempts.getByText('7 / 9')).toBeVisible();
        // A click on a locator that fits several elements fails, so this also asks for a single
        // button in the list, and with it a single attempt.
        await attempts.getByRole('button').click();
        await expect(app.getByText('7 out of 9').first()).toBeVisible();
        await expect(app.getByRole('cell', { name: 'Incorrect wind' })).toBeVisible();

        // No tab stands for what a link has opened.
        for (const page of ['attempt-results', 'user-attempts']) {
            // The results of the attempt lie on top of the list of attempts, so they have to be
            // left first. Each round presses the button of the page that it names.
            await screen(app, `addon-mod-h5pactivity-${page}`).getByRole('button', { name: 'Back' }).click();
        }
        await expect(courseButton(app)).toBeVisible();
    });
});
