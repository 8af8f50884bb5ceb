// Finds the browser that the flows and the benchmarks run in.
import { execFileSync, spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';

/** Has no windows to draw, which saves a fifth of the work. */
const shell = 'chromium-headless-shell';
/** Whole browsers, which alone can install apps. */
export const wholeBrowsers = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'];

function findChromium(names = [shell, ...wholeBrowsers]): string | undefined {
    const set = process.env['CHROMIUM_PATH'];
    if (set && (names.includes(shell) || !set.endsWith(shell))) {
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

/** The browser's path. As root on Debian it is installed when missing; elsewhere the message says what to do. */
export function requireChromium(names?: string[]): string {
    const found = findChromium(names);
    if (found) {
        return found;
    }
    if (!process.env['CHROMIUM_PATH'] && process.getuid?.() === 0 && existsSync('/usr/bin/apt-get')) {
        console.log('Installing Chromium ...');
        const quiet = { stdio: ['ignore', 'ignore', 'inherit'] as ['ignore', 'ignore', 'inherit'] };
        execFileSync('apt-get', ['update'], quiet);
        execFileSync(
            'apt-get',
            ['install', '-y', '--no-install-recommends', shell, 'chromium', 'fonts-noto-core', 'fonts-noto-color-emoji'],
            {
                ...quiet,
                env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
            },
        );
        const installed = findChromium(names);
        if (installed) {
            return installed;
        }
    }
    throw new Error(
        'No Chromium was found. Install Chromium or Chrome so that it is on the PATH, or name it in the setting CHROMIUM_PATH.',
    );
}
