import { expect, logInAs, screen, test } from './support.ts';

test('a tap on a course shows its sections and what is in them', async ({ app, site }) => {
    await logInAs(app, site);
    await app.getByText('Finding the way: a history of navigation').first().click();

    const course = screen(app, 'course-section');
    await expect(course.getByRole('button', { name: 'Star paths of the Pacific Page' })).toBeVisible();
});
