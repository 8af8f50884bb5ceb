// Runs first in every page of a package. Links that lead out of it open in the app, which cannot reach into these pages.
{
    const findPlayer = (from: Window | null = window) => {
        let player = from;
        while (player && !player.quenlarkPlayer && player !== player.parent) {
            player = player.parent;
        }

        return player?.quenlarkPlayer;
    };
    const isElsewhere = (url: URL | null) => !!url && /^https?:$/.test(url.protocol) && url.origin !== location.origin;

    // The last to hear of a click, so that the page's own listeners may deal with it.
    window.addEventListener('click', (event) => {
        const link = (event.target as Element).closest?.<HTMLAnchorElement>('a[href], area[href]');
        if (!link || event.defaultPrevented) {
            return;
        }
        const player = findPlayer();
        if (!player) {
            // A window of its own is left as any other.
        } else if (isElsewhere(URL.parse(link.href))) {
            event.preventDefault();
            player.open(link.href);
        } else if (/^_(?:top|parent)$/i.test(link.target) && window.parent.quenlarkPlayer) {
            // There the player stands, which the package needs.
            link.target = '_self';
        } else if (/^_top$/i.test(link.target)) {
            event.preventDefault();
            let top: Window = window;
            while (!top.parent.quenlarkPlayer && top !== top.parent) {
                top = top.parent;
            }
            top.location.href = link.href;
        }
    });

    const openWindow = window.open;
    window.open = (url, ...rest) => {
        const address = url ? URL.parse(url, document.baseURI) : null;
        const player = findPlayer();
        if (!player || !isElsewhere(address)) {
            return openWindow.call(window, url, ...rest);
        }
        player.open(address!.href);

        return null;
    };

    // Service workers do not serve requests that block the page.
    const types: Record<string, string> = { xml: 'text/xml', json: 'application/json', html: 'text/html', htm: 'text/html' };
    const { open } = XMLHttpRequest.prototype;
    XMLHttpRequest.prototype.open = function (this: XMLHttpRequest, method: string, url: string | URL, ...rest: unknown[]) {
        let address = url;
        if (rest[0] === false) {
            const path = decodeURIComponent(URL.parse(url, document.baseURI)?.pathname ?? '');
            const file = (findPlayer() ?? findPlayer(window.top!.opener))?.readNow(path);
            const type = types[path.slice(path.lastIndexOf('.') + 1).toLowerCase()] ?? 'text/plain';
            address = file ? URL.createObjectURL(file.slice(0, file.size, type)) : url;
        }

        return (open as (...args: unknown[]) => void).call(this, method, address, ...(rest.length ? rest : [true]));
    };

    // A window that the package has opened ends with it, since what it calls goes then.
    if (window.parent === window) {
        findPlayer(window.opener)?.addWindow(window);
    }
}
