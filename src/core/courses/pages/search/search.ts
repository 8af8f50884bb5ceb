import { ChangeDetectionStrategy, Component, inject, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';

import type { CoreListPart, CoreListPlace } from '@classes/paged-list';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreHeaderComponent } from '@components/header/header';
import { CoreInfiniteLoadingComponent } from '@components/infinite-loading/infinite-loading';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreSearchBoxComponent } from '@core/search/components/search-box/search-box';
import { CoreListContent } from '@navigation/list-content';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

import { CoreCoursesCourseListItemComponent } from '../../components/course-list-item/course-list-item';
import { CoreCoursesProvider } from '../../providers/courses';
import { CoreCoursesCatalogueCourse } from '../../providers/records';

/** Finds courses of the site by what their name and description say. */
@Component({
    selector: 'page-core-courses-search',
    templateUrl: './search.html',
    styleUrl: './search.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreCoursesCourseListItemComponent,
        CoreEmptyBoxComponent,
        CoreHeaderComponent,
        CoreInfiniteLoadingComponent,
        CoreLoadErrorComponent,
        CoreSearchBoxComponent,
        IonContent,
        IonList,
        TranslatePipe,
    ],
})
export class CoreCoursesSearchPage {
    protected readonly currentSearch = signal('');
    protected readonly total = signal(0);
    protected readonly courses = new CoreListContent<CoreCoursesCatalogueCourse>(
        (place) => this.read(place),
        ({ id }) => id,
        'core.courses.errorsearching',
    );

    private readonly coursesProvider = inject(CoreCoursesProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();

    protected async search(text: string): Promise<void> {
        this.clearSearch();
        this.currentSearch.set(text);
        const loading = this.domUtils.showModalLoading('core.searching', true);
        await this.courses.load();
        loading.dismiss();
    }

    protected clearSearch(): void {
        this.currentSearch.set('');
        this.courses.reset();
    }

    private async read({ page, from }: CoreListPlace): Promise<CoreListPart<CoreCoursesCatalogueCourse>> {
        const search = this.currentSearch();
        const { courses, total } = await this.coursesProvider.search(search, page, undefined, this.siteId);
        if (search === this.currentSearch()) {
            this.total.set(total);
        }

        return { entries: courses, canLoadMore: from + courses.length < total };
    }
}
