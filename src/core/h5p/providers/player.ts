import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreError } from '@classes/error';
import { CoreUserProvider } from '@core/user/providers/user';
import type { FileEntry } from '@device/files';
import { CoreFileProvider } from '@providers/file';
import { CoreFilepoolFiles } from '@providers/filepool/files';
import { CoreLangProvider } from '@providers/lang';
import { CorePackageFiles, CorePackagePlayer } from '@providers/package-player/package-player';
import { CoreSitesProvider } from '@providers/sites';

import { PackedPackage } from '../../../player/archive';
import { CoreH5PDisplayOptions } from '../classes/display-options';
import { CoreH5PPlaySettings } from '../classes/play-settings';
import { CoreH5PPlayedContent } from '../classes/played-content';
import { CoreH5PPluginFileHandler } from './pluginfile-handler';
import { CoreH5PStorage } from './storage';

/** The texts that the published player scripts ask for. */
const TEXTS = [
    ...[
        'author',
        'authors',
        'cancelLabel',
        'close',
        'confirmDialogBody',
        'confirmDialogHeader',
        'confirmLabel',
        'contentChanged',
    ],
    ...['copyrightInformation', 'copyrights', 'copyrightsDescription', 'disableFullscreen', 'fullscreen', 'h5pDescription'],
    ...['license', 'licenseC', 'licenseCC010', 'licenseCC10', 'licenseCC20', 'licenseCC25', 'licenseCC30', 'licenseCC40'],
    ...['licenseCCBY', 'licenseCCBYNC', 'licenseCCBYNCND', 'licenseCCBYNCSA', 'licenseCCBYND', 'licenseCCBYSA', 'licenseGPL'],
    ...['licensePD', 'licensePDM', 'licenseU', 'licenseV1', 'licenseV2', 'licenseV3', 'noCopyrights', 'source', 'startingOver'],
    ...['thumbnail', 'title', 'year'],
];

export interface CoreH5PLocalPlay {
    files: CorePackageFiles;
    settings: CoreH5PPlaySettings;
}

/** Where the address of the account's user is kept for packages. */
const MAIL = 'h5pmail';

/** Plays packages from the device. */
@Service()
export class CoreH5PPlayer {
    private readonly storage = inject(CoreH5PStorage);
    private readonly packages = inject(CoreH5PPluginFileHandler);
    private readonly player = inject(CorePackagePlayer);
    private readonly sites = inject(CoreSitesProvider);
    private readonly users = inject(CoreUserProvider);
    private readonly files = inject(CoreFileProvider);
    private readonly filepool = inject(CoreFilepoolFiles);
    private readonly lang = inject(CoreLangProvider);
    private readonly translate = inject(TranslateService);

    /** Makes a package ready that the pool has downloaded. Fails when it cannot be played here. */
    async save(file: FileEntry, siteId: string): Promise<void> {
        await this.getUser(siteId);
        await this.storage.save(file, siteId);
        await this.player.prepare({ id: this.getId(siteId, file.name), siteId });
    }

    /**
     * A package that the pool holds, ready to play.
     *
     * @param trackingUrl Under which address results are reported, if they are.
     */
    async open(
        fileUrl: string,
        displayOptions: CoreH5PDisplayOptions = {},
        trackingUrl = '',
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<CoreH5PLocalPlay> {
        // A text may name any file, and the pool takes a package that is called "a.zip" for one. Only the site's own copy is checked.
        const { fileurl = '' } = await this.packages.getDownloadableFile({ fileurl: fileUrl }, siteId);
        const findPackage = async () => this.files.getExternalFile(await this.filepool.getInternalUrlByUrl(siteId, fileurl));
        const reopen = async () => PackedPackage.open(await (await findPackage()).file());
        const entry = await findPackage();
        const [{ archive, content }, user, site] = await Promise.all([
            this.storage.open(entry, siteId),
            this.getUser(siteId),
            this.sites.getSite(siteId),
        ]);
        const libraries = await this.storage.openLibraries(
            content.libraries.map((library) => library.name),
            siteId,
        );
        const playerUrl = new URL('assets/h5p/', this.files.getWWWPath()).href;
        const { title, library, isFullscreen, params, metadata } = content;

        return {
            files: new CoreH5PPlayedContent(
                this.getId(siteId, entry.name),
                siteId,
                archive,
                content,
                libraries,
                playerUrl,
                reopen,
            ),
            settings: {
                siteUrl: site.getURL(),
                lang: await this.lang.getCurrentLanguage(),
                texts: Object.fromEntries(TEXTS.map((text) => [text, this.translate.instant(`core.h5p.${text}`)])),
                user,
                title,
                library,
                isFullscreen,
                params,
                metadata,
                displayOptions: { ...displayOptions, export: false, embed: false },
                trackingUrl,
            },
        };
    }

    /** The site takes results only with the address of the user whose they are. */
    private async getUser(siteId: string): Promise<{ name: string; mail: string }> {
        const site = await this.sites.getSite(siteId);
        const { fullname = '', email } = await this.users
            .getProfile(site.getUserId(), undefined, false, siteId)
            .catch(() => ({ fullname: undefined, email: undefined }));
        // The profile is an answer of the site like others, which make room on a full device. The packages stay.
        const mail = email || (await site.getLocalSiteConfig(MAIL, ''));
        if (!mail) {
            throw new CoreError(this.translate.instant('core.h5p.errorgetemail'));
        }
        if (email) {
            await site.setLocalSiteConfig(MAIL, email).catch(() => undefined);
        }

        return { name: site.getInfo()?.fullname ?? fullname, mail };
    }

    private getId(siteId: string, name: string): string {
        return `${this.files.getSiteFolder(siteId)}/h5p/${name}`;
    }
}
