import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreCourseModuleMainActivityComponent } from '@core/activity/classes/module-main-activity-component';
import { CoreCourseActivityComponent } from '@core/activity/components/activity/activity';
import { CoreCourseOpenerComponent } from '@core/activity/components/opener/opener';
import { CoreNamePipe } from '@pipes/name';

import { AddonModLtiLti, AddonModLtiProvider } from '../../providers/lti';
import { AddonModLtiHelperProvider } from '../../providers/lti-helper';

/** The door to a tool that is somewhere else. */
@Component({
    selector: 'addon-mod-lti-index',
    template: `
        <core-course-activity [screen]="this" [showDescription]="!!activity()?.showdescriptionlaunch">
            <core-course-opener
                image="assets/img/mod/lti.svg"
                [name]="activity()?.name || module()?.name | coreName"
                [details]="(isOnline() ? 'addon.mod_lti.opensinbrowser' : 'core.networkerroriframemsg') | translate"
                [disabled]="!isOnline()"
                [label]="'addon.mod_lti.launchactivity' | translate"
                icon="open-outline"
                (open)="launch()"
            />
        </core-course-activity>
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreCourseActivityComponent, CoreCourseOpenerComponent, CoreNamePipe, TranslatePipe],
})
export class AddonModLtiIndexComponent extends CoreCourseModuleMainActivityComponent<AddonModLtiLti> {
    protected override fetchContentDefaultError = 'addon.mod_lti.errorgetlti';
    protected readonly records = inject(AddonModLtiProvider).records;
    protected readonly offlineWork = undefined;

    private readonly helper = inject(AddonModLtiHelperProvider);

    protected launch(): void {
        void this.helper.getDataAndLaunch(this.courseId(), this.module()!, this.activity());
    }

    protected async loadActivity(): Promise<void> {}

    /** Who only stands at the door has not seen the tool. */
    protected override isSeen(): boolean {
        return false;
    }

    protected override async logActivityView(): Promise<void> {}
}
