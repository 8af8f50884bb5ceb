import { inject, Service } from '@angular/core';

import { CoreModals, type CoreTextViewOptions } from '@navigation/modals';

import { type CoreUnserializedValue, unserialize } from './unserialize';

/** What scripts of sites find in `CoreTextUtilsProvider` besides its own operations. */
@Service()
export class CoreTextUtilsProviderForScripts {
    private readonly modals = inject(CoreModals);

    viewText(title: string, content: string, options?: CoreTextViewOptions): Promise<void> {
        return this.modals.viewText(title, content, options);
    }

    /** Reads a text in PHP's serialisation format. Never fails; the callback hears of each problem. */
    unserialize(data: unknown, logErrorFn?: (message: string) => void): CoreUnserializedValue {
        return unserialize(data, logErrorFn);
    }
}
