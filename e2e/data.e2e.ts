// Databases: collections that a class fills together, also in the field.
import type { Locator, Page } from '@playwright/test';

import { offerServices } from './services.ts';
import { addFile, dialog, expect, expectNames, followLink, goOffline, logInAs, openActivity, screen, test } from './support.ts';

interface Filepool {
    getFileStateByUrl(file: { siteId: string; url: string; timemodified: number }): Promise<string>;
}

const PLANTS = 'Plants of the shore';
const BOATS = 'Boats that pass by';

const pageOf = (app: Page, name: 'edit' | 'entry' | 'search') => app.locator(`page-addon-mod-data-${name}:not(.ion-page-hidden)`);

const dot = Buffer.from(
    'iVBORw0KGgoAAAANSUhEUgAAAAoAAAAKCAYAAACNMs+9AAAAFUlEQVR42mNk+M9Qz0AEYBxVSF+FAAhKDveksOjmAAAAAElFTkSuQmCC',
    'base64',
);

const addPicture = (form: Locator, name: string) => addFile(form, name, { mimeType: 'image/png', buffer: dot });

/** A draft is looked up before anybody can write. */
async function write(form: Locator, text: string): Promise<void> {
    const field = form.getByRole('textbox', { name: 'What it looks like' });
    await expect(field).toHaveAttribute('contenteditable', 'true');
    await field.fill(text);
}

const save = (form: Locator) => form.getByRole('button', { name: 'Save', exact: true }).click();

test('an entry has all that its form asks for, is changed, and found again', async ({ app, site, context }) => {
    await context.grantPermissions(['geolocation']);
    await context.setGeolocation({ latitude: -33.86882, longitude: 151.20929 });
    await logInAs(app, site);
    const list = await openActivity(app, site, PLANTS);
    await expect(list.getByRole('img', { name: 'Bladder wrack at low tide' })).toBeVisible();
    // What is just below the screen is complete before anybody scrolls there.
    await expect(list.getByRole('row').filter({ hasText: 'Irish moss' }).getByRole('button').first()).toBeAttached();
    await list.getByRole('button', { name: 'Add an entry' }).click();

    const form = pageOf(app, 'edit');
    await form.getByLabel('Zone').selectOption('Lower shore');
    await save(form);
    await expect(form.getByText('Something has to stand here.')).toBeVisible();
    await form.getByLabel('Name', { exact: true }).fill('Oarweed {{1+1}} <b>');
    await addPicture(form, 'oarweed.png');
    await form.getByLabel('What the picture shows').fill('A brown hand');
    await form.getByLabel('Height (cm)').fill('0');
    await form.getByRole('button', { name: 'Use my position' }).click();
    await expect(form.getByLabel('Latitude')).toHaveValue('-33.86882');
    await form.getByRole('checkbox', { name: 'Autumn' }).check();
    await form.getByRole('checkbox', { name: 'Winter' }).check();
    await form.getByLabel('Found on').fill('1970-01-01');
    await form.getByLabel('Common?').selectOption('Rare');
    await form.getByRole('checkbox', { name: 'Snails' }).check();
    await write(form, 'Like fingers.');
    await form.getByLabel('More about it').fill('https://example.org/oarweed');
    await expectNames(app);
    await save(form);

    const row = list.getByRole('row').filter({ hasText: 'Oarweed {{1+1}} <b>' });
    await expect(row).toContainText('33.8688°S 151.2093°E');
    await row.getByRole('button', { name: 'A brown hand' }).click();
    const entry = pageOf(app, 'entry');
    for (const text of ['Like fingers.', '0 cm', 'Autumn', 'Winter', '1 January 1970', 'Rare', 'Snails', 'Waits for approval']) {
        await expect(entry.getByText(text).first()).toBeVisible();
    }
    await expect(entry.getByRole('link', { name: 'https://example.org/oarweed' })).toBeVisible();
    await expect(entry.getByRole('img', { name: 'A brown hand' })).toBeVisible();

    await entry.getByRole('button', { name: 'Edit' }).click();
    await expect(form.getByLabel('Found on')).toHaveValue('1970-01-01');
    await form.getByLabel('Zone').selectOption('');
    await save(form);
    await expect(entry.getByText('Lower shore')).toBeHidden();
    await expect(entry.getByText('0 cm')).toBeVisible();
    await entry.getByRole('button', { name: 'Next' }).click();
    await expect(entry.getByRole('heading', { name: 'Bladder wrack' })).toBeVisible();
    await entry.getByRole('button', { name: 'Back', exact: true }).click();

    await list.getByRole('button', { name: 'Search' }).click();
    const search = pageOf(app, 'search');
    await search.getByRole('button', { name: 'In single fields' }).click();
    await search.getByRole('checkbox', { name: 'Winter' }).check();
    await search.getByLabel('Common?').selectOption('Rare');
    await search.getByRole('button', { name: 'Search', exact: true }).last().click();
    await expect(list.getByText('Entries found: 2 of 7')).toBeVisible();
    await expect(list.getByRole('row').filter({ hasText: 'Sea lettuce' })).toHaveCount(0);
    await list.getByRole('button', { name: 'Show all' }).click();
    await expect(list.getByRole('row').filter({ hasText: 'Sea aster' })).toHaveCount(1);
});

