// The way between a browser and the app, its packages and the site as at a school: over https, on three domains that share nothing.
import { createHash, X509Certificate } from 'node:crypto';
import { createServer, request as ask, type RequestListener, type Server } from 'node:http';
import { createServer as createSecureServer } from 'node:https';
import type { AddressInfo } from 'node:net';

import { untrustedCertificate } from './untrusted-certificate.ts';

export const appUrl = 'https://quenlark.example';
export const siteUrl = 'https://learn.school.example';
export const packageOrigins = 'https://*.quenlark-packages.example';

export interface School {
    /** What Chromium must be started with to find all three, and to trust them. */
    args: string[];
    /** Says where a server listens that answers for the app and its packages, or for the site. */
    connect(which: 'app' | 'site', port: number): void;
    close(): void;
}

const getPort = (server: Server): number => (server.address() as AddressInfo).port;

export async function openSchool(): Promise<School> {
    const ports = { app: 0, site: 0 };
    const siteHost = new URL(siteUrl).host;
    const forward: RequestListener = (request, response) => {
        const { method, url: path, headers } = request;
        const port = headers.host === siteHost ? ports.site : ports.app;
        const asked = ask({ host: 'localhost', port, method, path, headers }, (answer) => {
            if (/^p[0-9a-f]+\./.test(headers.host ?? '')) {
                answer.headers['content-security-policy'] = `frame-ancestors 'self' ${appUrl}`;
            }
            response.writeHead(answer.statusCode!, answer.headers);
            answer.pipe(response);
            answer.on('error', () => response.destroy());
        });
        asked.on('error', () => response.destroy());
        response.on('close', () => asked.destroy());
        request.pipe(asked);
    };
    const secure = createSecureServer({ ...untrustedCertificate, keepAliveTimeout: 600_000 }, forward);
    // Like most servers, the school's leads from http to https.
    const plain = createServer(({ headers, url }, response) =>
        response.writeHead(301, { Location: `https://${headers.host}${url}` }).end(),
    );
    await Promise.all([secure, plain].map((server) => new Promise<void>((resolve) => server.listen(0, 'localhost', resolve))));
    const key = new X509Certificate(untrustedCertificate.cert).publicKey.export({ type: 'spki', format: 'der' });

    return {
        args: [
            `--host-resolver-rules=MAP *.example:80 localhost:${getPort(plain)}, MAP *.example localhost:${getPort(secure)}`,
            `--ignore-certificate-errors-spki-list=${createHash('sha256').update(key).digest('base64')}`,
        ],
        connect: (which, port) => void (ports[which] = port),
        close: () =>
            [secure, plain].forEach((server) => {
                server.close();
                server.closeAllConnections();
            }),
    };
}
