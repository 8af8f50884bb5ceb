// Builds the app when its sources have changed, and serves it beside the demo site.
import { parseArgs, styleText } from 'node:util';

import { demoAccounts, demoPassword } from '../demo-site/accounts.ts';
import { startDemoSite } from '../demo-site/server.ts';
import { build, isBuilt } from './build.ts';
import { claimPort, explainServeError, serveApp } from './serve.ts';

function stop(message: string): never {
    console.error(message);
    process.exit(1);
}

function readPort(value: string, setting: string): number {
    const port = Number(value);

    return Number.isInteger(port) && port > 0 && port < 65536
        ? port
        : stop(`${setting} must be a port number between 1 and 65535, not "${value}".`);
}

let values;
try {
    ({ values } = parseArgs({
        options: {
            port: { type: 'string', default: process.env['APP_PORT'] || '8100' },
            'site-port': { type: 'string', default: process.env['SITE_PORT'] || '8200' },
        },
    }));
} catch (error) {
    stop((error as Error).message);
}
const port = readPort(values.port, '--port');
const sitePort = readPort(values['site-port'], '--site-port');

const explainApp = (error: unknown) => stop(explainServeError(error, 'the app', port, '"npm start -- --port <number>"'));

// The ports come first: nobody wants to wait for a build that then has nowhere to go.
await claimPort(port).catch(explainApp);
const site = await startDemoSite({ port: sitePort, quiet: true, keepLogins: true }).catch((error) =>
    stop(explainServeError(error, 'the demo site', sitePort, '"npm start -- --site-port <number>"')),
);
site.control.installPlugins();

const options = { demoSite: site.url };
if (!isBuilt(options)) {
    console.log('Building the app ...');
    if (!(await build(options))) {
        stop('The app could not be built; the lines above say why.');
    }
}
await serveApp({ port }).catch(explainApp);

const accounts = Object.entries(demoAccounts).map(([name, { about }]) => `    ${name.padEnd(12)} ${about}`);
console.log(`
  Quenlark   ${styleText('cyan', `http://quenlark.localhost:${port}`)}
  Demo site  ${styleText('cyan', site.url)}

  Where that address is not found, http://localhost:${port} is the same, but some browsers play no packages there.

  Type "student" or "teacher" as the site address to be logged in at once, or add the demo site
  and log in with one of these accounts and the password "${demoPassword}":

${accounts.join('\n')}

  Ctrl+C stops both.
`);
