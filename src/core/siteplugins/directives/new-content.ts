import { Directive, ElementRef, inject, input } from '@angular/core';

import type { CoreSiteWSPreSets } from '@providers/site';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

import { readNamedForm } from './form-values';
import { NewContentInputs, NewContentOpener } from './new-content-opener';

/** Opens other content of the plug-in when its element is tapped. */
@Directive({ selector: '[core-site-plugins-new-content]', host: { '(click)': 'tap($event)' } })
export class CoreSitePluginsNewContentDirective implements NewContentInputs {
    readonly component = input<string>();
    readonly method = input<string>();
    readonly args = input<Record<string, unknown>>();
    readonly title = input<string>();
    readonly samePage = input<unknown>();
    readonly useOtherData = input<unknown>();
    /** Name or id of a form whose fields become arguments. */
    readonly form = input<string>();
    readonly jsData = input<unknown>();
    readonly preSets = input<CoreSiteWSPreSets>();
    readonly ptrEnabled = input<unknown>();

    private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly opener = new NewContentOpener();
    private isOpening = false;

    protected async tap(event: Event): Promise<void> {
        event.preventDefault();
        event.stopPropagation();
        if (this.isOpening) {
            return;
        }
        this.isOpening = true;
        try {
            await this.opener.open(this, this.preSets(), readNamedForm(this.element, this.form(), this.domUtils));
        } finally {
            this.isOpening = false;
        }
    }
}
