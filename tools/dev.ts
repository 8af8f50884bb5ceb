// Serves the app for those who work on it: built anew after each change, with readable code. Reload the page to see it.
import { spawn } from 'node:child_process';
import { existsSync, rmSync } from 'node:fs';
import { join } from 'node:path';

import { startDemoSite } from '../demo-site/server.ts';
import { buildWorker } from './build.ts';
import { collect } from './collect.ts';
import { explainServeError, serveApp } from './serve.ts';

const root = join(import.meta.dirname, '..');
const folder = join(root, 'dist', 'dev', 'browser');
const port = Number(process.env['APP_PORT'] || 8100);
const sitePort = Number(process.env['SITE_PORT'] || 8200);

try {
    const site = await startDemoSite({ port: sitePort, keepLogins: true });
    rmSync(folder, { recursive: true, force: true });
    collect();
    const builder = spawn(
        process.execPath,
        [
            join(root, 'node_modules', '@angular', 'cli', 'bin', 'ng.js'),
            'build',
            '--watch',
            '--configuration',
            'development,demo',
            '--output-path',
            join(root, 'dist', 'dev'),
            '--define',
            `QL_DEMO_SITE=${JSON.stringify(site.url)}`,
        ],
        { cwd: root, stdio: 'inherit' },
    );
    builder.on('exit', (code) => process.exit(code ?? 1));
    while (!existsSync(join(folder, 'index.html'))) {
        await new Promise((resolve) => setTimeout(resolve, 200));
    }
    // It serves stored files only: the app itself must come fresh from here.
    buildWorker(join(folder, 'sw.js'), { id: 0, files: {} });
    await serveApp({ port, folder });
    console.log(`App: http://localhost:${port}`);
} catch (error) {
    console.error(explainServeError(error, 'the app or the demo site', port, 'APP_PORT or SITE_PORT'));
    process.exit(1);
}
