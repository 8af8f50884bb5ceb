import { ChangeDetectionStrategy, Component, inject, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { isShownByOption, readDisplayOptions } from '@core/activity/classes/display-options';
import { CoreCourseModuleMainResourceComponent } from '@core/activity/classes/module-main-resource-component';
import { CoreCourseActivityComponent } from '@core/activity/components/activity/activity';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreFormatDatePipe } from '@pipes/format-date';

import { AddonModPageHelperProvider } from '../../providers/page-helper';
import { AddonModPageDisplayOptions, AddonModPagePage, AddonModPageProvider } from '../../providers/page';

/** A page to read. */
@Component({
    selector: 'addon-mod-page-index',
    templateUrl: './index.html',
    styleUrl: './index.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreCourseActivityComponent, CoreFormatDatePipe, CoreFormatTextDirective, TranslatePipe],
})
export class AddonModPageIndexComponent extends CoreCourseModuleMainResourceComponent {
    readonly component = AddonModPageProvider.COMPONENT;
    protected override fetchContentDefaultError = 'addon.mod_page.errorwhileloadingthepage';

    protected readonly contents = signal<string | undefined>(undefined);
    protected readonly page = signal<AddonModPagePage | undefined>(undefined);
    protected readonly displayDescription = signal(true);
    protected readonly displayTimemodified = signal(true);

    private readonly helper = inject(AddonModPageHelperProvider);
    private readonly pages = inject(AddonModPageProvider);
    private readonly canGetPage = this.pages.isGetPageWSAvailable();

    protected override logActivityView(id: number, name: string): Promise<void> {
        return this.pages.logView(id, name, this.siteId);
    }

    protected override invalidateContent(): Promise<unknown> {
        return this.pages.invalidateContent(this.module()!.id, this.courseId(), this.siteId);
    }

    protected override async fetchContent(refresh?: boolean): Promise<void> {
        await Promise.all([this.utils.ignoreErrors(this.loadRecord()), this.loadText(refresh)]);
    }

    private async loadRecord(): Promise<void> {
        const { id } = this.module()!;
        if (!this.canGetPage) {
            const module = await this.courseProvider.getModule(id, this.courseId(), undefined, false, false, this.siteId);
            this.description.set(module.description ?? '');
            this.dataRetrieved.emit(module);

            return;
        }

        const page = await this.findRecord(this.pages.records);
        if (!page) {
            return;
        }
        const options = readDisplayOptions<AddonModPageDisplayOptions>(page.displayoptions);
        this.page.set(page);
        this.description.set(page.intro ?? '');
        this.displayDescription.set(isShownByOption(options.printintro));
        this.displayTimemodified.set(isShownByOption(options.printlastmodified));
        this.dataRetrieved.emit(page);
    }

    /** The text can be read, also anew, while pictures and films are on their way, and while the site is asked whether it has changed. */
    private async loadText(refresh?: boolean): Promise<void> {
        const download = this.downloadResourceIfNeeded(refresh).then(async (result) => {
            await this.showText();
            this.warnOfMissingFiles(result);
        });
        const isAwaited = refresh || this.contents() === undefined;

        return isAwaited ? Promise.any([this.showTextFirst(refresh), download]).catch(() => download) : download;
    }

    private async showTextFirst(refresh = false): Promise<void> {
        await this.loadModuleContents(this.module()!, refresh && this.appProvider.isOnline());
        await this.showText();
    }

    private async showText(): Promise<void> {
        const { contents, id } = this.module()!;
        this.contents.set(await this.helper.getPageHtml(contents, id, this.siteId));
    }
}
