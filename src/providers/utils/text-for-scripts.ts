import { inject, Service } from '@angular/core';

import { CoreModals, type CoreTextViewOptions } from '@navigation/modals';

/** What scripts of sites find in `CoreTextUtilsProvider` besides its own operations. */
@Service()
export class CoreTextUtilsProviderForScripts {
    private readonly modals = inject(CoreModals);

    viewText(title: string, content: string, options?: CoreTextViewOptions): Promise<void> {
        return this.modals.viewText(title, content, options);
    }
}
