// Serves the app for those who work on it: built anew after each change, with readable code. Reload the page to see it.
import { cpSync, existsSync, rmSync, watch } from 'node:fs';
import { join } from 'node:path';

import { startDemoSite } from '../demo-site/server.ts';
import { buildPlayer, buildWorker } from './build.ts';
import { collect } from './collect.ts';
import { languageFolder } from './lang.ts';
import { spawnBound } from './lifetime.ts';
import { explainServeError, serveApp } from './serve.ts';

const root = join(import.meta.dirname, '..');
const folder = join(root, 'dist', 'dev', 'browser');
const port = Number(process.env['APP_PORT'] || 8100);
const sitePort = Number(process.env['SITE_PORT'] || 8200);

/** Collects texts and features again when their folders change. The builder follows what it has read, but not these texts. */
function followFolders(): void {
    let timer: NodeJS.Timeout | undefined;
    watch(join(root, 'src'), { recursive: true }, (event, name) => {
        if (event === 'rename' || /(\.json|\.module\.ts)$/.test(name ?? '')) {
            clearTimeout(timer);
            timer = setTimeout(() => {
                try {
                    collect();
                    cpSync(languageFolder, join(folder, 'assets', 'lang'), { recursive: true });
                } catch (error) {
                    // Half a file, as editors write them. The next change tries again.
                    console.error((error as Error).message);
                }
            }, 50);
        }
    });
}

try {
    const site = await startDemoSite({ port: sitePort, keepLogins: true });
    site.control.installPlugins();
    rmSync(folder, { recursive: true, force: true });
    collect();
    const builder = spawnBound(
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
        { cwd: root, stdio: ['ignore', 'inherit', 'inherit'] },
    );
    builder.on('exit', (code) => process.exit(code ?? 1));
    while (!existsSync(join(folder, 'index.html'))) {
        await new Promise((resolve) => setTimeout(resolve, 200));
    }
    followFolders();
    // It serves stored files only: the app itself must come fresh from here.
    buildWorker(join(folder, 'sw.js'), { id: 0, files: {} });
    buildPlayer();
    await serveApp({ port, folder });
    console.log(`App: http://quenlark.localhost:${port}`);
} catch (error) {
    console.error(explainServeError(error, 'the app or the demo site', port, 'APP_PORT or SITE_PORT'));
    process.exit(1);
}
