// Packages open windows of their own. Browsers keep what frames store apart from what windows do, service workers too, so in a window
// the worker of the player finds no app to get files from. Then this page frames the window's page, and hands on what the player has.
import { decodePath } from './messages';
import type { PlayerOfPage } from './page';

type PlayerWindow = Window & { API?: unknown; quenlarkContent?: unknown };

/** The player that stands around a page. */
export function findPlayerWindow(from: Window | null): (PlayerWindow & { quenlarkPlayer: PlayerOfPage }) | undefined {
    let player = from as PlayerWindow | null;
    try {
        while (player && !player.quenlarkPlayer && player !== player.parent) {
            player = player.parent;
        }

        return player?.quenlarkPlayer ? (player as PlayerWindow & { quenlarkPlayer: PlayerOfPage }) : undefined;
    } catch {
        // It shows something else by now.
        return undefined;
    }
}

/** Where the player shows a page of a package as a window. */
export const windowAddress = (address: string) => `/#${address}`;

interface Host {
    /** Completes when files can be asked for. */
    startWorker(): Promise<void>;
    answerWorker(name: string, find: PlayerOfPage['find']): void;
}

export async function playInWindow({ startWorker, answerWorker }: Host): Promise<void> {
    const opener = findPlayerWindow(window.opener as Window | null);
    if (!opener) {
        return;
    }
    const { pathname, search, hash } = location;
    if (pathname !== '/') {
        // What the web server gives for what it does not have: only under its own address does the worker find this page.
        location.replace(windowAddress(pathname + search + hash));

        return;
    }
    const [address, name, path] = /^\/files\/([^/]+)\/([^?#]*).*$/.exec(hash.slice(1)) ?? [];
    if (!address) {
        return;
    }

    const player = opener.quenlarkPlayer;
    player.addWindow(window);
    if (/\.pdf$/i.test(path)) {
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = ({ data }: MessageEvent<Blob | null>) => {
            port1.close();
            if (data) {
                // Frames show no documents. The address lives as long as the player, not as long as this page.
                const file = data.slice(0, data.size, 'application/pdf');
                location.replace((opener as Window & typeof globalThis).URL.createObjectURL(file));
            }
        };
        player.find(decodePath(path), port2);

        return;
    }

    await startWorker();
    answerWorker(name, player.find);
    const { API, quenlarkContent } = opener;
    Object.assign(window, {
        API,
        quenlarkContent,
        quenlarkPlayer: { ...player, open: (url: string) => void window.open(url, '_blank', 'noopener'), setHeight() {} },
    });
    const frame = document.createElement('iframe');
    frame.allow = 'autoplay; encrypted-media; fullscreen; picture-in-picture';
    frame.onload = () => (document.title = frame.contentDocument?.title ?? '');
    frame.src = address;
    document.body.append(frame);
}
