// The door to all tasks. Runs on the Node that the machine has (20 or newer), installs what the project needs when it is
// missing or out of date, and hands over to the project's own Node.
import { spawn, spawnSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

const root = dirname(dirname(fileURLToPath(import.meta.url)));
const [task, ...args] = process.argv.slice(2);
const isWindows = process.platform === 'win32';
/** From the project's folder: the shell of Windows would take a name with a space for two. */
const node = join('node_modules', '.bin', isWindows ? 'node.cmd' : 'node');

/** Goes by what npm notes when it is through, whoever called it. */
function isInstalled() {
    try {
        const [wanted, installed] = ['package-lock.json', 'node_modules/.package-lock.json'].map(
            (file) => JSON.parse(readFileSync(join(root, file), 'utf8')).packages,
        );

        // Optional ones may be for other systems.
        return Object.entries(wanted).every(
            ([path, { version, optional }]) => !path || optional || installed[path]?.version === version,
        );
    } catch {
        return false;
    }
}

function install() {
    const parameters = ['ci', '--no-audit', '--no-fund', '--loglevel=error'];

    return spawnSync('npm', parameters, { cwd: root, stdio: 'inherit', shell: isWindows }).status === 0;
}

/** Hands over: the task ends with this process, whatever ends it, and this process with the npm that started it. */
function runTask() {
    const path = join(root, 'node_modules', '.bin') + (isWindows ? ';' : ':') + process.env.PATH;
    const child = spawn(node, [join('tools', `${task}.ts`), ...args], {
        cwd: root,
        // The channel closes when this process is gone, even if it was killed.
        stdio: ['inherit', 'inherit', 'inherit', ...(isWindows ? [] : ['ipc'])],
        env: { ...process.env, PATH: path },
        shell: isWindows,
    });
    child.on('error', (error) => {
        console.error(`${node} could not be started: ${error.message}`);
        process.exit(1);
    });
    child.on('exit', (status) => process.exit(status ?? 1));
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP', 'SIGQUIT']) {
        process.on(signal, () => child.kill(signal));
    }
    const starters = findStarters();
    if (process.env.npm_lifecycle_event) {
        setInterval(() => findStarters() !== starters && child.kill(), 500);
    }
}

/** The npm that started this process, behind the shell that it uses, where that does not make way: both change when one dies. */
function findStarters() {
    try {
        const [, name, parent] = /\((.*)\) \S (\d+)/s.exec(readFileSync(`/proc/${process.ppid}/stat`, 'utf8'));

        return /^(ba|da|k|z)?sh$/.test(name) ? `${process.ppid} ${parent}` : `${process.ppid}`;
    } catch {
        return `${process.ppid}`;
    }
}

if (Number(process.versions.node.split('.')[0]) < 20) {
    console.error(`Quenlark's tools need Node.js 20 or newer; this is ${process.version}.`);
    process.exit(1);
}

if (!existsSync(join(root, node)) || !isInstalled()) {
    console.log('Installing the packages that the project needs ...');
    if (!install()) {
        console.error('The packages could not be installed; the lines above say why.');
        process.exit(1);
    }
}

runTask();
