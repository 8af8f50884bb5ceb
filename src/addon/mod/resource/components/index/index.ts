import { ChangeDetectionStrategy, Component, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';
import { CoreIframeComponent } from '@components/iframe/iframe';
import { CoreCourseModuleMainResourceComponent } from '@core/course/classes/module-main-resource-component';
import { CoreCourseActivityComponent } from '@core/course/components/activity/activity';
import { CoreCoursePackagePages } from '@core/course/providers/package-pages';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreMimetypeUtilsProvider } from '@providers/utils/mimetype';
import { CoreWSError } from '@providers/ws';
import { CoreConstants } from '@singletons/constants';

import { AddonModResourceProvider } from '../../providers/resource';

/** A file: shown here if it is a page, a picture, a sound or a film; others open in an app of the device. */
@Component({
    selector: 'addon-mod-resource-index',
    templateUrl: './index.html',
    styles: 'core-iframe { display: block; height: 80vh; }',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreCourseActivityComponent,
        CoreFormatTextDirective,
        CoreIconComponent,
        CoreIframeComponent,
        IonButton,
        TranslatePipe,
    ],
})
export class AddonModResourceIndexComponent extends CoreCourseModuleMainResourceComponent {
    private readonly mimetypes = inject(CoreMimetypeUtilsProvider);
    private readonly pages = inject(CoreCoursePackagePages);
    private readonly resources = inject(AddonModResourceProvider);
    readonly component = this.resources.records.component;

    protected readonly mode = signal<'page' | 'embedded' | 'file' | undefined>(undefined);
    protected readonly src = signal('');
    protected readonly html = signal('');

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
        const [record] = await Promise.all([
            this.resources.records.get(this.courseId(), module.id, { siteId: this.siteId }).catch(() => undefined),
            this.loadModuleContents(module, refresh),
        ]);
        if (!module.contents?.length) {
            throw CoreWSError.refused(this.translate.instant('core.filenotfound'));
        }
        this.description.set(record?.intro ?? module.description ?? '');
        this.dataRetrieved.emit(record ?? module);

        if (this.resources.isDisplayedInIframe(module)) {
            await this.showPage(refresh);

            return;
        }
        const canEmbed = [CoreConstants.RESOURCELIB_DISPLAY_AUTO, CoreConstants.RESOURCELIB_DISPLAY_EMBED].includes(
            Number(record?.display ?? -1),
        );
        this.html.set(canEmbed ? await this.getEmbeddedHtml() : '');
        this.mode.set(this.html() ? 'embedded' : 'file');
    }

    protected async open(): Promise<void> {
        const module = this.module()!;
        const loading = this.domUtils.showModalLoading();
        try {
            await this.courseHelper.downloadModuleAndOpenFile(
                module,
                this.courseId(),
                this.component,
                module.id,
                module.contents,
                this.siteId,
            );
        } catch (error) {
            this.screen.showError(error, 'addon.mod_resource.errorwhileloadingthecontent');
        } finally {
            void loading.dismiss();
        }
    }

    private async showPage(refresh: boolean): Promise<void> {
        const { failed, error } = await this.downloadResourceIfNeeded(refresh, true);
        const module = this.module()!;
        const { filename = '', filepath } = module.contents![0];
        const address = await this.pages.getAddress(module, (filepath ?? '') + filename, this.siteId).catch(() => {
            throw error ?? CoreWSError.refused(this.translate.instant('core.filenotfound'));
        });
        this.src.set(address);
        this.mode.set('page');
        this.warning.set(failed ? this.textUtils.escapeHTML(this.getErrorDownloadingSomeFilesMessage(error)) : '');
    }

    private async getEmbeddedHtml(): Promise<string> {
        const module = this.module()!;
        const [file] = module.contents!;
        if (!this.mimetypes.canBeEmbedded(this.mimetypes.getFileExtension(file.filename ?? ''))) {
            return '';
        }
        const { path } = await this.courseHelper.downloadModuleWithMainFileIfNeeded(
            module,
            this.courseId(),
            this.component,
            module.id,
            module.contents,
            this.siteId,
        );

        return this.mimetypes.getEmbeddedHtml(file, path);
    }
}
