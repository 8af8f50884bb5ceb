import { Directive, ElementRef, inject, input } from '@angular/core';

import { CoreFileTaps } from '@providers/file-taps';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import type { CoreWSExternalFile } from '@providers/ws/records';

import { CoreCourseProvider } from '../providers/course';
import { CoreCourseMainFiles } from '../opening/main-file';
import { CoreCourseModuleData } from '../providers/records';

/** Templates may write numbers as text. */
const toNumber = (value?: number | string): number | undefined => (typeof value === 'string' ? parseInt(value, 10) : value);

/** Makes an element a button that opens the main file of a module, downloaded first where needed. */
@Directive({ selector: '[core-course-download-module-main-file]', host: { '(click)': 'open($event)' } })
export class CoreCourseDownloadModuleMainFileDirective {
    readonly module = input<CoreCourseModuleData>();
    /** In place of the module. */
    readonly moduleId = input<number | string>();
    readonly courseId = input<number | string>();
    /** Under this component the module's files are stored. */
    readonly component = input<string>();
    readonly componentId = input<number | string>();
    /** Those of the module by default. The first is the main file. */
    readonly files = input<CoreWSExternalFile[]>();

    private readonly mainFiles = inject(CoreCourseMainFiles);
    private readonly courseProvider = inject(CoreCourseProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly sites = inject(CoreSitesProvider);
    private readonly taps = inject(CoreFileTaps);

    protected async open(event: Event): Promise<void> {
        const moduleId = toNumber(this.moduleId());
        if (!this.module() && !moduleId) {
            return;
        }
        event.preventDefault();
        event.stopPropagation();

        const courseId = toNumber(this.courseId());
        const siteId = this.sites.getCurrentSiteId();
        const open = async (isWaiting: () => boolean) => {
            const module =
                this.module() ??
                (await this.courseProvider.getModule(moduleId!, courseId, undefined, undefined, undefined, siteId));
            const files = {
                module,
                courseId: courseId ?? module.course ?? 0,
                component: this.component() ?? '',
                componentId: this.componentId() ?? module.id,
                // The module's own may be read anew on the way.
                files: this.files() === module.contents ? undefined : this.files(),
                siteId,
            };
            await this.mainFiles.downloadAndOpen(files, isWaiting);
        };
        try {
            await this.taps.open(open, this.element);
        } catch (error) {
            void this.domUtils.showErrorModalDefault(error, 'core.errordownloading', true);
        }
    }
}
