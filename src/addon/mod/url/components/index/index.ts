import { ChangeDetectionStrategy, Component, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';
import { CoreCourseModuleMainResourceComponent } from '@core/course/classes/module-main-resource-component';
import { CoreCourseActivityComponent } from '@core/course/components/activity/activity';
import { CoreWSError } from '@providers/ws';

import { AddonModUrlProvider } from '../../providers/url';

/** A link, and where it leads. */
@Component({
    selector: 'addon-mod-url-index',
    templateUrl: './index.html',
    styles: '.addon-mod-url-address { overflow-wrap: anywhere; }',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreCourseActivityComponent, CoreIconComponent, IonButton, TranslatePipe],
})
export class AddonModUrlIndexComponent extends CoreCourseModuleMainResourceComponent {
    private readonly urls = inject(AddonModUrlProvider);
    readonly component = this.urls.records.component;
    protected readonly url = signal('');

    protected override logActivityView(id: number, name: string): Promise<void> {
        return this.urls.logView(id, name, this.siteId);
    }

    protected override invalidateContent(): Promise<unknown> {
        return this.utils.allPromises([
            this.urls.records.invalidate(this.courseId(), this.siteId),
            this.courseProvider.invalidateModule(this.module()!.id, this.siteId, 'url'),
        ]);
    }

    protected override async fetchContent(refresh = false): Promise<void> {
        const module = this.module()!;
        const [record] = await Promise.all([
            this.urls.records.get(this.courseId(), module.id, { siteId: this.siteId }).catch(() => undefined),
            this.loadModuleContents(module, refresh),
        ]);
        const address = module.contents?.[0]?.fileurl ?? '';
        // An author may write any scheme, and some run in the app.
        if (!/^https?:\/\//i.test(address)) {
            throw CoreWSError.refused(this.translate.instant('core.filenotfound'));
        }
        this.url.set(address);
        this.description.set(record?.intro ?? module.description ?? '');
        this.dataRetrieved.emit(record ?? module);
    }

    protected async open(): Promise<void> {
        const loading = this.domUtils.showModalLoading();
        try {
            if (!(await this.linkHelper.handleLink(this.url(), undefined, undefined, true, true))) {
                const site = await this.sitesProvider.getSite(this.siteId);
                await site.openInBrowserWithAutoLoginIfSameSite(this.url());
            }
        } catch (error) {
            this.screen.showError(error, 'core.course.errorgetmodule');
        } finally {
            void loading.dismiss();
        }
    }
}
