// Runs in the frames of the iOS app. Tells the app which links are followed and which windows are opened, so that a page in a
// frame never takes the app's place.
(() => {
    if (window === window.top) {
        return;
    }

    const tell = (message) =>
        window.top.postMessage({ environment: 'brelvoapp', context: 'iframe', ...message }, '*');
    const resolve = (url) => (url ? new URL(url, document.baseURI).href : url);

    window.open = (url, name) => {
        tell({ action: 'window_open', url: resolve(url), name });

        return null;
    };

    document.addEventListener(
        'click',
        (event) => {
            const link = event.target.closest?.('a');
            if (!link || link.treated) {
                return;
            }
            link.treated = true;

            // The page's own listeners come first, and may deal with the click.
            link.addEventListener('click', (click) => {
                const staysInFrame = !link.target || link.target === '_self';
                const scheme = link.protocol?.replace(':', '');
                if (click.defaultPrevented || !link.getAttribute('href') || staysInFrame || scheme === 'javascript') {
                    return;
                }

                click.preventDefault();
                tell({ action: 'link_clicked', link: { href: link.href, target: link.target } });
            });
        },
        true,
    );
})();
