import { execFileSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));

/** Adds packages that the project has come to need since the others were installed, as after a pull. Nothing else is touched. */
export function installMissing(): void {
    const { dependencies } = JSON.parse(readFileSync(`${root}package.json`, 'utf8')) as { dependencies: Record<string, string> };
    const missing = Object.keys(dependencies).filter((name) => !existsSync(`${root}node_modules/${name}/package.json`));
    if (missing.length) {
        console.log(`Installing ${missing.join(', ')} ...`);
        const options = ['--no-save', '--no-audit', '--no-fund', '--loglevel=error'];
        execFileSync('npm', ['install', ...options], { cwd: root, stdio: 'inherit', shell: process.platform === 'win32' });
    }
}
