import { createServer } from 'node:http';
import type { AddressInfo, Socket } from 'node:net';
import { parseArgs } from 'node:util';

import { demoAccounts, demoPassword } from './accounts.ts';
import { Control } from './control.ts';
import { answer } from './endpoints/index.ts';
import { Exchange } from './exchange.ts';
import { type Habit, readHabits } from './habits.ts';
import { collectParts } from './parts.ts';
import { DemoSite } from './site.ts';
import { now, secret } from './state.ts';

export interface DemoSiteOptions {
    /** 0 takes any free port. */
    port?: number;
    /** By default not the name that the app has on the same machine: browsers would give both the same cookies. */
    host?: string;
    /** The address under which people know the site, if that of another server that leads here. Without a slash at its end. */
    publicUrl?: string;
    /** Whether to print nothing. */
    quiet?: boolean;
    /** Whether those who were logged in stay so when the site restarts. */
    keepLogins?: boolean;
    /** What it does as other sites do; by default what the environment says. */
    habits?: readonly Habit[];
}

export interface RunningDemoSite {
    /** Where the site is, without a slash at its end. */
    url: string;
    port: number;
    control: Control;
    close(): Promise<void>;
}

/** Starts a site of its own: several may run at once, each with its own people and courses. */
export async function startDemoSite(options: DemoSiteOptions = {}): Promise<RunningDemoSite> {
    const { port = 8200, host = '127.0.0.1', publicUrl, quiet = false, keepLogins = false } = options;
    const habits = options.habits ?? readHabits(process.env['DEMO_SITE_HABITS']);
    await collectParts();
    const site = new DemoSite(keepLogins ? `${host}:${port}` : secret(), keepLogins, habits);
    const control = new Control(site);
    const sockets = new Set<Socket>();

    const server = createServer(async (request, response) => {
        for (const [name, value] of site.switches.headers) {
            response.setHeader(name, value);
        }
        response.setHeader('Date', new Date(now() * 1000).toUTCString());
        const exchange = new Exchange(request, response, publicUrl ?? `http://${request.headers.host ?? `${host}:${port}`}`);
        if (!exchange.path.startsWith('/__control')) {
            site.switches.requests.push(exchange.received);
        }
        const { movedTo } = site.switches;
        if (movedTo && request.headers.host !== movedTo && !exchange.path.startsWith('/__control')) {
            response.writeHead(301, { Location: `http://${movedTo}${request.url}` }).end();
            return;
        }
        if (exchange.method === 'OPTIONS') {
            // Nobody is told to have it answered, and many servers refuse it.
            exchange.send(405, 'text/plain', '', { Allow: 'GET, HEAD, POST' });
            return;
        }
        try {
            await answer(site, control, exchange);
        } catch (error) {
            console.error(error);
            if (!response.headersSent) {
                exchange.send(500, 'text/plain', 'The demo site failed; its console says why.');
            }
        }
    });
    server.on('connection', (socket) => {
        sockets.add(socket);
        socket.on('close', () => sockets.delete(socket));
    });

    // On a busy machine a request may be under way just when the usual five seconds are over, and be lost.
    server.keepAliveTimeout = 10 * 60_000;
    await new Promise<void>((resolve, reject) => {
        server.once('error', reject);
        server.listen(port, host, resolve);
    });
    const { port: takenPort } = server.address() as AddressInfo;
    const ownUrl = `http://${host}:${takenPort}`;
    const url = publicUrl ?? ownUrl;
    site.url = url;
    if (!quiet) {
        console.log(`Demo site: ${ownUrl}`);
    }

    return {
        url,
        port: takenPort,
        control,
        close: () =>
            new Promise((resolve) => {
                server.close(() => resolve());
                sockets.forEach((socket) => socket.destroy());
            }),
    };
}

async function runAlone(): Promise<void> {
    const { values } = parseArgs({ options: { port: { type: 'string', default: '8200' }, host: { type: 'string' } } });
    try {
        const site = await startDemoSite({ port: Number(values.port), host: values.host, keepLogins: true });
        site.control.installPlugins();
        site.control.setDashboard(['myoverview', 'timeline', 'recentlyaccesseditems', 'starredcourses', 'private_files']);
        console.log(`Accounts: ${Object.keys(demoAccounts).join(', ')}; password: ${demoPassword}`);
    } catch (error) {
        const busy = (error as NodeJS.ErrnoException).code === 'EADDRINUSE';
        console.error(busy ? `Port ${values.port} is taken: choose another one with --port.` : error);
        process.exitCode = 1;
    }
}

// Not awaited here, so that tests of the app can import this file into their bundle.
if (import.meta.main) {
    void runAlone();
}
