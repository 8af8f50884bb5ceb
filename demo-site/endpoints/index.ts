/*
 * Decides who answers a request. Control paths go first, then the endpoint whose script name
 * matches, then the ordinary pages; what nobody takes becomes a 404 page.
 */
import type { Control } from '../control.ts';
import type { Exchange } from '../exchange.ts';
import type { DemoSite } from '../site.ts';
import { pluginFile, tokenPluginFile, upload, webserviceFile } from './files.ts';
import { embedPage, packedFile, playerFile } from './h5p.ts';
import { autologin, extendedServiceCheck, launch, token } from './login.ts';
import { layout } from './layout.ts';
import { showPage } from './pages.ts';
import { ajax, rest } from './rest.ts';
import { tool } from './tool.ts';

/**
 * Endpoints may be plain or asynchronous; answer awaits both, so their errors reach its caller.
 */
type Endpoint = (site: DemoSite, exchange: Exchange) => Promise<void> | void;

/**
 * Keys are whole script paths up to ".php". Several addresses may share one handler, as both
 * launch scripts do.
 */
const endpoints: Record<string, Endpoint> = {
    '/webservice/rest/server.php': rest,
    '/lib/ajax/service.php': ajax,
    '/lib/ajax/service-nologin.php': ajax,
    '/login/token.php': token,
    '/local/mobile/check.php': extendedServiceCheck,
    '/local/mobile/launch.php': launch,
    '/admin/tool/mobile/launch.php': launch,
    '/admin/tool/mobile/autologin.php': autologin,
    '/webservice/upload.php': upload,
    '/webservice/pluginfile.php': webserviceFile,
    '/tokenpluginfile.php': tokenPluginFile,
    '/pluginfile.php': pluginFile,
    '/h5p/embed.php': embedPage,
    '/h5p/file.php': packedFile,
    '/h5p/player.php': playerFile,
    '/tide-table/launch.php': tool,
};

export async function answer(site: DemoSite, control: Control, exchange: Exchange): Promise<void> {
    if (exchange.path.startsWith('/__control')) {
        await control.answer(exchange);
        return;
    }
    // What follows the script's name says which file is wanted.
    const script = /^.*?\.php/.exec(exchange.path)?.[0] ?? '';
    // "/pluginfile.php/12/a.png" is looked up as "/pluginfile.php". A path without ".php" finds no
    // endpoint and goes on to the pages.
    const endpoint = Object.hasOwn(endpoints, script) ? endpoints[script] : undefined;
    if (endpoint) {
        await endpoint(site, exchange);
        return;
    }
    // showPage reports whether it answered, so the 404 is sent only when it did not.
    if (!(await showPage(site, exchange))) {
        exchange.html(layout('Not found', '<p>This page does not exist here.</p>'), 404);
    }
}
