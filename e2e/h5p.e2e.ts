import type { Frame, Page } from '@playwright/test';

import type { RunningDemoSite } from '../demo-site/server.ts';
import { expect, goOffline, logInAs, openActivity, packagesPlay, screen, test } from './support.ts';

/** The scores that the student has reached, as the site knows them. */
async function readScores(site: RunningDemoSite, name: string): Promise<string[]> {
    const { h5pactivities } = (await site.control.act('student', 'mod_h5pactivity_get_h5pactivities_by_courses')) as {
        h5pactivities: { id: number; name: string }[];
    };
    const { usersattempts } = (await site.control.act('student', 'mod_h5pactivity_get_attempts', {
        h5pactivityid: h5pactivities.find((activity) => activity.name === name)!.id,
    })) as { usersattempts: { attempts: { rawscore: number; maxscore: number }[] }[] };

    return usersattempts[0].attempts.map(({ rawscore, maxscore }) => `${rawscore}/${maxscore}`);
}

/** The frame in which a content stands, inside that of its player. */
async function findContent(app: Page, part: string): Promise<Frame> {
    let found: Frame | undefined;
    await expect
        .poll(async () => {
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

    return found!;
}

test('interactive content plays in the player of the site, which gets the results', async ({ app, site }) => {
    site.control.setConfig('tool_mobile_disabledfeatures', 'NoDelegate_H5POffline');
    await logInAs(app, site);
    await openActivity(app, site, 'What pulls the water?');

    const content = await findContent(app, 'text=What pulls');
    await content.getByLabel('The moon').check();
    await content.getByRole('button', { name: 'Check' }).click();
    await expect(content.getByRole('status')).toHaveText('Right');
    await expect.poll(() => readScores(site, 'What pulls the water?')).toEqual(['1/1']);
});

test.describe('from the device', () => {
    test.use(packagesPlay);

    test('interactive content plays without a network, and its results arrive once and in their order', async ({ app, site }) => {
        await logInAs(app, site);
        await openActivity(app, site, 'An interactive exercise');
        let content = await findContent(app, 'text=What pulls');
        await goOffline(app);

        const answer = async (first: string, second: string[]) => {
            await content.getByLabel(first).check();
            await content.getByRole('button', { name: 'Check' }).click();
            await content.getByRole('button', { name: 'Next' }).click();
            for (const name of second) {
                await content.getByLabel(name).check();
            }
            await content.getByRole('button', { name: 'Check' }).click();
            await content.getByRole('button', { name: 'Finish' }).click();
            await expect(content.getByText('Result:')).toBeVisible();
        };
        await answer('The moon', ['Oystercatcher', 'Turnstone']);
        await expect(app.getByText('waiting to be sent').or(app.locator('.core-activity-notice'))).toBeVisible();

        await app.reload();
        await expect(screen(app, 'mainmenu')).toBeVisible();
        await openActivity(app, site, 'An interactive exercise');
        content = await findContent(app, 'text=What pulls');
        await answer('The wind', ['Penguin']);

        expect(await readScores(site, 'An interactive exercise')).toEqual([]);
        await app.context().setOffline(false);
        await expect.poll(() => readScores(site, 'An interactive exercise')).toEqual(['2/2', '0/2']);
        await expect(app.locator('.core-activity-notice')).toBeHidden();

        await app.getByRole('button', { name: 'My attempts' }).click();
        await expect(app.getByText('2 / 2').first()).toBeVisible();
        await app.locator('addon-mod-h5pactivity-attempts').last().getByRole('button').first().click();
        await expect(app.getByText('Which of these live on the shore?')).toBeVisible();
    });

    test('in texts too, beside others that share a newer library', async ({ app, site }) => {
        await logInAs(app, site);
        const page = await openActivity(app, site, 'Try it while you read');
        const players = page.locator('core-h5p-player');
        await expect(players).toHaveCount(2);
        for (const player of await players.all()) {
            await player.getByRole('button', { name: 'Download' }).click();
            await expect(player.getByRole('img', { name: 'Downloaded' })).toBeVisible();
        }

        // The film brings a newer patch of what all of them use.
        await openActivity(app, site, 'The tide comes in');
        const film = await findContent(app, 'video');
        await film.locator('video').evaluate((video: HTMLVideoElement) => video.play());
        await expect(film.getByText('What pulls')).toBeVisible();

        await goOffline(app);
        await app.reload();
        await expect(screen(app, 'mainmenu')).toBeVisible();
        await openActivity(app, site, 'Try it while you read');
        for (const player of await players.all()) {
            await player.getByRole('button', { name: 'Play interactive content' }).click();
        }
        const exercise = await findContent(app, 'text=What pulls');
        await expect(exercise.getByRole('button', { name: 'Check' })).toHaveAttribute('data-patch', '2');
        const cards = await findContent(app, 'text=Which colour');
        await cards.getByRole('button', { name: 'Turn' }).click();
        await expect(cards.getByText('teal')).toBeVisible();
    });
});
