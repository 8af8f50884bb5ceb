import { inject, Service } from '@angular/core';

import { CoreModals, type CoreTextViewOptions } from '@navigation/modals';

import * as siteText from './site-text';
import { CoreTextUtilsProvider } from './text';
import { type CoreUnserializedValue, unserialize } from './unserialize';

/** What scripts of sites find in `CoreTextUtilsProvider` besides its own operations. */
@Service()
export class CoreTextUtilsProviderForScripts {
    private readonly modals = inject(CoreModals);
    private readonly service = inject(CoreTextUtilsProvider);

    viewText(title: string, content: string, options?: CoreTextViewOptions): Promise<void> {
        return this.modals.viewText(title, content, options);
    }

    /** Reads a text in PHP's serialisation format. Never fails; the callback hears of each problem. */
    unserialize(data: unknown, logErrorFn?: (message: string) => void): CoreUnserializedValue {
        return unserialize(data, logErrorFn);
    }

    addEndingSlash(text: string | null | undefined): string {
        return text?.endsWith('/') ? text : `${text ?? ''}/`;
    }

    /** Cuts at a word's end if it can. The result is HTML, as its ellipsis is an entity. */
    shortenText(text: string, length: number): string {
        return text.length > length ? this.service.shortenPlainText(text, length).replace(/…$/, '&hellip;') : text;
    }

    getTextPluginfileUrl(files?: siteText.CoreTextFile[]): string | undefined {
        return siteText.getTextPluginfileUrl(files);
    }
}
