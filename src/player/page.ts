// The player: a page on an origin of its own, between the app and one package. The package reaches everything here.
import { PackedPackage } from './archive';
import { clearOrigin } from './clear';
import { interfaces } from './interfaces';
import { ChangeKeeper } from './keeper';
import { FileQuestion, filesPath, MessageToApp, MessageToPlayer, PlayerStart } from './messages';
import { MOVED, MOVES } from './moves';
import { getAppOrigin } from './origins';
import { playInWindow, windowAddress } from './window';

/** What the script in the pages of the package asks for. */
export interface PlayerOfPage {
    /** Says that this window was opened by the package. */
    addWindow(opened: Window): void;
    /** Says that a page can be seen, though what others have in it may never load. */
    showPage(page: Window): void;
    open(url: string): void;
    /** Makes the frame in the app as high as the content. */
    setHeight(height: number): void;
    /** Says that the browser has answered a question by itself, without showing it. */
    missQuestion(): void;
    missMicrophone(): void;
    /** Answers with a file, or null. */
    find(path: string, answer: MessagePort): void;
    /** A file for a request that blocks the page. */
    readNow(path: string): Blob | null;
}

declare global {
    interface Window {
        quenlarkPlayer?: PlayerOfPage;
    }
}

/** More than packages climb that end by themselves. */
const MOST_STEPS = 10_000;

const app = window.parent;
const appOrigin = getAppOrigin(location);
let worker: Promise<void>;

// Packages climb from `parent` to `parent` in search of their interface. The way ends here, not at a window that throws. Some rely on that,
// though, and climb as long as there is a document: they get their error once nothing else can end them.
let steps = 0;
Object.defineProperty(window, 'parent', {
    get() {
        if (!steps) {
            queueMicrotask(() => (steps = 0));
        }
        if (++steps > MOST_STEPS) {
            steps = 0;
            throw new DOMException('There is nothing above.', 'SecurityError');
        }

        return window;
    },
});

if (app === window) {
    void playInWindow({ startWorker, answerWorker });
} else {
    worker = startWorker();
    // Whoever plays something is told; until then it is nobody's fault.
    worker.catch(() => undefined);

    // Others may frame this page, and the package can post too.
    addEventListener('message', function start({ source, origin, data, ports }: MessageEvent<PlayerStart>) {
        if (source === app && origin === appOrigin && ports[0]) {
            removeEventListener('message', start);
            void play(data, ports[0]);
        }
    });
    app.postMessage('player', appOrigin);
}

async function startWorker(): Promise<void> {
    const { serviceWorker } = navigator;
    if (!serviceWorker.controller) {
        // Only when it is missing: while the line is silent, some browsers take a minute to say that it is there.
        await serviceWorker.register('/sw.js');
        // It answers for the frames in this page, whether or not it takes over the page itself: one that opens while it starts is left out.
        await serviceWorker.ready;
    }
}

async function play({ name, start, clear, texts, archive, interface: used }: PlayerStart, port: MessagePort): Promise<void> {
    const tell = (message: MessageToApp, transfer: Transferable[] = []) =>
        // The browser itself says whether the user has just tapped here.
        port.postMessage(message, { transfer, includeUserActivation: true } as StructuredSerializeOptions);
    const frame = document.createElement('iframe');
    try {
        if (clear) {
            // What it registers must not come after what is removed.
            await worker.catch(() => undefined);
            answerWorker(name, (_path, answer) => answer.postMessage(null));
            await clearOrigin(name, clear);
            tell({ type: 'closed' });

            return;
        }

        const keeper = new ChangeKeeper(name, tell, used?.hasAll);
        port.addEventListener('message', ({ data }: MessageEvent<MessageToPlayer>) => {
            if (data.type === 'stored') {
                keeper.confirm(data.number);
                if (data.isHidden) {
                    inPages(frame.contentWindow, pauseMedia);
                }
            } else {
                // What the package does when it is left happens now, while all that it calls is still there. Interfaces hear of
                // it first, since some packages set values and never say that they are to be kept.
                dispatchEvent(new Event('pagehide'));
                leavePages(frame.contentWindow);
                frame.onload = () => tell({ type: 'closed' });
                // Another address would be one more page to go back from.
                frame.contentWindow?.location.replace('about:blank');
            }
        });
        port.start();
        await worker;
        if (start === undefined) {
            await (used && keeper.whenConfirmed());
            tell({ type: 'closed' });

            return;
        }

        const packed = archive && (await PackedPackage.open(archive));
        const files = filesPath(name);
        const opened = new Set<Window>();
        const find: PlayerOfPage['find'] = (path, answer) =>
            packed
                ? void packed.get(path).then(
                      (file) => answer.postMessage(file),
                      () => answer.postMessage(null),
                  )
                : tell({ type: 'file', path }, [answer]);
        window.quenlarkPlayer = {
            find,
            addWindow: (added) => opened.add(added),
            showPage: (page) => page === frame.contentWindow && tell({ type: 'loaded' }),
            open: (url) => tell({ type: 'open', url }),
            setHeight: (height) => tell({ type: 'height', height }),
            missQuestion: () => texts && offerWindow(frame, files + start, texts),
            missMicrophone: () => tell({ type: 'microphone' }),
            readNow: (path) => (path.startsWith(files) && packed?.getNow(path.slice(files.length))) || null,
        };
        answerWorker(name, find);
        if (used) {
            const data = { ...used.data, ...keeper.left };
            interfaces[used.name]?.(window, { data, change: (key, value) => keeper.change(key, value) });
        }
        // After the interface, which has to know by then that the package is left.
        addEventListener('pagehide', () => opened.forEach(endWindow));
        frame.allow = 'autoplay; encrypted-media; fullscreen; picture-in-picture';
        frame.onload = () => tell({ type: 'loaded' });
        frame.src = files + start;
        document.body.append(frame);
    } catch (error) {
        tell({ type: 'failed', reason: String(error), isStorageBlocked: isStorageBlocked() });
    }
}

