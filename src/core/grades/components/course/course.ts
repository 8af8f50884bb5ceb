import { NgTemplateOutlet } from '@angular/common';
import {
    afterNextRender,
    ChangeDetectionStrategy,
    Component,
    computed,
    DestroyRef,
    ElementRef,
    inject,
    input,
    OnInit,
    signal,
} from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { keepSameEntries } from '@classes/same-entries';
import { CoreContentComponent } from '@components/content/content';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreLongListComponent } from '@components/long-list/long-list';
import { CoreSplitViewComponent } from '@components/split-view/split-view';
import { CoreUserHeadingComponent } from '@core/user/components/heading/heading';
import { CoreExternalContentDirective } from '@directives/external-content';
import { CoreFormatTextDirective } from '@directives/format-text';
import { NavController } from '@navigation/nav-controller';
import { toPageState } from '@navigation/page-content';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreAppProvider } from '@providers/app';
import { CoreSitesProvider } from '@providers/sites';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreGradesProvider } from '../../providers/grades';
import { CoreGradesHelperProvider } from '../../providers/grades-helper';
import { CoreGradesFormattedTable } from '../../providers/records';
import { CoreGradesItemIconComponent } from '../item-icon/item-icon';
import { layOutColumns } from './columns';
import { toShownRows } from './report';

/** The grades of one user in one course, as a table. */
@Component({
    selector: 'core-grades-course',
    templateUrl: './course.html',
    styleUrl: './course.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreContentComponent,
        CoreEmptyBoxComponent,
        CoreExternalContentDirective,
        CoreFormatTextDirective,
        CoreGradesItemIconComponent,
        CoreIconComponent,
        CoreLongListComponent,
        CoreUserHeadingComponent,
        NgTemplateOutlet,
        TranslatePipe,
    ],
})
export class CoreGradesCourseComponent implements OnInit {
    readonly courseId = input.required<number>();
    /** The current user when absent. */
    readonly userId = input<number>();
    /** An item to open at once. */
    readonly gradeId = input<number>();

    readonly gradesLoaded = signal(false);
    readonly gradesTable = signal<CoreGradesFormattedTable | undefined>(undefined);

    protected readonly id = computed(() => Number(this.courseId()));
    protected readonly openedId = signal<number | undefined>(undefined);
    protected readonly columns = computed(() => {
        const getHeading = (name: string): string => this.translate.instant(`core.grades.${name}`);

        return layOutColumns(this.gradesTable()?.columns ?? [], this.rows(), getHeading, this.width() ?? 0);
    });
    protected readonly shownColumns = computed(() => new Set(this.columns().map(({ name }) => name)));
    protected readonly rows = keepSameEntries(() => {
        const table = this.gradesTable();

        return table ? toShownRows(table, this.textUtils) : [];
    });

    private readonly app = inject(CoreAppProvider);
    private readonly grades = inject(CoreGradesProvider);
    private readonly gradesHelper = inject(CoreGradesHelperProvider);
    private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly nav = inject(NavController);
    protected readonly screen = new CoreContentScreen(() => this.fetchData());
    protected readonly content = toPageState(this.screen, this.gradesLoaded, () => this.refreshGrades());
    private readonly sites = inject(CoreSitesProvider);
    private readonly siteId = this.sites.getCurrentSiteId();
    private readonly splitView = inject(CoreSplitViewComponent, { optional: true });
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly utils = inject(CoreUtilsProvider);
    /** In heights of a letter; absent until it is known, which may be after the grades are. */
    private readonly width = signal<number | undefined>(undefined);
    /** Whether one of the grades covers the table. It comes from the same answer. */
    private isAtGrade = false;

    constructor() {
        const destroyRef = inject(DestroyRef);
        afterNextRender(() => {
            const content = this.host.querySelector('ion-content')!;
            const observer = new ResizeObserver(([{ contentRect }]) => {
                // It has none below other pages, and in a tab that is not selected.
                if (contentRect.width && this.width() === 0 && this.gradesLoaded()) {
                    void this.comeBack();
                }
                this.width.set(contentRect.width / parseFloat(getComputedStyle(document.documentElement).fontSize));
            });
            observer.observe(content);
            destroyRef.onDestroy(() => observer.disconnect());
        });
    }

    async ngOnInit(): Promise<void> {
        await this.fetchData();
        this.gradesLoaded.set(true);
        this.gotoGrade(this.gradeId());
        if (!this.gradeId()) {
            // People come because they have heard of a new one. Whoever has chosen one comes from this very table.
            void this.screen.renewOld(['gradereport_user_get_grades_table']);
        }
        await this.utils.ignoreErrors(this.grades.logCourseGradesView(this.id(), this.userId(), undefined, this.siteId));
    }

    /** Never fails: what went wrong is shown. */
    @CoreReads()
    async fetchData(refresh = false): Promise<void> {
        if (refresh) {
            await this.utils.ignoreErrors(this.grades.invalidateCourseGradesData(this.id(), this.userId(), this.siteId));
        }
        try {
            const table = await this.grades.getCourseGradesTable(this.id(), this.userId(), this.siteId);
            this.gradesTable.set(this.gradesHelper.formatGradesTable(table));
            this.screen.loadError.set('');
        } catch (error) {
            this.screen.showLoadError(error, 'core.grades.errorloadinggrades', !!this.gradesTable());
        }
    }

    async refreshGrades(): Promise<void> {
        await this.fetchData(true);
    }

    /** Opens an item beside the table where there is room, else above it. */
    gotoGrade(gradeId?: number): void {
        if (!gradeId || this.screen.isGone) {
            return;
        }
        this.openedId.set(Number(gradeId));
        this.isAtGrade = !this.app.isWide();
        const params = { courseId: this.id(), userId: this.userId(), gradeId: Number(gradeId) };
        const masterNav = this.splitView?.getMasterNav();
        if (this.splitView && masterNav === this.nav) {
            void this.splitView.push('CoreGradesGradePage', params);
        } else if (masterNav) {
            // The table is itself what was chosen from a list, such as that of all courses.
            void masterNav.push('CoreGradesCourseSplitPage', params);
        } else {
            void this.nav.push(this.app.isWide() ? 'CoreGradesCourseSplitPage' : 'CoreGradesGradePage', params);
        }
    }

    /** From an activity, for one: people may have seen a grade there that the table lacks. */
    private async comeBack(): Promise<void> {
        if (!this.isAtGrade) {
            await this.sites.getCurrentSite()?.invalidateOlder(this.screen.reader.getAsked(), 0);
        }
        this.isAtGrade = false;
        await this.screen.renew();
    }
}
