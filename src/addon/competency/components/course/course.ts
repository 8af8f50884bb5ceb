import { ChangeDetectionStrategy, Component, computed, inject, input, OnInit, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreContentComponent } from '@components/content/content';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { NavController } from '@navigation/nav-controller';
import { CorePageContent } from '@navigation/page-content';
import { CoreAppProvider } from '@providers/app';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { toId } from '@singletons/to-id';

import { AddonCompetencyProvider } from '../../providers/competency';
import { AddonCompetencyHelperProvider, AddonCompetencyProfile } from '../../providers/competency-helper';
import { AddonCompetencyCounts, AddonCompetencyCoursePageData } from '../../providers/records';
import { AddonCompetencyHeadComponent } from '../head/head';
import { AddonCompetencyListComponent } from '../list/list';

/** What one learns to do in a course, and how far a person is. */
@Component({
    selector: 'addon-competency-course',
    templateUrl: './course.html',
    // The page or tab around it gives the content its height.
    styles: ':host { display: contents; }',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        AddonCompetencyHeadComponent,
        AddonCompetencyListComponent,
        CoreContentComponent,
        CoreEmptyBoxComponent,
        TranslatePipe,
    ],
})
export class AddonCompetencyCourseComponent implements OnInit {
    readonly courseId = input.required({ transform: Number });
    /** The current user without one. */
    readonly userId = input(undefined, { transform: toId });

    protected readonly content = new CorePageContent(
        () => this.readCompetencies(),
        'addon.competency.errorcoursecompetencies',
        () => this.provider.invalidateCourseCompetencies(this.courseId(), this.userId(), this.siteId),
    );
    /** Whose ratings are shown, if they are not one's own. */
    protected readonly user = signal<AddonCompetencyProfile | false | undefined>(undefined);
    /** Counted here, since the site counts only one's own. */
    protected readonly counts = computed((): AddonCompetencyCounts => {
        const ratings = (this.content.value()?.competencies ?? []).flatMap(
            ({ usercompetencycourse }) => usercompetencycourse ?? [],
        );

        return {
            competencycount: ratings.length,
            proficientcompetencycount: ratings.filter(({ proficiency }) => proficiency).length,
        };
    });

    private readonly app = inject(CoreAppProvider);
    private readonly helper = inject(AddonCompetencyHelperProvider);
    private readonly nav = inject(NavController);
    private readonly provider = inject(AddonCompetencyProvider);
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly utils = inject(CoreUtilsProvider);

    ngOnInit(): Promise<void> {
        return this.content.load();
    }

    protected openCompetency(competencyId: number): void {
        const page = this.app.isWide() ? 'AddonCompetencyCompetenciesPage' : 'AddonCompetencyCompetencyPage';
        void this.nav.push(page, { competencyId, courseId: this.courseId(), userId: this.userId() });
    }

    private async readCompetencies(): Promise<AddonCompetencyCoursePageData> {
        const course = await this.provider.getCourseCompetencies(this.courseId(), this.userId(), this.siteId);
        void this.fetchUser();

        return course;
    }

    private async fetchUser(): Promise<void> {
        this.user.set(await this.utils.ignoreErrors(this.helper.getProfile(this.userId(), this.siteId)));
    }
}
