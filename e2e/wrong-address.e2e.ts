import { createServer, type RequestListener } from 'node:http';
import { createServer as createSecureServer } from 'node:https';
import type { AddressInfo } from 'node:net';

import { addSite, dialog, expect, fillIn, screen, test } from './support.ts';
import { untrustedCertificate } from './untrusted-certificate.ts';

const allowed = { 'Access-Control-Allow-Origin': '*', 'Access-Control-Allow-Headers': '*' };

/** What a site says to somebody who asks whether it is one. */
const likeASite: RequestListener = (_, response) => {
    response.writeHead(200, { ...allowed, 'Content-Type': 'application/json' }).end('{"error":"No","errorcode":"invalidlogin"}');
};

const aWebPage: RequestListener = (_, response) => {
    response.writeHead(200, { ...allowed, 'Content-Type': 'text/html' }).end('<h1>Tide tables</h1>');
};

for (const { name, server, scheme } of [
    { name: 'a web page that is no site', server: () => createServer(aWebPage), scheme: 'http' },
    {
        name: 'a site whose certificate nobody trusts',
        server: () => createSecureServer(untrustedCertificate, likeASite),
        scheme: 'https',
    },
]) {
    test(`${name} is refused with a reason`, async ({ app }) => {
        const running = server().listen(0);
        await addSite(app, `${scheme}://localhost:${(running.address() as AddressInfo).port}`);

        await expect(app.getByText("We're having trouble connecting to this site. Please check")).toBeVisible();
        running.close();
    });
}

test('a site that keeps apps in browsers out is told from one that is not there', async ({ app }) => {
    let isTokenPageOpen = false;
    const server = createServer((request, response) => {
        if (isTokenPageOpen && !request.url?.startsWith('/lib/ajax/')) {
            likeASite(request, response);
        } else {
            response.end('{}');
        }
    }).listen(0);
    const address = `http://localhost:${(server.address() as AddressInfo).port}`;
    // The second time only its settings are closed: nobody is asked for a password where the site may want another login.
    for (const isOpen of [false, true]) {
        isTokenPageOpen = isOpen;
        await addSite(app, address);
        await expect(dialog(app)).toContainText("another address than your school's homepage");
        await dialog(app).getByRole('button', { name: 'Try again' }).click();
        await expect(dialog(app)).toBeHidden();
    }
    server.close();
});

test('an address that leads to another one is followed if the site says where it is, and explained if not', async ({
    app,
    site,
}) => {
    const redirect = createServer(({ url }, response) => {
        response.writeHead(301, { ...allowed, Location: site.url + url }).end();
    }).listen(0);
    const address = `http://localhost:${(redirect.address() as AddressInfo).port}`;

    site.control.setPublicConfig('httpswwwroot', '');
    await addSite(app, address);
    await fillIn(app, 'student');
    await expect(dialog(app)).toContainText('its address leads to another one');
    await dialog(app).getByRole('button', { name: 'OK' }).click();

    site.control.setPublicConfig('httpswwwroot', site.url);
    await app.reload();
    await addSite(app, address);
    await fillIn(app, 'student');
    await expect(screen(app, 'mainmenu')).toBeVisible();
    redirect.close();
});
