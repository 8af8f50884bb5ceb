import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { AddonModAssignBaseFeedbackHandler } from '../classes/base-feedback-handler';

/** Stands in for the handlers of plug-ins that the app does not know. */
@Service()
export class AddonModAssignDefaultFeedbackHandler extends AddonModAssignBaseFeedbackHandler {
    override name = 'AddonModAssignDefaultFeedbackHandler';
    override type = 'default';

    constructor() {
        super(inject(TranslateService));
    }
}
