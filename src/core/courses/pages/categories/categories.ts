import { ChangeDetectionStrategy, Component, computed, inject, input, OnInit, signal } from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreIconComponent } from '@components/icon/icon';
import { CorePageComponent } from '@components/page/page';
import { CoreFormatTextDirective } from '@directives/format-text';
import { NavController } from '@navigation/nav-controller';
import { CorePageContent } from '@navigation/page-content';
import { CoreScreen } from '@navigation/screen';
import { CoreHasContentPipe } from '@pipes/has-content';
import { CoreNamePipe } from '@pipes/name';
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
        CoreHasContentPipe,
        CoreNamePipe,
        CoreCoursesCourseListItemComponent,
        CoreCoursesListEndComponent,
        CoreEmptyBoxComponent,
        CoreFormatTextDirective,
        CoreIconComponent,
        CorePageComponent,
        IonBadge,
        IonItem,
        IonItemDivider,
        IonLabel,
        IonList,
        TranslatePipe,
    ],
})
export class CoreCoursesCategoriesPage implements OnInit {
    /** 0 for the top. */
    readonly categoryId = input(0);

    protected readonly content = new CorePageContent(
        () => this.read(),
        'core.courses.errorloadcategories',
        () => this.invalidate(),
    );
    protected readonly title = signal<string>(inject(TranslateService).instant('core.courses.categories'));
    protected readonly currentCategory = signal<CoreCoursesCategory | undefined>(undefined);
    protected readonly categories = computed(() => this.content.value() ?? []);
    protected readonly courses = signal<CoreCoursesCatalogueCourse[]>([]);
    protected readonly list = new CoreCoursesGrowingList(this.courses);

    private readonly coursesProvider = inject(CoreCoursesProvider);
    private readonly screen = new CoreScreen();
    private readonly nav = inject(NavController);
    private readonly site = inject(CoreSitesProvider).getCurrentSite();
    private readonly utils = inject(CoreUtilsProvider);

    protected readonly searchEnabled = !this.coursesProvider.isSearchCoursesDisabledInSite();

    async ngOnInit(): Promise<void> {
        await this.content.load();
    }

    protected openCategory(categoryId: number): void {
        void this.nav.push('CoreCoursesCategoriesPage', { categoryId });
    }

    private async read(): Promise<CoreCoursesCategory[]> {
        const categoryId = this.categoryId();
        const categories = await this.coursesProvider.getCategories(categoryId, true, this.site?.getId());
        const current = categories.find(({ id }) => id === categoryId);
        const others = categories
            .filter((category) => category !== current)
            .sort((a, b) => a.depth - b.depth || a.sortorder - b.sortorder);
        this.currentCategory.set(current);
        if (current) {
            this.title.set(current.name);
            await this.fetchCourses(categoryId);
        }

        return this.utils.formatTree(others, 'parent', 'id', categoryId);
    }

    private invalidate(): Promise<unknown> {
        const siteId = this.site?.getId();

        return Promise.allSettled([
            this.coursesProvider.invalidateUserCourses(siteId),
            this.coursesProvider.invalidateCategories(this.categoryId(), true, siteId),
            this.coursesProvider.invalidateCoursesByField('category', this.categoryId(), siteId),
            this.site?.invalidateConfig(),
        ]);
    }

    private async fetchCourses(categoryId: number): Promise<void> {
        try {
            this.courses.set(await this.coursesProvider.getCoursesByField('category', categoryId, this.site?.getId()));
        } catch (error) {
            this.screen.showError(error, 'core.courses.errorloadcourses');
        }
    }
}
