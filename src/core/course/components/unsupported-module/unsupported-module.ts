import { ChangeDetectionStrategy, Component, computed, inject, input, OnInit, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';
import { CoreLinkDirective } from '@directives/link';
import { CoreSitesProvider } from '@providers/sites';

import { CoreCourseModuleDelegate } from '../../providers/module-delegate';
import { CoreCourseModuleData } from '../../providers/records';
import { CoreCourseModuleDescriptionComponent } from '../module-description/module-description';

/** Says why the app cannot show an activity, and leads to it in the browser. */
@Component({
    selector: 'core-course-unsupported-module',
    templateUrl: './unsupported-module.html',
    styleUrl: './unsupported-module.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreCourseModuleDescriptionComponent, CoreIconComponent, CoreLinkDirective, IonButton, TranslatePipe],
})
export class CoreCourseUnsupportedModuleComponent implements OnInit {
    readonly courseId = input<number>();
    readonly module = input<CoreCourseModuleData>();

    protected readonly isDisabledInSite = signal(false);
    protected readonly isSupportedByTheApp = signal(false);
    protected readonly reason = computed(() => {
        if (this.isDisabledInSite()) {
            return { heading: 'core.uhoh', message: 'core.course.activitydisabled', askAdmin: true };
        }

        if (this.isSupportedByTheApp()) {
            return this.sites.getCurrentSite()?.canDownloadFiles() === false
                ? { heading: 'core.uhoh', message: 'core.cannotdownloadfiles', askAdmin: false }
                : { heading: 'core.whoops', message: 'core.course.activitynotyetviewablesiteupgradeneeded', askAdmin: false };
        }

        return { heading: 'core.uhoh', message: 'core.course.activitynotyetviewableremoteaddon', askAdmin: true };
    });

    private readonly moduleDelegate = inject(CoreCourseModuleDelegate);
    private readonly sites = inject(CoreSitesProvider);

    ngOnInit(): void {
        const modname = this.module()?.modname ?? '';
        this.isDisabledInSite.set(this.moduleDelegate.isModuleDisabledInSite(modname));
        this.isSupportedByTheApp.set(this.moduleDelegate.hasHandler(modname));
    }
}
