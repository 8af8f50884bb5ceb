import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import SparkMD5 from 'spark-md5';

import { CoreTurns } from '@classes/turns';
import { DeviceFiles } from '@device/files';
import { DeviceNetwork } from '@device/network';
import { isStoredFileUrl } from '@device/stored-files';
import { CoreAppProvider } from '@providers/app';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreMimetypeUtilsProvider } from '@providers/utils/mimetype';
import { FRAME_RIGHTS } from '@singletons/html/frames';

import type { PlayerStart } from '../../player/messages';
import { getPlayerOrigin } from '../../player/origins';
import { CorePackageFiles, PackageFiles } from './package-files';
import { CorePackageOrigin, CorePackageOrigins } from './package-origins';
import { CorePackageInterface, CorePackagePlayerOptions, CorePlayedPackage, runHiddenPlayer } from './played-package';
import { CoreSitePages } from './site-pages';

export type { CorePackageFiles } from './package-files';
export type { CorePackageFailure, CorePackageInterface, CorePackageStart, CorePlayedPackage } from './played-package';

/** How long it takes until a player that did not get ready is tried again, in milliseconds. */
const NEXT_TRY = 10_000;

/** After so many players in a row that do not answer, hardly any will. */
const MOST_SILENT = 3;

/**
 * Plays stored packages and pages, which are the work of other people, on origins of their own: see
 * `src/player/README.md`. Screens use `<core-iframe>`, which does it by itself.
 */
@Service()
export class CorePackagePlayer {
    private readonly app = inject(CoreAppProvider);
    private readonly files = inject(DeviceFiles);
    private readonly translate = inject(TranslateService);
    private readonly mimetypes = inject(CoreMimetypeUtilsProvider);
    private readonly origins = inject(CorePackageOrigins);
    private readonly sitePages = inject(CoreSitePages);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CorePackagePlayer');
    private readonly preparing = new CoreTurns();
    /** Runs while players do not answer. */
    private nextTry?: ReturnType<typeof setTimeout>;
    /** When one last did not answer. */
    private silentAt = -Infinity;

    constructor() {
        inject(DeviceNetwork)
            .onConnect()
            .subscribe(() => void this.prepareLeft());
    }

    /** Whether what lies at this address needs the player: stored pages do, and nothing else. */
    isPlayable(url: string): boolean {
        const extension = isStoredFileUrl(url) ? this.mimetypes.guessExtensionFromLink(url) : undefined;

        return !!extension && /html|xml/.test(this.mimetypes.getMimeType(extension) ?? '');
    }

    /**
     * Plays a package in a frame that has no address yet.
     *
     * @param played The address of a stored page, with the package around it, or a package that is put together as it is read.
     */
    async play(
        frame: HTMLIFrameElement,
        played: string | CorePackageFiles,
        options: CorePackagePlayerOptions & { packageInterface?: CorePackageInterface } = {},
    ): Promise<CorePlayedPackage> {
        frame.setAttribute('sandbox', [...FRAME_RIGHTS, 'allow-modals'].join(' '));
        frame.allow = 'autoplay; clipboard-write; encrypted-media; picture-in-picture';

        const files = await this.open(played);
        const { packageInterface: used } = options;
        const place = this.getPlace(files);
        const archive = await files.getArchive();
        const begin = async (): Promise<CorePlayedPackage> => {
            const start: PlayerStart = {
                name: place.name,
                start: files.start,
                texts: {
                    questionsHidden: this.translate.instant('core.questionshidden'),
                    open: this.translate.instant('core.open'),
                },
                archive,
                interface: used && { name: used.name, ...(await used.begin()) },
            };

            return new CorePlayedPackage(frame, place.origin, start, files, options);
        };

        return this.origins.enter(place, begin, used?.isAlone);
    }

    /**
     * Gets the player ready for a package that was just downloaded: a browser opens no origin without a network that it has never
     * seen. Never fails: what does not get ready now does so later, see `prepareLeft`.
     *
     * @param played The package, or the address of any file in it.
     */
    async prepare(played: string | Pick<CorePackageFiles, 'id' | 'siteId'>): Promise<void> {
        if (!navigator.serviceWorker) {
            return;
        }
        const place = this.getPlace(typeof played === 'string' ? await this.open(played) : played);
        await this.origins.add(place);
        // The line may be gone just then, and nobody should wait for each of them.
        if (performance.now() - this.silentAt > NEXT_TRY) {
            await this.getReady(place);
        }
    }

    /** The same for single pages, of which some may belong together. One at a time, however many downloads ask for it. */
    async prepareAll(addresses: readonly string[]): Promise<void> {
        const pages = await Promise.all(addresses.map((address) => this.open(address)));
        for (const page of new Map(pages.map((opened) => [opened.id, opened])).values()) {
            await this.preparing.run('', () => this.prepare(page));
        }
    }

    /** Gets players ready that could not be when their packages were downloaded. Tries again by itself, ever more seldom. */
    async prepareLeft(wait = NEXT_TRY): Promise<void> {
        clearTimeout(this.nextTry);
        this.nextTry = undefined;
        let silent = 0;
        for (const place of await this.origins.findUnready()) {
            if (!this.app.isOnline() || silent === MOST_SILENT) {
                return;
            }
            // Players may have moved since.
            if (place.origin === getPlayerOrigin(place.name, location)) {
                silent = (await this.preparing.run('', () => this.getReady(place, wait))) ? 0 : silent + 1;
            }
        }
    }

    private async getReady(place: CorePackageOrigin, wait = NEXT_TRY): Promise<boolean> {
        try {
            await runHiddenPlayer(place.origin, { name: place.name });
            await this.origins.noteReady(place);
            this.silentAt = -Infinity;

            return true;
        } catch (error) {
            this.logger.warn('A package will not play without a network yet.', error);
            this.silentAt = performance.now();
            this.nextTry ??= setTimeout(() => void this.prepareLeft(wait * 2), wait);

            return false;
        }
    }

    /**
     * Stores what a package changed in a window that was closed, and that the app never heard. Otherwise it comes only when the package
     * is played again.
     *
     * @param played The package, or the address of any file in it.
     */
    async collectChanges(
        played: string | Pick<CorePackageFiles, 'id' | 'siteId'>,
        { name, store }: Pick<CorePackageInterface, 'name' | 'store'>,
    ): Promise<void> {
        const place = this.getPlace(typeof played === 'string' ? await this.open(played) : played);
        const options = { packageInterface: { store } };
        await runHiddenPlayer(place.origin, { name: place.name, interface: { name, data: {} } }, options);
    }

    private async open(played: string | CorePackageFiles): Promise<CorePackageFiles> {
        return typeof played === 'string'
            ? ((await this.sitePages.open(played)) ?? new PackageFiles(played, this.files))
            : played;
    }

    private getPlace({ id, siteId }: Pick<CorePackageFiles, 'id' | 'siteId'>): CorePackageOrigin {
        // The name of a host may begin with a digit, yet some software minds.
        const name = `p${SparkMD5.hash(id)}`;

        return { origin: getPlayerOrigin(name, location), name, siteid: siteId };
    }
}
