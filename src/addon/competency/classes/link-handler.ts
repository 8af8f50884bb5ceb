import { inject } from '@angular/core';

import { CoreContentLinksHandlerBase } from '@core/contentlinks/classes/base-handler';
import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';

import { AddonCompetencyProvider } from '../providers/competency';

/** A link to a page about learning plans or competencies; followed as long as the site leaves any way to them open. */
export abstract class AddonCompetencyLinkHandlerBase extends CoreContentLinksHandlerBase {
    protected readonly linkHelper = inject(CoreContentLinksHelperProvider);

    private readonly competencies = inject(AddonCompetencyProvider);

    override async isEnabled(siteId: string): Promise<boolean> {
        return !(await this.competencies.allCompetenciesDisabled(siteId));
    }
}
