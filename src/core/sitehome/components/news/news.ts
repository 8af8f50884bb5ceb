import { ChangeDetectionStrategy, Component, inject, OnInit, signal } from '@angular/core';

import { CoreCourseModuleComponent } from '@core/course/components/module/module';
import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreCourseModuleDelegate } from '@core/course/providers/module-delegate';
import { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreSitesProvider } from '@providers/sites';

import { CoreSiteHomeProvider } from '../../providers/sitehome';

/** The forum with the news of the site. Without one it takes no place. */
@Component({
    selector: 'core-sitehome-news',
    template: `
        @if (module(); as forum) {
            <core-course-module class="core-sitehome-news" [module]="forum" [courseId]="siteHomeId" />
        } @else if (isAwaited()) {
            <div></div>
        }
    `,
    styles: `
        // As high as the row, which would push those below it away from the finger.
        div {
            height: 60px;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreCourseModuleComponent],
})
export class CoreSiteHomeNewsComponent implements OnInit {
    protected readonly module = signal<CoreCourseModuleData | undefined>(undefined);
    protected readonly isAwaited = signal(true);

    private readonly courseProvider = inject(CoreCourseProvider);
    private readonly moduleDelegate = inject(CoreCourseModuleDelegate);
    private readonly site = inject(CoreSitesProvider).getCurrentSite();
    private readonly siteHomeProvider = inject(CoreSiteHomeProvider);
    protected readonly screen = new CoreContentScreen(() => this.load());

    protected readonly siteHomeId = this.site?.getSiteHomeId() ?? 1;

    ngOnInit(): Promise<void> {
        return this.load();
    }

    /** Makes old what the row tells of the forum. */
    async invalidate(): Promise<void> {
        const module = this.module();
        if (module) {
            await this.courseProvider.invalidateModule(module.id, this.site?.getId());
        }
    }

    @CoreReads()
    async load(): Promise<void> {
        if (!this.site?.getStoredConfig('newsitems') || this.site.isSettingOff('newsitems')) {
            this.isAwaited.set(false);

            return;
        }
        try {
            const forum = await this.siteHomeProvider.getNewsForum(this.siteHomeId);
            const module: CoreCourseModuleData = await this.courseProvider.getModuleBasicInfo(forum.cmid, this.site.getId());
            module.url ??= this.site.createSiteUrl('/mod/forum/view.php', { id: module.id });
            module.handlerData = this.moduleDelegate.getModuleDataFor(
                module.modname,
                module,
                this.siteHomeId,
                module.section,
                true,
            );
            this.module.set(module);
        } catch {
            // A site home without news is one without this row.
        } finally {
            this.isAwaited.set(false);
        }
    }
}
