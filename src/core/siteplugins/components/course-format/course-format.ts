import { ChangeDetectionStrategy, Component, computed, inject, input, output, untracked, viewChild } from '@angular/core';

import { CoreCourseFormatDelegate } from '@core/course/providers/format-delegate';
import type { CoreCourseModuleCompletionData, CoreCourseSection } from '@core/course/providers/records';
import type { CoreCoursesAnyCourse } from '@core/courses/providers/records';
import { readFlag } from '@singletons/flag';

import { CoreSitePluginsProvider } from '../../providers/siteplugins';
import { CoreSitePluginsPluginContentComponent } from '../plugin-content/plugin-content';

/** The contents of a course in a format that a plug-in brings. */
@Component({
    selector: 'core-site-plugins-course-format',
    template: `
        @if (handler(); as shown) {
            <core-site-plugins-plugin-content
                [component]="shown.plugin.component"
                [method]="shown.handlerSchema.method"
                [args]="args()"
                [initResult]="shown.initResult"
                [data]="data()"
            />
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreSitePluginsPluginContentComponent],
})
export class CoreSitePluginsCourseFormatComponent {
    readonly course = input<CoreCoursesAnyCourse>();
    readonly sections = input<CoreCourseSection[]>();
    /** Whether the page offers downloads. */
    readonly downloadEnabled = input(false, { transform: readFlag });
    readonly initialSectionId = input<number>();
    readonly initialSectionNumber = input<number>();
    readonly moduleId = input<number>();
    /** What the page shows courses with: templates may use it too. */
    readonly coreCourseFormatComponent = input<object>();
    readonly completionChanged = output<CoreCourseModuleCompletionData>();

    protected readonly handler = computed(() =>
        this.sitePlugins.getSitePluginHandler(this.formats.getHandlerName(this.course()?.format ?? '')),
    );
    /** The switch for downloads only changes what the template shows. */
    protected readonly args = computed(() => ({
        courseid: this.courseId(),
        downloadenabled: untracked(this.downloadEnabled),
    }));
    protected readonly data = computed(() => ({
        course: this.course(),
        sections: this.sections(),
        downloadEnabled: this.downloadEnabled(),
        initialSectionId: this.initialSectionId(),
        initialSectionNumber: this.initialSectionNumber(),
        moduleId: this.moduleId(),
        completionChanged: this.completionChanged,
        coreCourseFormatComponent: this.coreCourseFormatComponent(),
    }));

    private readonly content = viewChild(CoreSitePluginsPluginContentComponent);
    private readonly courseId = computed(() => this.course()?.id);
    private readonly formats = inject(CoreCourseFormatDelegate);
    private readonly sitePlugins = inject(CoreSitePluginsProvider);

    /** Called by the page, which ends its refresher itself. */
    async doRefresh(_refresher?: unknown, _done?: () => void, afterCompletionChange?: boolean): Promise<void> {
        await this.content()?.refreshContent(afterCompletionChange);
    }
}
