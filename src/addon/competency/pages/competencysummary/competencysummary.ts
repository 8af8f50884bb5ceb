import { ChangeDetectionStrategy, Component, inject, input, OnInit, signal } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { IonCardContent } from '@ionic/angular/ion-card-content';
import { TranslatePipe } from '@ngx-translate/core';

import { injectOpeningNav } from '@components/split-view/split-view-ref';
import { CorePageComponent } from '@components/page/page';
import { CorePageContent } from '@navigation/page-content';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreNamePipe } from '@pipes/name';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { toId } from '@singletons/to-id';

import { AddonCompetencyProvider } from '../../providers/competency';
import { AddonCompetencySummary } from '../../providers/records';

/** What a competency is, and where it belongs. */
@Component({
    selector: 'page-addon-competency-competencysummary',
    templateUrl: './competencysummary.html',
    styleUrl: './competencysummary.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreNamePipe, CorePageComponent, CoreFormatTextDirective, IonCard, IonCardContent, TranslatePipe],
})
export class AddonCompetencyCompetencySummaryPage implements OnInit {
    readonly competencyId = input(undefined, { transform: toId });
    /** The context of the texts; the person's own without one. */
    readonly contextLevel = input<string>();
    readonly contextInstanceId = input(undefined, { transform: toId });

    protected readonly content = new CorePageContent(
        () => this.read(),
        'addon.competency.errorcompetencysummary',
        () => this.competencies.invalidateCompetencySummary(this.competencyId()!, undefined, this.siteId),
    );
    protected readonly competency = this.content.value;
    protected readonly shownContext = signal<{ level: string; instanceId: number } | undefined>(undefined);

    private readonly competencies = inject(AddonCompetencyProvider);
    private readonly getNav = injectOpeningNav();
    private readonly sites = inject(CoreSitesProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly siteId = this.sites.getCurrentSiteId();

    async ngOnInit(): Promise<void> {
        await this.content.load();
        const name = this.competency()?.competency.shortname;
        if (name !== undefined) {
            void this.utils.ignoreErrors(this.competencies.logCompetencyView(this.competencyId()!, name, this.siteId));
        }
    }

    openCompetencySummary(competencyId: number): void {
        const { level, instanceId } = this.shownContext() ?? {};
        void this.getNav()?.push('AddonCompetencyCompetencySummaryPage', {
            competencyId,
            contextLevel: level,
            contextInstanceId: instanceId,
        });
    }

    private async read(): Promise<AddonCompetencySummary> {
        const { competency, usercompetency } = await this.competencies.getCompetencySummary(
            this.competencyId()!,
            undefined,
            this.siteId,
        );
        const [level, instanceId] = [this.contextLevel(), this.contextInstanceId()];
        this.shownContext.set(
            level && instanceId
                ? { level, instanceId }
                : { level: 'user', instanceId: usercompetency?.userid ?? this.sites.getCurrentSiteUserId() },
        );

        return competency;
    }
}
