import { ChangeDetectionStrategy, Component, computed, inject, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreIframeComponent } from '@components/iframe/iframe';
import { isShownByOption, readDisplayOptions } from '@core/activity/classes/display-options';
import { CoreCourseModuleMainResourceComponent } from '@core/activity/classes/module-main-resource-component';
import { CoreCourseActivityComponent } from '@core/activity/components/activity/activity';
import { CoreCourseOpenerComponent } from '@core/activity/components/opener/opener';
import { CoreCoursePackageFrame, CoreCoursePackagePages, getContentPath } from '@core/activity/providers/package-pages';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreFileTaps } from '@providers/file-taps';
import { CoreMimetypeUtilsProvider } from '@providers/utils/mimetype';
import { CoreWSError } from '@providers/ws';

import { AddonModResourceProvider } from '../../providers/resource';
import { AddonModResourceHelperProvider } from '../../providers/resource-helper';

/** A file: shown here if it is a page, a picture, a sound or a film; others open in an app of the device. */
@Component({
    selector: 'addon-mod-resource-index',
    templateUrl: './index.html',
    styles: `
        .addon-mod-resource-media {
            max-width: 960px;
            margin: var(--core-space-4) auto;
            padding: 0 var(--core-space-4);
            text-align: center;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreCourseActivityComponent,
        CoreCourseOpenerComponent,
        CoreFormatTextDirective,
        CoreIframeComponent,
        TranslatePipe,
    ],
})
export class AddonModResourceIndexComponent extends CoreCourseModuleMainResourceComponent {
    readonly component = AddonModResourceProvider.COMPONENT;

    protected readonly mode = signal<'iframe' | 'embedded' | 'external' | undefined>(undefined);
    protected readonly frame = new CoreCoursePackageFrame();
    protected readonly contentText = signal('');
    protected readonly file = signal<{ icon: string; name: string; details: string } | undefined>(undefined);
    protected readonly showsDescription = computed(
        () => this.mode() !== 'iframe' && (this.mode() !== 'embedded' || this.displayDescription()),
    );

    private readonly displayDescription = signal(true);
    private readonly helper = inject(AddonModResourceHelperProvider);
    private readonly mimetypes = inject(CoreMimetypeUtilsProvider);
    private readonly pages = inject(CoreCoursePackagePages);
    private readonly resources = inject(AddonModResourceProvider);
    private readonly taps = inject(CoreFileTaps);

    protected override logActivityView(id: number, name: string): Promise<void> {
        return this.resources.logView(id, name, this.siteId);
    }

    protected override invalidateContent(): Promise<unknown> {
        const { id } = this.module()!;

        return this.utils.allPromises([
            this.resources.records.invalidateContent(id, this.courseId(), this.siteId),
            this.courseProvider.invalidateModule(id, this.siteId, 'resource'),
        ]);
    }

    protected override async fetchContent(refresh = false): Promise<void> {
        const module = this.module()!;
        const [record] = await Promise.all([this.findRecord(this.resources.records), this.loadModuleContents(module, refresh)]);
        if (!module.contents?.length) {
            throw CoreWSError.refused(this.translate.instant('core.filenotfound'));
        }
        this.description.set(record?.intro || module.description || '');
        const { printintro } = readDisplayOptions<{ printintro: unknown }>(record?.displayoptions);
        this.displayDescription.set(isShownByOption(printintro));
        this.dataRetrieved.emit(record ?? module);

        if (this.helper.isDisplayedInIframe(module)) {
            await this.showPage(refresh);
        } else {
            await this.showFile(record?.display, refresh);
        }
    }

    protected open(button: Element): Promise<void> {
        return this.taps.open((isWaiting) => this.openFile(isWaiting), button);
    }

    /** Asks for more than the row in a course does: this may take a request. */
    private async openFile(isWaiting: () => boolean): Promise<void> {
        const module = this.module()!;
        const canDownload =
            (await this.prefetchDelegate.isModuleDownloadable(module, this.courseId(), this.siteId)) &&
            (await this.helper.isMainFileDownloadable(module, this.siteId));
        if (canDownload) {
            await this.helper.openModuleFile(module, this.courseId(), this.siteId, isWaiting);
        } else if (module.url) {
            await (await this.sitesProvider.getSite(this.siteId)).openInBrowserWithAutoLoginIfSameSite(module.url);
        }
    }

    private async showPage(refresh: boolean): Promise<void> {
        const result = await this.downloadResourceIfNeeded(refresh, true);
        const module = this.module()!;
        const copyTime = await this.pages.getCopyTime(this.component, module.id, this.siteId);
        const address = await this.pages.getAddress(module, getContentPath(module.contents![0]), this.siteId).catch((error) => {
            // Why it was not downloaded tells more.
            throw result.error ?? error;
        });
        this.frame.show(address, copyTime, refresh);
        this.mode.set('iframe');
        this.warnOfMissingFiles(result);
    }

    /** The file that plays on the screen. Its copy on the device has another address, and would begin at its start. */
    private shownFile = '';

    private async showFile(display?: number | string, refresh = false): Promise<void> {
        const module = this.module()!;
        const isEmbedded = this.helper.isDisplayedEmbedded(module, display);
        const [file] = module.contents!;
        const version = isEmbedded ? `${file.fileurl} ${file.timemodified}` : '';
        if (refresh || !version || version !== this.shownFile) {
            this.contentText.set(isEmbedded ? await this.helper.getEmbeddedHtml(module, this.courseId(), this.siteId) : '');
            this.shownFile = version;
        }
        const details = [
            file.filesize ? this.textUtils.bytesToSize(file.filesize, 1) : '',
            this.mimetypes.getMimetypeDescription(file, true),
        ];
        this.file.set({
            icon: this.mimetypes.getFileIcon(file.filename ?? ''),
            name: file.filename ?? module.name,
            details: details.filter(Boolean).join(' · '),
        });
        this.warning.set('');
        this.mode.set(this.contentText() ? 'embedded' : 'external');
    }
}
