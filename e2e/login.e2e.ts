import { addSite, expect, test } from './support.ts';

test('from a name to being inside, and back there after a restart', async ({ app }) => {
    await addSite(app, 'student');
    await expect(app.getByText('Amara Okafor')).toBeVisible();

    await app.reload();
    await expect(app.getByText('Amara Okafor')).toBeVisible();
});
