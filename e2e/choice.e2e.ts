/*
 * Drives a choice through votes made online, offline and too late, and compares what the app shows
 * with the calls that the site got. The steps build on one another: the offline votes replace the
 * one saved online, and the last of them is still checked when a later vote is refused.
 */
import { expect, goOffline, logInAs, openActivity, test, UNSENT } from './support.ts';

test('people vote offline, change their mind, and the site gets the last vote once; one that came too late is told', async ({
    app,
    site,
    context,
}) => {
    await logInAs(app, site);
    const beach = await openActivity(app, site, 'Which beach shall we clean?');
    const save = () => beach.getByRole('button', { name: 'Save my choice' }).click();
    await beach.getByText('South beach').click();
    await save();
    const votes = beach.locator('core-chart');
    await expect(votes).toContainText('South beach (38.9%): 7');

    await goOffline(app);
    // From here on the chart repeats the names of the options, and a click on a text found twice
    // is an error, hence first().
    await beach.getByText('The cove behind the lighthouse').first().click();
    await save();
    await expect(beach.getByText('still on this device')).toBeVisible();
    // The vote moves and is not added: 7 of 18 is 38.9%, and 6 of 18 is 33.3%.
    await expect(votes).toContainText('South beach (33.3%): 6');
    await beach.getByText('Harbour beach').first().click();
    await save();
    await expect(votes).toContainText('Harbour beach (38.9%): 7');

    await context.setOffline(false);
    await expect(beach.getByText(UNSENT)).toHaveCount(0);
    await expect(beach.getByRole('radio', { name: 'Harbour beach' })).toBeChecked();
    const submissions = site.control.calls().filter((name) => name === 'mod_choice_submit_choice_response');
    // One call for the vote made online and one for Harbour beach; the cove, chosen in between, is
    // not sent.
    expect(submissions).toHaveLength(2);

    await goOffline(app);
    await beach.getByText('South beach').first().click();
    await save();
    await expect(beach.getByText('still on this device')).toBeVisible();
    site.control.changeModule(site.control.findModule('Which beach shall we clean?'), { settings: { timeclose: 1 } });
    await context.setOffline(false);
    await expect(beach.locator('core-refused-work')).toContainText('is closed and takes no more answers');
    await expect(app.locator('ion-alert')).toHaveCount(0);
    await expect(beach.getByRole('radio', { name: 'Harbour beach' })).toBeChecked();
});
