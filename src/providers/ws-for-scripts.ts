import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreWSError } from './ws/error';

/** What scripts of sites find in `CoreWSProvider` besides its own operations. */
@Service()
export class CoreWSProviderForScripts {
    private readonly translate = inject(TranslateService);

    /** The same as `CoreWSError.notReached`, by the name that scripts of sites know. */
    createFakeWSError(message: string, needsTranslate = false, translateParams?: object): CoreWSError {
        return CoreWSError.notReached(needsTranslate ? this.translate.instant(message, translateParams) : message);
    }
}