function isStorageBlocked(): boolean {
    try {
        return !localStorage || !navigator.serviceWorker;
    } catch {
        return true;
    }
}

/** Closes a window of the package. It speaks now: once it closes by itself nobody may hear it any more. */
function endWindow(opened: Window): void {
    leavePages(opened);
    opened.close();
}

/** Has the pages in a window do what they do when they are left. */
const leavePages = (left: Window | null): void =>
    inPages(left, (page) => ['beforeunload', 'pagehide', 'unload'].forEach((name) => page.dispatchEvent(new Event(name))));

/** Does something in all pages in a window, the innermost first. */
function inPages(shown: Window | null, act: (page: Window) => void): void {
    if (!shown) {
        return;
    }
    Array.from({ length: shown.length }, (_, index) => shown[index]).forEach((inner) => inPages(inner, act));
    try {
        act(shown);
    } catch {
        // It shows a page of somebody else.
    }
}

/** A film that was taken out of its page may be looked at beside others. */
function pauseMedia({ document }: Window): void {
    for (const media of document.querySelectorAll<HTMLMediaElement>('audio, video')) {
        if (media !== document.pictureInPictureElement) {
            media.pause();
        }
    }
}

/** Safari answers "no" to all that a page in a frame asks. In a window of its own it shows the question. */
function offerWindow(frame: HTMLIFrameElement, address: string, { questionsHidden, open }: Required<PlayerStart>['texts']): void {
    if (document.querySelector('p')) {
        return;
    }
    const notice = Object.assign(document.createElement('p'), { textContent: questionsHidden });
    notice.setAttribute('role', 'status');
    const button = Object.assign(document.createElement('button'), { type: 'button', textContent: open });
    button.onclick = () => {
        if (frame.isConnected) {
            // The package goes on there, with what it has said so far.
            dispatchEvent(new Event(MOVES));
            leavePages(frame.contentWindow);
            frame.remove();
            dispatchEvent(new Event(MOVED));
        }
        window.open(windowAddress(address), 'package');
    };
    notice.append(' ', button);
    document.body.prepend(notice);
}

/** Finds the files that the service worker is asked for. */
function answerWorker(name: string, find: PlayerOfPage['find']): void {
    navigator.serviceWorker.addEventListener('message', ({ data, ports }: MessageEvent<FileQuestion>) => {
        if (data.name === name) {
            find(data.path, data.isPage ? withScript(ports[0]) : ports[0]);
        } else {
            ports[0].postMessage(null);
        }
    });
    navigator.serviceWorker.startMessages();
}

/** Gives a port for a page, which goes on to `answer` with our script in it. Safari's service workers cannot read files of the app. */
function withScript(answer: MessagePort): MessagePort {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = async ({ data }: MessageEvent<Blob | null>) => {
        port1.close();
        answer.postMessage(data && (await addScript(data).catch(() => null)));
    };

    return port2;
}

/** Puts our script first into a page, byte by byte, whatever its encoding. Before the doctype it would change the layout. */
async function addScript(file: Blob): Promise<Blob> {
    const start = new TextDecoder('windows-1252').decode(await file.slice(0, 4096).arrayBuffer());
    if (/^(?:ÿþ|þÿ)/.test(start)) {
        // Our bytes would be no letters among characters of two bytes.
        return file;
    }
    const head = /^(?:\s|ï»¿|<!--[^]*?-->|<[?!][^>]*>|<html[^>]*>|<head(?=[\s>])[^>]*>)*/i.exec(start)![0];

    return new Blob([file.slice(0, head.length), '<script src="/content.js"></script>', file.slice(head.length)]);
}
