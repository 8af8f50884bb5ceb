import { ChangeDetectionStrategy, Component, inject, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreHeaderComponent } from '@components/header/header';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreModalRef } from '@navigation/modals';
import { CoreSitesProvider } from '@providers/sites';

import { AddonModWorkshopTasksComponent } from '../../components/tasks/tasks';
import type { AddonModWorkshopPhase, AddonModWorkshopTask } from '../../providers/records';

/** What is to be done in all phases of a workshop. Hands back whether the user wants to hand in something. */
@Component({
    selector: 'page-addon-mod-workshop-phase-info',
    template: `
        <core-header closable [heading]="'addon.mod_workshop.userplan' | translate" (closed)="modal.dismiss()" />
        <ion-content>
            @for (phase of phases(); track phase.code) {
                @let isCurrent = phase.code === workshopPhase();
                <section [class.addon-mod-workshop-current]="isCurrent" [attr.aria-current]="isCurrent ? 'step' : null">
                    <h2>{{ phase.title }}</h2>
                    @if (isCurrent) {
                        <p class="core-quiet">{{ 'addon.mod_workshop.userplancurrentphase' | translate }}</p>
                    }
                    <addon-mod-workshop-tasks
                        [tasks]="phase.tasks"
                        [isCurrent]="isCurrent"
                        [canSubmit]="showSubmit()"
                        [moduleId]="moduleId()"
                        [courseId]="courseId()"
                        (run)="runTask($event)"
                    />
                    @if (getSwitchUrl(phase); as url) {
                        <ion-button fill="outline" size="small" (click)="goOnOnSite(url)">
                            <core-icon slot="start" name="swap-horizontal-outline" />
                            {{ 'addon.mod_workshop.switchphase' + phase.code | translate }}
                            <core-icon slot="end" name="open-outline" />
                        </ion-button>
                    }
                </section>
            }
        </ion-content>
    `,
    styleUrl: './phase.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonModWorkshopTasksComponent, CoreHeaderComponent, CoreIconComponent, IonButton, IonContent, TranslatePipe],
})
export class AddonModWorkshopPhaseInfoPage {
    readonly phases = input.required<AddonModWorkshopPhase[]>();
    readonly workshopPhase = input.required<number>();
    /** Whether the user can hand in something now. */
    readonly showSubmit = input(false);
    readonly moduleId = input.required<number>();
    readonly courseId = input.required<number>();

    readonly modal = inject<CoreModalRef<boolean>>(CoreModalRef);
    private readonly sites = inject(CoreSitesProvider);

    protected runTask({ code, link }: AddonModWorkshopTask): void {
        if (code === 'submit') {
            void this.modal.dismiss(true);
        } else if (link) {
            this.goOnOnSite(link);
        }
    }

    /** Opens a page of the site. What stands here may be different when the user comes back from it. */
    protected goOnOnSite(url: string): void {
        void this.sites.getCurrentSite()?.openInBrowserWithAutoLoginIfSameSite(url);
        void this.modal.dismiss();
    }

    /** Where the site brings the workshop into a phase. */
    protected getSwitchUrl({ actions = [] }: AddonModWorkshopPhase): string | undefined {
        return actions.find(({ type, url }) => type === 'switchphase' && url)?.url;
    }
}
