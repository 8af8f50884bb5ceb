import { ChangeDetectionStrategy, Component, inject, input, OnInit, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreHeaderComponent } from '@components/header/header';
import { CoreRefresherComponent } from '@components/refresher/refresher';
import { NavController } from '@navigation/nav-controller';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreCourseNavigation } from '@core/course/opening/navigation';
import { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreCoursesProvider } from '@core/courses/providers/courses';
import { CoreSitesProvider } from '@providers/sites';

import { CoreSiteHomeIndexComponent } from '../../components/index/index';

/** The site home as a page of its own. */
@Component({
    selector: 'page-core-sitehome-index',
    templateUrl: './index.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreHeaderComponent,
        CoreIconComponent,
        CoreRefresherComponent,
        CoreSiteHomeIndexComponent,
        IonButton,
        IonContent,
        TranslatePipe,
    ],
})
export class CoreSiteHomeIndexPage implements OnInit {
    /** An activity of the site home to open at once. */
    readonly module = input<CoreCourseModuleData>();
    readonly sectionId = input<number>();
    /** Parameters for the page of that activity. */
    readonly modParams = input<Record<string, unknown>>();

    private readonly courseNavigation = inject(CoreCourseNavigation);
    private readonly courses = inject(CoreCoursesProvider);
    private readonly nav = inject(NavController);
    private readonly site = inject(CoreSitesProvider).getCurrentSite();

    protected readonly siteName = signal(this.site?.getSiteName() ?? '');
    protected readonly searchEnabled = !this.courses.isSearchCoursesDisabledInSite();

    ngOnInit(): void {
        const module = this.module();
        if (module && this.site) {
            this.courseNavigation.openModule(this.nav, module, this.site.getSiteHomeId(), this.sectionId(), this.modParams());
        }
    }

    protected openSearch(): void {
        void this.nav.push('CoreCoursesSearchPage');
    }
}
