import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { AddonModAssignBaseSubmissionHandler } from '../classes/base-submission-handler';

/** Stands in for the handlers of plug-ins that the app does not know. */
@Service()
export class AddonModAssignDefaultSubmissionHandler extends AddonModAssignBaseSubmissionHandler {
    override name = 'AddonModAssignDefaultSubmissionHandler';
    override type = 'default';

    constructor() {
        super(inject(TranslateService));
    }
}
