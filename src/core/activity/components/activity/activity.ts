import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreRefusedWorkComponent } from '@components/refused-work/refused-work';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreUnsentPipe } from '@pipes/unsent';
import { CoreConstants } from '@singletons/constants';
import { readFlag } from '@singletons/flag';

import { CoreCourseModuleMainActivityComponent } from '../../classes/module-main-activity-component';
import { CoreCourseModuleScreen } from '../../classes/module-screen';
import { CoreCourseActivityMenuComponent } from '../activity-menu/activity-menu';
import { CoreCourseModuleDescriptionComponent } from '@core/course/components/module-description/module-description';

/**
 * What the screens of all activities have in common, around the content of one: its description, what waits to be sent or was
 * refused, how to download it, and what stands there while it loads, is empty, or could not be loaded.
 */
@Component({
    selector: 'core-course-activity',
    templateUrl: './activity.html',
    styleUrl: './activity.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreCourseActivityMenuComponent,
        CoreCourseModuleDescriptionComponent,
        CoreEmptyBoxComponent,
        CoreFormatTextDirective,
        CoreIconComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreRefusedWorkComponent,
        CoreUnsentPipe,
        IonSpinner,
        TranslatePipe,
    ],
})
export class CoreCourseActivityComponent {
    /** The component whose template this stands in. */
    readonly screen = input.required<CoreCourseModuleScreen>();
    readonly showDescription = input(true, { transform: readFlag });
    /** Given when there is nothing to show: says what will be here, and how it gets here. */
    readonly emptyMessage = input<string>();
    readonly emptyIcon = input<string>();
    /** Whether to say that the activity is being downloaded. Screens that show it themselves switch it off meanwhile. */
    readonly showDownload = input(true);

    protected readonly isDownloading = computed(() => this.screen().prefetchStatus() === CoreConstants.DOWNLOADING);

    protected readonly activity = computed(() => {
        const screen = this.screen();

        return screen instanceof CoreCourseModuleMainActivityComponent ? screen : undefined;
    });
}
