import { offerServices } from './services.ts';
import { expect, logInAs, openTab, screen, test } from './support.ts';

interface Dom {
    showToast(text: string, needsTranslate: boolean, duration: number): void;
}

test('a short message leaves the tabs below it free', async ({ app, site }) => {
    await offerServices(app);
    await logInAs(app, site);
    await app.reload();
    await expect(screen(app, 'mainmenu')).toBeVisible();

    await app.evaluate(() => findService<Dom>('showToast').showToast('Saved', false, 60_000));
    await expect(app.getByText('Saved', { exact: true })).toBeVisible();
    await openTab(app, 'More');
    await expect(app.getByRole('tab', { name: 'More' })).toHaveAttribute('aria-selected', 'true');
});
