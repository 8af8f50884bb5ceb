// Flows with a real line between the browser and the servers, which loses every packet on command. What was on its way arrives by itself
// once the line is back, as on any phone: up to as long after that as it was gone.
import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { connect, type Server, type Socket } from 'node:net';
import { pipeline } from 'node:stream';
import { fileURLToPath } from 'node:url';

import { installPackages } from '../tools/chromium.ts';
import { test as base } from './support.ts';

const findFile = (name: string): string => fileURLToPath(new URL(name, import.meta.url));

interface Line {
    /** From now on every packet is lost, in both directions, without a word to anybody. */
    lose(): Promise<void>;
    deliver(): Promise<void>;
}

interface LaidLine extends Line {
    /** The network that the browser is to run in. */
    network: string;
    /** The address at which it finds the servers. */
    servers: string;
    /** Lets it reach a server of this machine. */
    leadTo(url: string): Promise<void>;
    cut(): void;
}

/** Gives the reason where this machine can't have one. */
async function layLine(): Promise<LaidLine | string> {
    const trial = spawnSync('unshare', ['--net', 'true'], { encoding: 'utf8' });
    if (trial.status !== 0) {
        return trial.error?.message ?? trial.stderr;
    }
    if (spawnSync('ip', ['-V']).error) {
        installPackages('iproute2');
    }
    const end = spawn('unshare', ['--net', process.execPath, findFile('line-network.ts')], {
        stdio: ['ignore', 'inherit', 'pipe', 'ipc'],
    });
    let complaint = '';
    end.stderr!.setEncoding('utf8').on('data', (text: string) => (complaint += text));
    const laid = await Promise.race([once(end, 'message'), once(end, 'close').then(() => undefined)]);
    if (!laid) {
        return complaint;
    }

    const listening = new Map<string, Server>();
    const sockets = new Set<Socket>();
    const order = async (what: 'lose' | 'deliver' | number): Promise<Server | undefined> => {
        end.send(what);
        const [, server] = (await once(end, 'message')) as [string, Server?];

        return server;
    };

    return {
        ...(laid[0] as Pick<LaidLine, 'network' | 'servers'>),
        lose: async () => void (await order('lose')),
        deliver: async () => void (await order('deliver')),
        leadTo: async (url) => {
            const { hostname, port } = new URL(url);
            if (!listening.has(port)) {
                const server = (await order(Number(port)))!;
                listening.set(port, server);
                server.on('connection', (near: Socket) => {
                    sockets.add(near);
                    pipeline(near, connect(Number(port), hostname), near, () => sockets.delete(near));
                });
            }
        },
        cut: () => {
            listening.forEach((server) => server.close());
            sockets.forEach((socket) => socket.destroy());
            end.disconnect();
        },
    };
}

/** As that of `support.ts`, but what the browser asks goes by the line. */
export const test = base.extend<{ line: Line }, { laid: LaidLine | string }>({
    laid: [
        async ({}, use) => {
            const line = await layLine();
            await use(line);
            if (typeof line !== 'string') {
                line.cut();
            }
        },
        { scope: 'worker' },
    ],
    launchOptions: [
        async ({ launchOptions, laid }, use) => {
            if (typeof laid === 'string') {
                return use(launchOptions);
            }
            await use({
                ...launchOptions,
                executablePath: findFile('line-browser.sh'),
                args: [...launchOptions.args!, `--host-resolver-rules=MAP * ${laid.servers}`],
                env: { ...process.env, LINE_NETWORK: laid.network, LINE_BROWSER: launchOptions.executablePath },
            });
        },
        { scope: 'worker' },
    ],
    line: async ({ laid }, use, info) => {
        if (typeof laid === 'string') {
            return info.skip(true, `This machine has no line of its own: ${laid}`);
        }
        await use(laid);
        await laid.deliver();
    },
    site: async ({ laid, line: _line, baseURL, site }, use) => {
        const { leadTo } = laid as LaidLine;
        await leadTo(baseURL!);
        await leadTo(site.url);
        await use(site);
    },
});
