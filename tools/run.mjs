// The door to all tasks. Runs on the Node that the machine has (20 or newer), installs what the project needs when it is
// missing or out of date, and hands over to the project's own Node.
import { spawnSync } from 'node:child_process';
import { copyFileSync, existsSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

const root = dirname(dirname(fileURLToPath(import.meta.url)));
const [task, ...args] = process.argv.slice(2);
const node = join(root, 'node_modules', '.bin', process.platform === 'win32' ? 'node.cmd' : 'node');
const installed = join(root, 'node_modules', '.installed-lock.json');
const lock = join(root, 'package-lock.json');

function run(command, parameters, env = process.env) {
    const { status, error } = spawnSync(command, parameters, {
        cwd: root,
        stdio: 'inherit',
        env,
        shell: process.platform === 'win32',
    });
    if (error) {
        console.error(`${command} could not be started: ${error.message}`);
    }

    return error ? 1 : (status ?? 1);
}

if (Number(process.versions.node.split('.')[0]) < 20) {
    console.error(`Quenlark's tools need Node.js 20 or newer; this is ${process.version}.`);
    process.exit(1);
}

const upToDate = existsSync(node) && existsSync(installed) && readFileSync(installed, 'utf8') === readFileSync(lock, 'utf8');
if (!upToDate) {
    console.log('Installing the packages that the project needs ...');
    if (run('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error']) !== 0) {
        console.error('The packages could not be installed; the lines above say why.');
        process.exit(1);
    }
    copyFileSync(lock, installed);
}

const path = join(root, 'node_modules', '.bin') + (process.platform === 'win32' ? ';' : ':') + process.env.PATH;
process.exit(run(node, [join(root, 'tools', `${task}.ts`), ...args], { ...process.env, PATH: path }));
