import { inject, Service } from '@angular/core';
import SparkMD5 from 'spark-md5';

import { DeviceFiles } from '@device/files';
import { isStoredFileUrl } from '@device/stored-files';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreMimetypeUtilsProvider } from '@providers/utils/mimetype';
import { CoreHtmlCleaner } from '@singletons/html-cleaner';

import type { MessageToApp, MessageToPlayer, PlayerStart } from '../../player/messages';
import { getPlayerOrigin } from '../../player/origins';
import { PackageFiles } from './package-files';

/** What a package may call, and where its changes go. */
export interface CorePackageInterface {
    /** As in `src/player/interfaces.ts`. */
    name: string;
    /** What it can answer from at once. */
    data: Record<string, string>;
    /** Stores changes for good. Should that fail they come again, at the latest when the package is played next. */
    store(changes: Record<string, string>): Promise<unknown>;
}

export interface CorePackagePlayerOptions {
    packageInterface?: CorePackageInterface;
    /** A page of the package has loaded. */
    onLoad?(): void;
    /** It cannot be shown. */
    onError?(reason: string): void;
    /** The user follows a link that leads out of the package. */
    onOpen?(url: string): void;
}

/** A package may leave its frame with work still to do, which is how long it has for it, in milliseconds. */
const LAST_WORDS = 2000;

/** How much later than the frame itself its first word may come, in milliseconds. */
const FIRST_WORD = 5000;

/** A download does not wait longer for its player, in milliseconds. */
const PREPARATION = 15_000;

/** A package that plays in a frame. */
export class CorePlayedPackage {
    private readonly port: MessagePort;
    private readonly answer: MessagePort;
    private readonly ended = Promise.withResolvers<void>();
    private storing: Promise<unknown> = Promise.resolve();
    private timer?: ReturnType<typeof setTimeout>;
    private isReady = false;
    private isOver = false;

    constructor(
        private readonly frame: HTMLIFrameElement,
        private readonly origin: string,
        private readonly start: PlayerStart,
        private readonly files: PackageFiles,
        private readonly options: CorePackagePlayerOptions,
    ) {
        ({ port1: this.port, port2: this.answer } = new MessageChannel());
        this.port.addEventListener('message', ({ data, ports }) => void this.hear(data, ports));
        this.port.start();
        window.addEventListener('message', this.greet);
        frame.addEventListener('load', () => {
            this.timer ??= setTimeout(() => !this.isReady && this.fail(`No player at ${origin}`), FIRST_WORD);
        });
        frame.src = `${origin}/`;
    }

    /** Lets the package say goodbye while everything it calls is still there. Its frame can be removed afterwards. */
    async close(): Promise<void> {
        this.tell({ type: 'close' });
        await Promise.race([this.ended.promise, new Promise((resolve) => setTimeout(resolve, LAST_WORDS))]);
        await this.storing;
        this.dispose();
    }

    /** Ends at once. Changes that were made are still stored. */
    dispose(): void {
        clearTimeout(this.timer);
        window.removeEventListener('message', this.greet);
        this.isOver = true;
    }

    /** Completes when the player has nothing left to do. */
    whenEnded(): Promise<void> {
        return this.ended.promise;
    }

    private readonly greet = ({ source, origin }: MessageEvent): void => {
        if (source && source === this.frame.contentWindow && origin === this.origin && !this.isReady) {
            this.isReady = true;
            this.frame.contentWindow!.postMessage(this.start, origin, [this.answer]);
        }
    };

    private tell(message: MessageToPlayer): void {
        this.port.postMessage(message);
    }

    private fail(reason: string): void {
        if (!this.isOver) {
            this.options.onError?.(reason);
        }
        this.ended.reject(new Error(reason));
    }

    /** Anything may come from there: only what this one package is allowed is done. */
    private async hear(message: MessageToApp, [answer]: readonly MessagePort[]): Promise<void> {
        switch (message.type) {
            case 'file':
                answer?.postMessage(await this.files.find(String(message.path)));
                break;
            case 'loaded':
                if (!this.isOver) {
                    this.options.onLoad?.();
                }
                break;
            case 'open':
                // A package opens nothing by itself. A tap in it counts as one in the app.
                if (
                    !this.isOver &&
                    CoreHtmlCleaner.isPageOfOthers(String(message.url)) &&
                    navigator.userActivation?.isActive !== false
                ) {
                    this.options.onOpen?.(String(message.url));
                }
                break;
            case 'changes':
                this.store(message.changes, message.number);
                break;
            case 'closed':
                this.ended.resolve();
                break;
            case 'failed':
                this.fail(message.reason);
        }
    }

    private store(changes: Record<string, string>, number: number): void {
        const { packageInterface } = this.options;
        if (packageInterface) {
            this.storing = this.storing
                .then(() => packageInterface.store(changes))
                .then(
                    () => this.tell({ type: 'stored', number }),
                    () => undefined,
                );
        }
    }
}

/**
 * Plays stored packages and pages, which are the work of other people, on origins of their own: see
 * `src/player/README.md`. Screens use `<core-iframe>`, which does it by itself.
 */
@Service()
export class CorePackagePlayer {
    private readonly files = inject(DeviceFiles);
    private readonly mimetypes = inject(CoreMimetypeUtilsProvider);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CorePackagePlayer');

    /** Whether what lies at this address needs the player: stored pages do, and nothing else. */
    isPlayable(url: string): boolean {
        const extension = isStoredFileUrl(url) ? this.mimetypes.guessExtensionFromUrl(url) : undefined;

        return !!extension && /html|xml/.test(this.mimetypes.getMimeType(extension) ?? '');
    }

    /** Plays a stored page, with the package around it, in a frame that has no address yet. */
    async play(frame: HTMLIFrameElement, url: string, options: CorePackagePlayerOptions = {}): Promise<CorePlayedPackage> {
        frame.setAttribute(
            'sandbox',
            'allow-downloads allow-forms allow-modals allow-popups allow-popups-to-escape-sandbox allow-same-origin allow-scripts',
        );
        frame.allow = 'autoplay; encrypted-media; fullscreen; picture-in-picture';

        const files = new PackageFiles(url, this.files);
        const { packageInterface: used } = options;
        const start: PlayerStart = {
            name: this.getName(files),
            start: files.start,
            archive: await files.getArchive(),
            interface: used && { name: used.name, data: used.data },
        };

        return new CorePlayedPackage(frame, getPlayerOrigin(start.name, location), start, files, options);
    }

    /**
     * Gets the player ready for a package that was just downloaded: a browser opens no origin without a network that it has never
     * seen. Never fails.
     *
     * @param url The address of any file in the package.
     */
    async prepare(url: string): Promise<void> {
        if (!navigator.serviceWorker) {
            return;
        }
        const files = new PackageFiles(url, this.files);
        const name = this.getName(files);
        const frame = document.createElement('iframe');
        frame.hidden = true;
        const player = new CorePlayedPackage(frame, getPlayerOrigin(name, location), { name }, files, {});
        document.body.append(frame);
        try {
            await Promise.race([player.whenEnded(), new Promise((_resolve, reject) => setTimeout(reject, PREPARATION))]);
        } catch (error) {
            this.logger.warn('A package will not play without a network.', error);
        } finally {
            player.dispose();
            frame.remove();
        }
    }

    private getName(files: PackageFiles): string {
        // The name of a host may begin with a digit, yet some software minds.
        return `p${SparkMD5.hash(files.id)}`;
    }
}
