// Runs first in every page of a package. Links that lead out of it open in the app, which cannot reach into these pages.
import { decodePath, EMPTY_PAGE } from './messages';
import { findPlayerWindow } from './window';

{
    const findPlayer = (from: Window | null = window) => findPlayerWindow(from)?.quenlarkPlayer;
    // Packages play in browsers that lack `URL.parse`, and must not find it changed.
    const parse = (url: string | URL, base?: string) => {
        try {
            return new URL(url, base);
        } catch {
            return null;
        }
    };
    const isElsewhere = (url: URL | null) => !!url && /^https?:$/.test(url.protocol) && url.origin !== location.origin;

    // Many packages save in "unload", which some browsers no longer send. It comes behind all that the page does in "pagehide", and once.
    const sendUnload = ({ persisted }: PageTransitionEvent) => persisted || window.dispatchEvent(new Event('unload'));
    const listenLast = () => {
        window.removeEventListener('pagehide', sendUnload);
        window.addEventListener('pagehide', sendUnload);
    };
    // A page may be left before all that others have in it has loaded.
    listenLast();
    window.addEventListener('load', () => setTimeout(listenLast));
    window.addEventListener('DOMContentLoaded', () => {
        setTimeout(listenLast);
        findPlayer()?.showPage(window);
    });
    let isLeft = false;
    window.addEventListener(
        'unload',
        (event) => {
            if (isLeft) {
                event.stopImmediatePropagation();
            }
            isLeft = true;
        },
        true,
    );

    // The last to hear of a click, so that the page's own listeners may deal with it.
    window.addEventListener('click', (event) => {
        const link = (event.target as Element).closest?.<HTMLAnchorElement>('a[href], area[href]');
        const address = parse(link?.href ?? '');
        if (!link || !address || event.defaultPrevented) {
            return;
        }
        const { target } = link.hasAttribute('target') ? link : (document.querySelector<HTMLBaseElement>('base[target]') ?? link);
        const player = findPlayer();
        if (!player) {
            // A window of its own is left as any other.
        } else if (isElsewhere(address)) {
            event.preventDefault();
            player.open(link.href);
        } else if (/^_blank$/i.test(target)) {
            // Both are of one package, and a window gets its files from its opener.
            link.rel = 'opener';
        } else if (window.parent.quenlarkPlayer) {
            if (/^_(?:top|parent)$/i.test(target)) {
                // There the player stands, which the package needs.
                link.target = '_self';
            }
        } else if (event.ctrlKey || event.metaKey || event.shiftKey) {
            // Wherever it leads, a browser opens it in a new tab or window.
        } else if (target && !/^_self$/i.test(target) && !link.hasAttribute('download')) {
            // In a sandbox, a page may lead only frames inside it. So the one that has all others of the package inside does it.
            event.preventDefault();
            let { parent: leader } = window;
            while (!/^_parent$/i.test(target) && !leader.parent.quenlarkPlayer && leader !== leader.parent) {
                leader = leader.parent;
            }
            leader.open(link.href, /^_(?:top|parent)$/i.test(target) ? '_self' : target);
        }
    });

    const openWindow = window.open;
    window.open = (url, ...rest) => {
        const address = url ? parse(url, document.baseURI) : null;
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
            const path = decodePath(parse(url, document.baseURI)?.pathname ?? '');
            const file = (findPlayer() ?? findPlayer(window.top!.opener))?.readNow(path);
            const type = types[path.slice(path.lastIndexOf('.') + 1).toLowerCase()] ?? 'text/plain';
            address = file ? URL.createObjectURL(file.slice(0, file.size, type)) : url;
        }

        return (open as (...args: unknown[]) => void).call(this, method, address, ...(rest.length ? rest : [true]));
    };

    // Service workers do not serve what these elements show either, but they serve frames.
    const embedded = 'object[data], embed[src]';
    const showInFrame = (element: HTMLObjectElement | HTMLEmbedElement) => {
        const attribute = element.localName === 'object' ? 'data' : 'src';
        const address = parse(element.getAttribute(attribute)!, document.baseURI);
        if (address?.origin !== location.origin || !shown.test(address.pathname)) {
            return;
        }
        const isPicture = picture.test(address.pathname);
        const frame = document.createElement(isPicture ? 'img' : 'iframe');
        frame.src = address.href;
        if (attribute === 'src') {
            [...element.attributes].forEach(
                ({ name, value }) => name !== 'src' && name !== 'type' && frame.setAttribute(name, value),
            );
            element.replaceWith(frame);
        } else {
            // Without an address it shows what stands in it, and scripts still find it.
            element.removeAttribute(attribute);
            element.removeAttribute('type');
            element.replaceChildren(frame);
            element.style.display ||= 'inline-block';
            const isSized = element.hasAttribute('width') || element.style.width;
            frame.style.cssText = `border: 0; ${isPicture && !isSized ? '' : 'width: 100%; height: 100%'}`;
        }
    };
    const picture = /\.(?:png|jpe?g|gif|webp|bmp)$/i;
    const shown = /\.(?:x?html?|svg|pdf|txt|png|jpe?g|gif|webp|bmp|mp[34]|m4[av]|webm|og[gv])$/i;
    new MutationObserver((changes) => {
        for (const { target, addedNodes } of changes) {
            for (const node of [target, ...addedNodes] as HTMLElement[]) {
                if (node.isConnected && node.matches?.(embedded)) {
                    showInFrame(node as HTMLObjectElement);
                }
                if (node !== target) {
                    node.querySelectorAll?.<HTMLObjectElement>(embedded).forEach(
                        (inner) => inner.isConnected && showInFrame(inner),
                    );
                }
            }
        }
    }).observe(document, { subtree: true, childList: true, attributeFilter: ['data', 'src'] });

    // Chrome's do not serve an empty frame either. Interactive content writes its page into one: that waits until a served page is there.
    const { get: getPage } = Object.getOwnPropertyDescriptor(HTMLIFrameElement.prototype, 'contentDocument')!;
    Object.defineProperty(HTMLIFrameElement.prototype, 'contentDocument', {
        get(this: HTMLIFrameElement): Document | null {
            const page: Document | null = getPage!.call(this);
            if (page?.URL !== 'about:blank' || !this.matches('.h5p-iframe') || page.hasOwnProperty('write')) {
                return page;
            }
            const texts: string[] = [];
            const write = (...more: string[]) => {
                if (!texts.length) {
                    // What is written any sooner never hears that it has loaded.
                    this.addEventListener('load', () => setTimeout(writeServed), { once: true });
                    this.src = EMPTY_PAGE;
                }
                texts.push(...more);
            };
            const writeServed = () => {
                const served = this.contentDocument!;
                served.open();
                served.write(texts.splice(0).join('').replace('<head>', '$&<script src="/content.js"></script>'));
                served.close();
            };

            return Object.assign(page, { open: () => page, write, close() {} });
        },
    });

    // Slides take it for a keyboard when they have less than 70% of the screen's height, and then do not follow a phone that is turned. But
    // bars may need as much of it, and the screen of an iPhone stays as high as it is upright.
    const room = findPlayerWindow(window);
    if (room && !room.quenlarkContent && matchMedia('(pointer: coarse)').matches) {
        const { get: getHeight } = Object.getOwnPropertyDescriptor(Screen.prototype, 'height')!;
        Object.defineProperty(Screen.prototype, 'height', {
            get(this: Screen): number {
                const height: number = getHeight!.call(this);

                return document.activeElement?.matches(':read-write')
                    ? height
                    : Math.min(height, Math.round(room.innerHeight * 1.25));
            },
        });
    }

    // What a browser answers faster than anybody can read was never shown.
    const READING_TIME = 50;
    const noticeMissed = <Given extends unknown[], Answer>(ask: (...given: Given) => Answer) => {
        return (...given: Given): Answer => {
            const start = performance.now();
            const answer = ask.apply(window, given);
            if (!answer && performance.now() - start < READING_TIME) {
                findPlayer()?.missQuestion();
            }

            return answer;
        };
    };
    window.alert = noticeMissed(window.alert);
    window.confirm = noticeMissed(window.confirm);
    window.prompt = noticeMissed(window.prompt);

    const noticeListening = (owner: object | undefined, name: string) => {
        const listen = (owner as Record<string, (...given: unknown[]) => unknown> | undefined)?.[name];
        if (owner && listen) {
            Object.assign(owner, {
                [name](this: unknown, ...given: unknown[]) {
                    findPlayer()?.missMicrophone();

                    return listen.apply(this, given);
                },
            });
        }
    };
    noticeListening(navigator.mediaDevices, 'getUserMedia');
    const { SpeechRecognition, webkitSpeechRecognition } = window as unknown as Record<string, { prototype: object } | undefined>;
    noticeListening((SpeechRecognition ?? webkitSpeechRecognition)?.prototype, 'start');

    const { parent } = window;
    if (parent === window) {
        // A window that the package has opened ends with it, since what it calls goes then.
        findPlayer(window.opener as Window | null)?.addWindow(window);
    } else if (parent.quenlarkPlayer && parent.opener) {
        // It is a window to the package.
        window.opener = parent.opener;
        window.close = () => parent.close();
    }
}
