import { ChangeDetectionStrategy, Component, inject, signal } from '@angular/core';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonList } from '@ionic/angular/ion-list';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreInfiniteLoadingComponent } from '@components/infinite-loading/infinite-loading';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreSearchBoxComponent } from '@core/search/components/search-box/search-box';
import { CoreScreen } from '@navigation/screen';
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
        CoreBackButtonComponent,
        CoreCoursesCourseListItemComponent,
        CoreEmptyBoxComponent,
        CoreInfiniteLoadingComponent,
        CoreLoadErrorComponent,
        CoreSearchBoxComponent,
        IonButtons,
        IonContent,
        IonHeader,
        IonList,
        IonTitle,
        IonToolbar,
        TranslatePipe,
    ],
})
export class CoreCoursesSearchPage {
    protected readonly currentSearch = signal('');
    protected readonly total = signal(0);
    /** What was found so far; absent when nothing was searched yet. */
    protected readonly courses = signal<CoreCoursesCatalogueCourse[] | undefined>(undefined);
    protected readonly canLoadMore = signal(false);
    protected readonly loadMoreError = signal(false);

    private readonly coursesProvider = inject(CoreCoursesProvider);
    protected readonly screen = new CoreScreen();
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    /** The page to read next, from 0. */
    private page = 0;
    /** Tells the answers to an earlier search from those to the current one. */
    private searches = 0;

    protected async search(text: string): Promise<void> {
        this.clearSearch();
        this.currentSearch.set(text);
        const loading = this.domUtils.showModalLoading('core.searching', true);
        await this.searchCourses();
        loading.dismiss();
    }

    protected clearSearch(): void {
        this.searches++;
        this.currentSearch.set('');
        this.courses.set(undefined);
        this.screen.loadError.set('');
        this.canLoadMore.set(false);
        this.loadMoreError.set(false);
        this.total.set(0);
        this.page = 0;
    }

    protected async loadMoreResults(infiniteComplete?: () => void): Promise<void> {
        await this.searchCourses();
        infiniteComplete?.();
    }

    /** Reads the next page. Never fails: what went wrong is shown, and the same page can be asked for again. */
    private async searchCourses(): Promise<void> {
        const search = this.searches;
        this.screen.loadError.set('');
        this.loadMoreError.set(false);
        try {
            const { courses, total } = await this.coursesProvider.search(this.currentSearch(), this.page, undefined, this.siteId);
            if (search !== this.searches) {
                return;
            }
            const all = this.page ? [...(this.courses() ?? []), ...courses] : courses;
            this.courses.set(all);
            this.total.set(total);
            this.page++;
            // A site may count courses that it does not send; an empty page is the last one.
            this.canLoadMore.set(courses.length > 0 && all.length < total);
        } catch (error) {
            if (search === this.searches) {
                this.loadMoreError.set(true);
                this.screen.showLoadError(error, 'core.courses.errorsearching', !!this.courses());
            }
        }
    }
}
