import { ChangeDetectionStrategy, Component, computed, inject, input } from '@angular/core';

import type { AddonModWorkshopAssessmentWithForm } from '@addon/mod/workshop/classes/strategy-component';
import type { AddonModWorkshopFieldErrors, AddonModWorkshopValues } from '@addon/mod/workshop/classes/strategy-handler';
import { AddonWorkshopAssessmentStrategyDelegate } from '@addon/mod/workshop/providers/strategy-delegate';
import { CoreCompileHtmlComponent } from '@core/compile/components/compile-html/compile-html';
import { COMPILE_INIT_TEMPLATE, CoreSitePluginsCompileInitComponent } from '@core/siteplugins/classes/compile-init-component';

/** The form of a way to judge works that a plug-in brings. Its template changes the values in place. */
@Component({
    selector: 'core-site-plugins-workshop-assessment-strategy',
    template: COMPILE_INIT_TEMPLATE,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreCompileHtmlComponent],
})
export class CoreSitePluginsWorkshopAssessmentStrategyComponent extends CoreSitePluginsCompileInitComponent {
    readonly workshopId = input<number>();
    readonly assessment = input<AddonModWorkshopAssessmentWithForm>();
    readonly edit = input<boolean>();
    readonly selectedValues = input<AddonModWorkshopValues[]>();
    /** Texts by the names of fields, once something is missing. */
    readonly fieldErrors = input<AddonModWorkshopFieldErrors>();
    readonly strategy = input('');

    protected readonly inputs = computed(() => ({
        workshopId: this.workshopId(),
        assessment: this.assessment(),
        edit: this.edit(),
        selectedValues: this.selectedValues(),
        fieldErrors: this.fieldErrors(),
        strategy: this.strategy(),
    }));
    protected readonly handlerName = computed(() => this.delegate.getHandlerName(this.strategy()));

    private readonly delegate = inject(AddonWorkshopAssessmentStrategyDelegate);
}
