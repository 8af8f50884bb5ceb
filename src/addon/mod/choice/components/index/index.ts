import { ChangeDetectionStrategy, Component, computed, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreCourseModuleMainActivityComponent } from '@core/course/classes/module-main-activity-component';
import { CoreCourseActivityComponent } from '@core/course/components/activity/activity';

import { AddonModChoiceChoice, AddonModChoiceOption, AddonModChoiceProvider } from '../../providers/choice';
import { AddonModChoiceSyncProvider } from '../../providers/choice-sync';

/** A choice: its question, and what can be answered. */
@Component({
    selector: 'addon-mod-choice-index',
    templateUrl: './index.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreCourseActivityComponent, IonButton, TranslatePipe],
})
export class AddonModChoiceIndexComponent extends CoreCourseModuleMainActivityComponent<AddonModChoiceChoice> {
    protected readonly offlineWork = inject(AddonModChoiceSyncProvider);
    private readonly choices = inject(AddonModChoiceProvider);
    protected readonly records = this.choices.records;

    protected readonly options = signal<AddonModChoiceOption[]>([]);
    /** What the user has picked since the last answer: ids of options. */
    protected readonly picked = signal<number[] | undefined>(undefined);
    protected readonly chosen = computed(
        () =>
            this.picked() ??
            this.options()
                .filter(({ checked }) => checked)
                .map(({ id }) => id),
    );

    protected override async loadActivity({ id }: AddonModChoiceChoice): Promise<void> {
        this.options.set(await this.choices.getOptions(id, { cmId: this.module()!.id, siteId: this.siteId }));
    }

    protected override logActivityView(id: number, name: string): Promise<void> {
        return this.choices.logView(id, name, this.siteId);
    }

    protected async save(): Promise<void> {
        const { id, name, allowupdate } = this.activity()!;
        const isDone = await this.submit({
            confirm: allowupdate ? undefined : () => this.domUtils.showConfirm(this.translate.instant('core.areyousure')),
            send: () => this.choices.submitResponse(id, name, this.courseId(), this.chosen(), this.siteId),
            errorMessage: 'addon.mod_choice.cannotsubmit',
        });
        if (isDone) {
            this.picked.set(undefined);
        }
    }
}
