// Finds the browser that the flows and the benchmarks run in.
import { execFileSync, spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

const names = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'];

function findChromium(): string | undefined {
    const set = process.env['CHROMIUM_PATH'];
    if (set) {
        return existsSync(set) ? set : undefined;
    }
    for (const name of names) {
        const { status, stdout } = spawnSync('which', [name], { encoding: 'utf8' });
        if (status === 0) {
            return stdout.trim();
        }
    }

    return undefined;
}

/** Does so as root on Debian, and tells whether that is where it runs. */
export function installPackages(...names: string[]): boolean {
    if (process.getuid?.() !== 0 || !existsSync('/usr/bin/apt-get')) {
        return false;
    }
    console.log(`Installing ${names.join(', ')} ...`);
    const options = {
        stdio: ['ignore', 'ignore', 'inherit'] as ['ignore', 'ignore', 'inherit'],
        env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    };
    const install = 'apt-get update && apt-get install -y --no-install-recommends "$@"';
    // Who else installs something now is waited for.
    execFileSync('flock', [join(tmpdir(), 'quenlark-install.lock'), 'sh', '-c', install, 'sh', ...names], options);

    return true;
}

/** The browser's path. As root on Debian it is installed when missing; elsewhere the message says what to do. */
export function requireChromium(): string {
    const install = () => installPackages('chromium', 'fonts-noto-core', 'fonts-noto-color-emoji');
    const found = findChromium() ?? (!process.env['CHROMIUM_PATH'] && install() ? findChromium() : undefined);
    if (!found) {
        throw new Error(
            'No Chromium was found. Install Chromium or Chrome so that it is on the PATH, or name it in the setting CHROMIUM_PATH.',
        );
    }

    return found;
}