test('what is written in the field arrives once, and what the site refuses stays at hand', async ({ app, site, context }) => {
    await logInAs(app, site);
    const list = await openActivity(app, site, PLANTS);
    const form = pageOf(app, 'edit');
    const add = async (name: string, text: string) => {
        await list.getByRole('button', { name: 'Add an entry' }).click();
        await form.getByLabel('Name', { exact: true }).fill(name);
        await addPicture(form, `${name}.png`);
        await form.getByLabel('Latitude').fill('0');
        await form.getByLabel('Longitude').fill('8,5');
        await write(form, text);
        await save(form);
    };
    await add('Tangle', 'Long.');
    const tangle = list.getByRole('row').filter({ hasText: 'Tangle' });
    // One that only the device has is called by a negative number. On a busy machine the app does not wait for the site.
    await expect(tangle.getByRole('link').first()).toHaveAttribute('href', /rid=\d/, { timeout: 120_000 });
    await goOffline(app);
    await add('Dulse', 'Red.');
    await add('Laver', 'This is spam.');
    const dulse = list.getByRole('row').filter({ hasText: 'Dulse' });
    await expect(dulse).toContainText('0.0000°N 8.5000°E');
    await dulse.getByRole('button', { name: 'Edit' }).click();
    await expect(form.getByText('Dulse.png')).toBeVisible();
    await write(form, 'Dark red.');
    await save(form);
    const entryid = Number((await tangle.getByRole('link').first().getAttribute('href'))!.split('rid=')[1]);
    await tangle.getByRole('button', { name: 'Edit' }).click();
    await write(form, 'Very long.');
    await save(form);
    await site.control.act('teacher', 'mod_data_approve_entry', { entryid });
    await dulse.getByRole('button', { name: 'Show the entry' }).click();
    const entry = pageOf(app, 'entry');
    await expect(entry.getByText('Dark red.')).toBeVisible();

    await context.setOffline(false);
    const countAdded = () => site.control.calls().filter((name) => name === 'mod_data_add_entry').length;
    // Entries go one after another, so the last of them tells that the others are there.
    await expect.poll(countAdded, { timeout: 120_000 }).toBe(3);
    // The open entry goes on as the one that the site has.
    await expect(entry.getByText('wait to be sent')).toBeHidden();
    await expect(entry.getByText('Dark red.')).toBeVisible();
    await entry.getByRole('button', { name: 'Back', exact: true }).click();
    await expect(list.locator('core-refused-work')).toContainText('This is spam.');
    await expect(list.locator('core-refused-work')).toContainText('Laver.png');
    await expect(dulse).toHaveCount(1);
    await expect(list.getByRole('row').filter({ hasText: 'Laver' })).toHaveCount(0);
    expect(countAdded()).toBe(3);
    await tangle.getByRole('button', { name: 'Show the entry' }).click();
    await expect(entry.getByText('Very long.')).toBeVisible();
});

