import { dialog, expect, goOffline, logInAs, openActivity, test } from './support.ts';

const writes = (site: { control: { requests(): { functions: string[] }[] } }, name: string) =>
    site.control
        .requests()
        .flatMap(({ functions }) => functions)
        .filter((called) => called === name).length;

test('people hand in a work and assess those of others, with a connection and without', async ({ app, site, context }) => {
    await logInAs(app, site);
    const pebbles = await openActivity(app, site, 'Explain an idea with pebbles');
    await expect(pebbles.getByRole('heading', { name: 'Submission phase' })).toBeVisible();
    await pebbles.getByRole('button', { name: 'Hand in your work' }).last().click();
    const editor = app.locator('page-addon-mod-workshop-edit-submission');
    const save = () => editor.getByRole('button', { name: 'Save', exact: true }).click();
    await editor.getByLabel('Title').fill('Every third pebble');
    await save();
    await expect(dialog(app)).toContainText('Please write something or add a file');
    await dialog(app).getByRole('button', { name: 'OK' }).click();
    await editor.locator('[contenteditable=true]').click();
    await app.keyboard.type('Take away two, leave one.');
    await save();
    const work = pebbles.locator('addon-mod-workshop-submission', { hasText: 'Every third pebble' });
    await expect(work).toContainText('Amara Okafor');
    await expect(work).not.toContainText('Not sent yet');

    await goOffline(app);
    await pebbles.getByRole('button', { name: 'Change your work' }).click();
    await editor.getByLabel('Title').fill('Every fourth pebble');
    await save();
    const changed = pebbles.locator('addon-mod-workshop-submission', { hasText: 'Every fourth pebble' });
    await expect(changed).toContainText('Not sent yet');
    await context.setOffline(false);
    await expect(changed).not.toContainText('Not sent yet');
    expect([writes(site, 'mod_workshop_add_submission'), writes(site, 'mod_workshop_update_submission')]).toEqual([1, 1]);

    const proof = await openActivity(app, site, 'A proof without words');
    const toAssess = proof.locator('addon-mod-workshop-assessment');
    await expect(toAssess).toHaveCount(2);
    await goOffline(app);
    await toAssess.first().click();
    const page = app.locator('page-addon-mod-workshop-submission');
    await page.getByRole('button', { name: 'Save your assessment' }).click();
    await expect(dialog(app)).toContainText('Some fields are missing');
    await dialog(app).getByRole('button', { name: 'OK' }).click();
    await expect(page.getByText('Please choose what fits.')).toHaveCount(2);
    await page.getByText('Yes, at once').click();
    await page.getByText('One look is enough').click();
    await page.getByRole('button', { name: 'Save your assessment' }).click();
    await expect(toAssess.first()).toContainText('Not sent yet');
    await context.setOffline(false);
    await expect(toAssess.first()).toContainText('Grade (of 80): 80');
    expect(writes(site, 'mod_workshop_update_assessment')).toBe(1);
});
