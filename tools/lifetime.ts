// Ties commands together, so that none is left running when the one that started it is gone, however that ended.
import { spawn, type ChildProcess, type SpawnOptions } from 'node:child_process';
import { dirname } from 'node:path';

const running = new Set<ChildProcess>();
const isWindows = process.platform === 'win32';

process.on('exit', () => running.forEach(end));
// Flows import tools too, in processes of their runner, which ends them itself.
if (dirname(process.argv[1]) === import.meta.dirname) {
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP', 'SIGQUIT'] as const) {
        process.on(signal, () => process.exit(1));
    }
    // `run.mjs` holds the other end: it is closed even when that is killed.
    process.on('disconnect', () => process.exit(1));
    process.channel?.unref();
}

/** Starts a command that ends with this process, together with everything that it has started itself. */
export function spawnBound(command: string, args: string[], options: SpawnOptions = {}): ChildProcess {
    const child = spawn(command, args, { ...options, detached: !isWindows });
    running.add(child);
    child.on('close', () => running.delete(child));

    return child;
}

function end(child: ChildProcess): void {
    try {
        // A command of its own group: a minus sign means all of it.
        process.kill(isWindows ? child.pid! : -child.pid!, 'SIGTERM');
    } catch {
        // It has just ended by itself.
    }
}