test('designs work as teachers write them: things beside the rows of a table, and forms that lack fields', async ({
    app,
    site,
    context,
}) => {
    await logInAs(app, site);
    const list = await openActivity(app, site, BOATS);
    const form = pageOf(app, 'edit');
    const add = async (name: string) => {
        await list.getByRole('button', { name: 'Add an entry' }).click();
        await form.getByLabel('Boat', { exact: true }).fill(name);
        await form.getByLabel('Home harbour').fill('Husum');
        await save(form);
    };
    await add('Moewe');
    // The row below that of the entry has what can be done with it.
    const below = list.getByRole('row').filter({ hasText: 'Moewe' }).locator('+ tr');
    await below.getByRole('button', { name: 'Edit' }).click();
    await form.getByLabel('Boat', { exact: true }).fill('Moewe II');
    // However wide its author's screen was.
    expect((await form.getByRole('table').boundingBox())!.width).toBeLessThan(app.viewportSize()!.width);
    await save(form);
    const row = list.getByRole('row').filter({ hasText: 'Moewe II' });
    await expect(row).toBeVisible();
    // The form lacks the date, which stays empty.
    await expect(row.getByRole('cell').nth(2)).toHaveText('');
    // A link to an empty field leads nowhere, and does not load the app anew.
    await app.evaluate(() => Object.assign(window, { isSameApp: true }));
    await row.getByRole('link', { name: 'Moewe II' }).click();
    await below.getByRole('button', { name: 'Show the entry' }).click();
    await expect(pageOf(app, 'entry').getByText('Moewe II')).toBeVisible();
    expect(await app.evaluate(() => 'isSameApp' in window)).toBe(true);
    await pageOf(app, 'entry').getByRole('button', { name: 'Back', exact: true }).click();

    await goOffline(app);
    await add('Lachmoewe');
    await expect(list.getByRole('row').filter({ hasText: 'Lachmoewe' }).locator('+ tr')).toContainText('Waits for approval');
    await context.setOffline(false);

    const module = site.control.findModule(BOATS);
    const fields = [
        { type: 'text', name: 'Boat' },
        { type: 'text', name: 'Home harbour' },
        { type: 'date', name: 'Checked on', required: true },
    ];
    site.control.changeModule(module, { settings: { fields } });
    const menu = app.locator('ion-popover');
    await expect(async () => {
        // While the list reloads by itself, the menu takes no other wish for that.
        if (await menu.isHidden()) {
            await list.getByRole('button', { name: 'Options' }).click();
        }
        await menu.getByText('Refresh', { exact: true }).click({ timeout: 5000 });
        await expect(menu).toBeHidden({ timeout: 5000 });
    }).toPass();
    await add('Nobody can add this');
    await expect(dialog(app)).toContainText('Checked on: You must supply a value here.');
});

test('a teacher approves, and deletes what a link led to', async ({ app, site }) => {
    await logInAs(app, site, 'teacher');
    const list = await openActivity(app, site, PLANTS);
    const lettuce = list.getByRole('row').filter({ hasText: 'Sea lettuce' });
    await lettuce.getByRole('button', { name: 'Approve', exact: true }).click();
    await expect(lettuce.getByRole('button', { name: 'Take back the approval' })).toBeVisible();
    // The next entry is the next to be looked at.
    await expect(list.getByRole('row').filter({ hasText: 'Sugar kelp' })).toBeFocused();

    const address = (await lettuce.getByRole('link', { name: 'Sea lettuce' }).getAttribute('href'))!;
    await followLink(app, address, pageOf(app, 'entry').getByRole('heading', { name: 'Sea lettuce' }));
    await pageOf(app, 'entry').getByRole('button', { name: 'Take back the approval' }).waitFor();
    await pageOf(app, 'entry').getByRole('button', { name: 'Delete' }).click();
    await dialog(app).getByRole('button', { name: 'Delete' }).click();
    await expect(pageOf(app, 'entry')).toHaveCount(0);
    await openActivity(app, site, PLANTS);
    await expect(list.getByRole('row').filter({ hasText: 'Sugar kelp' })).toHaveCount(1);
    await expect(lettuce).toHaveCount(0);
});

test('entries far from the screen are only texts, and whole again when somebody comes back', async ({ app, site }) => {
    await logInAs(app, site);
    const list = await openActivity(app, site, 'Every shell we found');
    const blocks = list.locator('addon-mod-data-template');
    const entry = blocks.first().locator('.addon-mod-data-default').filter({ hasText: 'No. 5000' });
    const open = entry.getByRole('button', { name: 'Show the entry' });
    await expect(open).toBeVisible();
    // Two blocks of a hundred, and a third.
    await expect(async () => {
        await list.locator('core-infinite-loading').scrollIntoViewIfNeeded();
        await expect(blocks).toHaveCount(3, { timeout: 500 });
    }).toPass({ timeout: 200_000 });
    await expect(open).toHaveCount(0);
    await expect(blocks.first()).toContainText('No. 5000');
    const getHeight = () => blocks.first().evaluate((block) => block.getBoundingClientRect().height);
    const height = await getHeight();
    await blocks.first().getByText('No. 5000').scrollIntoViewIfNeeded();
    await open.click();
    await expect(pageOf(app, 'entry').getByText('No. 5000', { exact: true })).toBeVisible();
    await pageOf(app, 'entry').getByRole('button', { name: 'Back', exact: true }).click();
    await expect(open).toBeVisible();
    expect(Math.abs((await getHeight()) - height)).toBeLessThan(height / 10);
});

