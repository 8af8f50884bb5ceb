/** Servers refuse requests with more of them, in characters. Some do so at 8,000, with all other headers. */
const TOO_MUCH = 4000;

/**
 * The app has no cookies. Packages that play on its own domain can give it some, until its server refuses requests for their length.
 * Those that the server itself set for this host alone stay, and those of the whole domain too, which others may need, unless they are
 * what makes it refuse. No page sees those that are sent for the worker's script alone, wherever it says that it is: of them, those go
 * that share their name with another.
 *
 * @return Whether there were any.
 */
export function removeCookies(): boolean {
    const worker = new URL('sw.js', document.baseURI);
    const cookies = document.cookie;
    const parts = location.hostname.split('.');
    const domains = cookies.length > TOO_MUCH ? parts.map((_, index) => parts.slice(index).join('.')) : [location.hostname];
    const folders = worker.pathname.split('/').map((_, index, names) => names.slice(0, index + 1).join('/') || '/');
    for (const cookie of cookies ? cookies.split('; ') : []) {
        for (const domain of domains) {
            for (const path of [...folders, new URL('.', worker).pathname]) {
                document.cookie = `${cookie.split('=')[0]}=; domain=${domain}; path=${path}; max-age=0`;
            }
        }
    }

    return !!cookies;
}
