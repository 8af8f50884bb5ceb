import { ChangeDetectionStrategy, Component, inject, input, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreBlockBaseComponent } from '@core/block/classes/base-block-component';
import { CoreCourseModuleComponent } from '@core/course/components/module/module';
import { CoreCourseModulePrefetchDelegate } from '@core/course/downloads/module-prefetch-delegate';
import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreCourseShownModules } from '@core/course/providers/shown-modules';
import type { CoreCourseSection } from '@core/course/providers/records';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreSitesProvider } from '@providers/sites';
import { readFlag } from '@singletons/flag';

/** What the site offers on all its pages: the activities of the first section of its home. The home itself shows the next one. */
@Component({
    selector: 'addon-block-sitemainmenu',
    template: `
        <h2 class="core-block-title">{{ title() | translate }}</h2>
        <core-loading [hideUntil]="loaded()">
            @if (screen.loadError()) {
                <core-load-error [message]="screen.loadError()" inline (retry)="$event(refreshContent())" />
            }
            @if (section(); as section) {
                @if (section.summary) {
                    <core-format-text
                        class="addon-main-menu-summary"
                        [text]="section.summary"
                        contextLevel="course"
                        [contextInstanceId]="siteHomeId"
                    />
                }
                @for (module of section.modules; track module.id) {
                    <core-course-module
                        [module]="module"
                        [courseId]="siteHomeId"
                        [downloadEnabled]="downloadEnabled()"
                        [section]="section"
                    />
                }
            }
        </core-loading>
    `,
    styles: `
        :host {
            display: block;
            max-width: calc(var(--core-page-width) + 2 * var(--core-space-4));
            margin-inline: auto;
        }

        .addon-main-menu-summary {
            padding: 0 var(--core-space-4) var(--core-space-4);
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreCourseModuleComponent, CoreFormatTextDirective, CoreLoadErrorComponent, CoreLoadingComponent, TranslatePipe],
})
export class AddonBlockSiteMainMenuComponent extends CoreBlockBaseComponent {
    /** Whether the page offers downloads. */
    readonly downloadEnabled = input(false, { transform: readFlag });

    protected readonly section = signal<CoreCourseSection | undefined>(undefined);
    protected readonly siteHomeId = inject(CoreSitesProvider).getCurrentSite()?.getSiteHomeId() ?? 1;

    private readonly shownModules = inject(CoreCourseShownModules);
    private readonly courseProvider = inject(CoreCourseProvider);
    private readonly prefetchDelegate = inject(CoreCourseModulePrefetchDelegate);

    constructor() {
        super('AddonBlockSiteMainMenuComponent');
        this.fetchContentDefaultError = 'Error getting main menu data.';
    }

    override async invalidateContent(): Promise<void> {
        const modules = this.section()?.modules;
        await Promise.all([
            this.courseProvider.invalidateSections(this.siteHomeId),
            modules?.length ? this.prefetchDelegate.invalidateModules(modules, this.siteHomeId) : undefined,
        ]);
    }

    protected override showLoadError(error: unknown): void {
        this.screen.showLoadError(error, this.fetchContentDefaultError, !!this.section());
    }

    protected override async fetchContent(): Promise<void> {
        const sections = await this.courseProvider.getSections(this.siteHomeId, false, true);
        const section = sections.find((candidate) => candidate.section === 0);
        if (section) {
            this.shownModules.addHandlerData([section], this.siteHomeId, undefined, undefined, true);
        }
        this.screen.loadError.set('');
        this.section.set(section);
    }
}
