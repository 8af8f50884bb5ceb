// Files that people shared with the installed app. The system sends them like a form: the service worker keeps them here until
// the page takes them.
import type { DeviceIncomingFile } from '@device/incoming-files';

const cacheName = 'shared';

export async function keepShared(files: readonly File[], base: string): Promise<void> {
    const cache = await caches.open(cacheName);
    await Promise.all(
        files.map((file) =>
            cache.put(`${base}share/${crypto.randomUUID()}/${encodeURIComponent(file.name)}`, new Response(file)),
        ),
    );
}

/** Hands over what was shared, and forgets it when that is done. More may come meanwhile, which stays for the next page. */
export async function takeShared(receive: (files: readonly DeviceIncomingFile[]) => Promise<void>): Promise<void> {
    if (!(await caches.has(cacheName))) {
        return;
    }
    const cache = await caches.open(cacheName);
    const requests = await cache.keys();
    const files = requests.map((request) => ({
        getFile: async () => {
            const name = decodeURIComponent(request.url.slice(request.url.lastIndexOf('/') + 1));

            return new File([await (await cache.match(request))!.blob()], name);
        },
    }));
    await receive(files);
    await Promise.all(requests.map((request) => cache.delete(request)));
}

export async function forgetShared(): Promise<void> {
    await caches.delete(cacheName);
}
