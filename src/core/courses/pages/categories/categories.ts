import { ChangeDetectionStrategy, Component, inject, input, OnInit, signal } from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreRefresherComponent } from '@components/refresher/refresher';
import { NavController } from '@navigation/nav-controller';
import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreScreen } from '@navigation/screen';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreCoursesCourseListItemComponent } from '../../components/course-list-item/course-list-item';
import { CoreCoursesGrowingList, CoreCoursesListEndComponent } from '../../components/list-end/list-end';
import { CoreCoursesProvider } from '../../providers/courses';
import { CoreCoursesCatalogueCourse, CoreCoursesCategory } from '../../providers/records';

/** One level of the site's categories, with the courses of the category shown. */
@Component({
    selector: 'page-core-courses-categories',
    templateUrl: './categories.html',
    styleUrl: './categories.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreBackButtonComponent,
        CoreCoursesCourseListItemComponent,
        CoreCoursesListEndComponent,
        CoreEmptyBoxComponent,
        CoreFormatTextDirective,
        CoreIconComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreRefresherComponent,
        IonBadge,
        IonButtons,
        IonContent,
        IonHeader,
        IonItem,
        IonItemDivider,
        IonLabel,
        IonList,
        IonTitle,
        IonToolbar,
        TranslatePipe,
    ],
})
export class CoreCoursesCategoriesPage implements OnInit {
    /** 0 for the top. */
    readonly categoryId = input(0);

    protected readonly title = signal<string>(inject(TranslateService).instant('core.courses.categories'));
    protected readonly currentCategory = signal<CoreCoursesCategory | undefined>(undefined);
    protected readonly categories = signal<CoreCoursesCategory[]>([]);
    protected readonly courses = signal<CoreCoursesCatalogueCourse[]>([]);
    protected readonly categoriesLoaded = signal(false);
    protected readonly list = new CoreCoursesGrowingList(this.courses);

    private readonly coursesProvider = inject(CoreCoursesProvider);
    protected readonly screen = new CoreScreen();
    private readonly nav = inject(NavController);
    private readonly site = inject(CoreSitesProvider).getCurrentSite();
    private readonly utils = inject(CoreUtilsProvider);

    protected readonly searchEnabled = !this.coursesProvider.isSearchCoursesDisabledInSite();

    async ngOnInit(): Promise<void> {
        await this.fetchCategories();
        this.categoriesLoaded.set(true);
    }

    protected async fetchCategories(): Promise<void> {
        const categoryId = this.categoryId();
        try {
            const categories = await this.coursesProvider.getCategories(categoryId, true, this.site?.getId());
            const current = categories.find(({ id }) => id === categoryId);
            const others = categories
                .filter((category) => category !== current)
                .sort((a, b) => a.depth - b.depth || a.sortorder - b.sortorder);
            this.currentCategory.set(current);
            this.screen.loadError.set('');
            this.categories.set(this.utils.formatTree(others, 'parent', 'id', categoryId));
            if (current) {
                this.title.set(current.name);
                await this.fetchCourses(categoryId);
            }
        } catch (error) {
            this.screen.showLoadError(error, 'core.courses.errorloadcategories', this.categories().length > 0);
        }
    }

    protected async refreshCategories(): Promise<void> {
        const siteId = this.site?.getId();
        await Promise.allSettled([
            this.coursesProvider.invalidateUserCourses(siteId),
            this.coursesProvider.invalidateCategories(this.categoryId(), true, siteId),
            this.coursesProvider.invalidateCoursesByField('category', this.categoryId(), siteId),
            this.site?.invalidateConfig(),
        ]);
        await this.fetchCategories();
    }

    protected openCategory(categoryId: number): void {
        void this.nav.push('CoreCoursesCategoriesPage', { categoryId });
    }

    private async fetchCourses(categoryId: number): Promise<void> {
        try {
            this.courses.set(await this.coursesProvider.getCoursesByField('category', categoryId, this.site?.getId()));
        } catch (error) {
            this.screen.showError(error, 'core.courses.errorloadcourses');
        }
    }
}
