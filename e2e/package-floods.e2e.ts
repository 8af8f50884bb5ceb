/*
 * Plays two unruly packages and checks that the app stays in charge. The first asks without end
 * for a page to be opened, and may get one question for one tap. The second sends the top window
 * messages without a pause, and has to be ended, with a button left to open it again.
 */
import { offerServices } from './services.ts';
import { play, store } from './stored-packages.ts';
import { dialog, expect, logInAs, packagesPlay, screen, test } from './support.ts';

test.use(packagesPlay);

test('a package that floods the app is ended, and one that wants to open a page asks once for each tap', async ({
    app,
    site,
}) => {
    await offerServices(app);
    await logInAs(app, site);
    await app.reload();
    await expect(screen(app, 'mainmenu')).toBeVisible();
    const viewer = screen(app, 'viewer-iframe').last();

    const asking = `<!doctype html><script>
        onmousemove = () => console.log('Reached');
        setInterval(() => parent.quenlarkPlayer.open('https://a.example/'), 50);</script>`;
    let isReached = false;
    app.on('console', (message) => (isReached ||= message.text() === 'Reached'));
    await play(app, await store(app, 'asking.html', asking));
    const box = (await viewer.locator('core-iframe iframe').boundingBox())!;
    // Until the package is drawn, a tap there hits the app.
    let x = box.x + 100;
    // Each try moves the mouse one pixel further, since without movement the package would get no
    // event to report.
    const reach = () => app.mouse.move(++x, box.y + 100).then(() => isReached);
    await expect.poll(reach).toBe(true);
    // What a flow does in a frame by other means counts as many taps.
    await app.mouse.click(x, box.y + 100);
    await dialog(app).getByRole('button', { name: 'Cancel' }).click();
    // At one request every 50 milliseconds the package asks some 120 more times in these six
    // seconds, and without a new tap none may bring up the question.
    await app.waitForTimeout(6000);
    await expect(dialog(app)).toHaveCount(0);

    // Each message between the ports sends 200 to the app and then the next one to itself, so the
    // flood has no gaps such as timers would leave. It starts two seconds after the page has
    // loaded.
    const flooding = `<!doctype html><script>
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = () => { for (let i = 0; i < 200; i++) top.postMessage('x', '*'); port2.postMessage(0); };
        setTimeout(() => port2.postMessage(0), 2000);</script>`;
    await play(app, await store(app, 'flooding.html', flooding));
    await expect(viewer.getByRole('button', { name: 'Open' })).toBeVisible();
});
