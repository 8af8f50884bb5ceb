import { inject, Service } from '@angular/core';

import { CoreFilterDefaultHandler } from '@providers/filter/default-filter';
import { CoreFilterRecord, CoreFilterTextOptions } from '@providers/filter/records';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { whenInPage } from '@singletons/in-page';

import { markFormulas, wrapFormulas } from '../classes/formula-marker';

/** On what sites put around texts with formulas. */
const EQUATION_CLASS = 'filter_mathjaxloader_equation';

/** How long formulas are typeset before the page may react to the user, in milliseconds. */
const TIME_SLICE = 12;

/** Typesets formulas that are written in TeX. */
@Service()
export class AddonFilterMathJaxLoaderHandler extends CoreFilterDefaultHandler {
    override name = 'AddonFilterMathJaxLoaderHandler';
    override filterName = 'mathjaxloader';
    readonly needsMarks = true;

    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly logger = inject(CoreLoggerProvider).getInstance('AddonFilterMathJaxLoaderHandler');

    /** Marks the formulas of a text as newer sites have done already, unless they were asked for the text as it is. */
    override async filter(
        text: string,
        _filter: CoreFilterRecord,
        options: CoreFilterTextOptions,
        siteId?: string,
    ): Promise<string> {
        const site = await this.sites.getSite(siteId);
        if ((!options.wsNotFiltered && site.isVersionGreaterEqualThan('3.7')) || text.includes(`class="${EQUATION_CLASS}"`)) {
            return text;
        }

        const { text: wrapped, changed } = this.wrapMathInNoLink(text);

        return changed ? `<span class="${EQUATION_CLASS}">${wrapped}</span>` : text;
    }

    override async handleHtml(container: HTMLElement): Promise<void> {
        await this.typeset(container);
    }

    /** Typesets what is marked below an element. A formula that cannot be typeset stays as it was written. */
    async typeset(container: HTMLElement): Promise<void> {
        // Lists to choose from show plain text only, whatever stands in them.
        const marked = [...container.querySelectorAll(`.${EQUATION_CLASS}:not(option *)`)];
        const formulas = marked.flatMap((element) => markFormulas(element));
        if (!formulas.length) {
            return;
        }

        const { AddonFilterTypesetter } = await import('../classes/typesetter');
        const typesetter = new AddonFilterTypesetter();
        let sliceEnd = performance.now() + TIME_SLICE;
        for (const formula of formulas) {
            if (performance.now() > sliceEnd) {
                await new Promise((resolve) => setTimeout(resolve));
                sliceEnd = performance.now() + TIME_SLICE;
            }
            // It is drawn as wide as its place.
            await whenInPage(container);
            if (!container.contains(formula.element)) {
                continue;
            }
            try {
                await typesetter.typeset(formula);
            } catch (error) {
                this.logger.warn(`A formula stays as it was written: ${(error as Error).message}`);
            }
        }
    }

    /** Keeps other filters out of formulas. */
    wrapMathInNoLink(text: string): { text: string; changed: boolean } {
        if (!/\\[[(]|\$\$/.test(text)) {
            return { text, changed: false };
        }

        const root = this.dom.convertToElement(text);
        const { length } = wrapFormulas(root, () => {
            const element = document.createElement('span');
            element.className = 'nolink';

            return { element };
        });

        return length ? { text: root.innerHTML, changed: true } : { text, changed: false };
    }
}