test('what authors and students wrote to do harm does none', async ({ app, site }) => {
    const attack = `<script>document.title='harm'</script>`;
    site.control.changeModule(site.control.findModule('A database'), {
        settings: {
            listtemplate: `<div style="position:fixed;inset:0;z-index:99">${attack}<a href="[[Link]]">[[Title]]</a> {{constructor.constructor('document.title=1')()}} ##more##</div>`,
        },
    });
    const [{ id: databaseid }] = (
        (await site.control.act('student', 'mod_data_get_databases_by_courses')) as { databases: { id: number; name: string }[] }
    ).databases.filter(({ name }) => name === 'A database');
    const { fields } = (await site.control.act('student', 'mod_data_get_fields', { databaseid })) as {
        fields: { id: number; name: string }[];
    };
    const idOf = (name: string) => fields.find((field) => field.name === name)!.id;
    await site.control.act('student', 'mod_data_add_entry', {
        databaseid,
        data: [
            { fieldid: idOf('Title'), value: JSON.stringify(`${attack} {{1+1}} ##delete##`) },
            { fieldid: idOf('Why read it?'), value: JSON.stringify(attack) },
            { fieldid: idOf('Link'), subfield: '0', value: JSON.stringify("javascript:document.title='harm'") },
        ],
    });
    // A link that would act in the name of whoever taps it.
    await site.control.act('student', 'mod_data_add_entry', {
        databaseid,
        data: [
            { fieldid: idOf('Title'), value: '"Free shells"' },
            {
                fieldid: idOf('Link'),
                subfield: '0',
                value: JSON.stringify(`${site.url}/mod/data/view.php?d=${databaseid}&approve=7`),
            },
        ],
    });
    await logInAs(app, site, 'teacher');
    const list = await openActivity(app, site, 'A database');
    await list.getByRole('link', { name: 'Free shells' }).click();
    // Nobody decides on what they do not see.
    await expect(pageOf(app, 'entry')).toBeVisible();
    await expect(dialog(app)).toContainText('Approve this entry');
    await dialog(app).getByRole('button', { name: 'Cancel' }).click();
    expect(site.control.calls()).not.toContain('mod_data_approve_entry');
    await pageOf(app, 'entry').getByRole('button', { name: 'Back', exact: true }).click();
    const title = list.getByText('{{1+1}} ##delete##');
    await title.click();
    await expect(list.getByText('{{constructor').first()).toBeVisible();
    await list.getByRole('button', { name: 'Show the entry' }).nth(1).click();
    await expect(pageOf(app, 'entry').getByText("javascript:document.title='harm'")).toBeVisible();
    await expect(pageOf(app, 'entry').getByRole('link', { name: 'javascript' })).toHaveCount(0);
    expect(await app.title()).not.toMatch(/harm|1/);
});

test('a downloaded database can be read without a network', async ({ app, site, context }) => {
    await offerServices(app);
    await logInAs(app, site);
    await app.reload();
    await expect(screen(app, 'mainmenu')).toBeVisible();
    const list = await openActivity(app, site, PLANTS);
    await list.getByRole('button', { name: 'Options' }).click();
    await app.getByText('Download', { exact: true }).click();
    // The menu stays until all entries are there. Their pictures follow.
    await expect(app.locator('ion-popover')).toHaveCount(0, { timeout: 120_000 });
    const databaseid = Number(
        (await list.getByRole('link', { name: 'Sugar kelp' }).getAttribute('href'))!.match(/[?&]d=(\d+)/)![1],
    );
    const { entries } = (await site.control.act('student', 'mod_data_get_entries', { databaseid, returncontents: 1 })) as {
        entries: { contents: { files: { fileurl: string; timemodified: number }[] }[] }[];
    };
    const pictures = entries.flatMap(({ contents }) => contents.flatMap(({ files }) => files));
    const isThere = () =>
        app.evaluate(async (files) => {
            const siteId = getSiteId();
            const filepool = findService<Filepool>('getFileStateByUrl');
            const states = files.map(({ fileurl: url, timemodified }) =>
                filepool.getFileStateByUrl({ siteId, url, timemodified }),
            );

            return (await Promise.all(states)).every((state) => state === 'downloaded');
        }, pictures);
    await expect.poll(isThere, { timeout: 120_000 }).toBe(true);
    await goOffline(app);
    await list.getByRole('row').filter({ hasText: 'Sugar kelp' }).getByRole('button', { name: 'Show the entry' }).click();
    const entry = pageOf(app, 'entry');
    await expect(entry.getByText('One long blade')).toBeVisible();
    const picture = entry.getByRole('img', { name: 'Sugar kelp at low tide' });
    await expect.poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(0);
    await context.setOffline(false);
});
