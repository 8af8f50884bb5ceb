import { Directive, ElementRef, inject, input, output } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';

import { CoreScreen } from '@navigation/screen';
import type { CoreSiteWSPreSets } from '@providers/site';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreSitePluginsPluginContentComponent } from '../components/plugin-content/plugin-content';
import { CoreSitePluginsProvider, CoreSitePluginsWSPreSets } from '../providers/siteplugins';
import { readNamedForm } from './form-values';

/** Base of what lets templates of plug-ins call web services. The names of all inputs and outputs are known to their authors. */
@Directive()
export abstract class CoreSitePluginsCallWSBaseDirective {
    readonly name = input.required<string>();
    readonly params = input<Record<string, unknown>>();
    readonly preSets = input<CoreSiteWSPreSets>();
    /** The names of entries of the content's other data to send too; all of them if it is anything else. */
    readonly useOtherDataForWS = input<unknown>();
    /** Name or id of a form to send too. */
    readonly form = input<string>();

    /* eslint-disable @angular-eslint/no-output-on-prefix -- templates of sites use these names */
    readonly onSuccess = output<unknown>();
    readonly onError = output<unknown>();
    readonly onDone = output<void>();
    /* eslint-enable @angular-eslint/no-output-on-prefix */

    protected readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    protected readonly domUtils = inject(CoreDomUtilsProvider);
    protected readonly utils = inject(CoreUtilsProvider);
    protected readonly sitePlugins = inject(CoreSitePluginsProvider);
    protected readonly parentContent = inject(CoreSitePluginsPluginContentComponent, { optional: true });
    protected readonly screen = new CoreScreen();

    constructor() {
        this.parentContent?.invalidateObservable.pipe(takeUntilDestroyed()).subscribe(() => this.invalidate());
    }

    /** Makes the stored answer old. */
    invalidate(): void {
        void this.utils.ignoreErrors(this.sitePlugins.invalidateCallWS(this.name(), this.getParamsForWS(), this.preSets()));
    }

    protected async callWS(): Promise<void> {
        // The element may be gone when the site answers, and nobody hears it then.
        const tell = (emit: () => void) => this.screen.isGone || emit();
        try {
            const answer = await this.sitePlugins.callWS(this.name(), this.getParamsForWS(), this.getPreSetsForWS());
            tell(() => this.onSuccess.emit(answer));
            this.wsCallSuccess(answer);
        } catch (error) {
            tell(() => this.onError.emit(error));
            throw error;
        } finally {
            tell(() => this.onDone.emit());
        }
    }

    protected wsCallSuccess(_answer: unknown): void {}

    protected getPreSetsForWS(): CoreSitePluginsWSPreSets | undefined {
        return this.preSets();
    }

    private getParamsForWS(): Record<string, unknown> {
        const otherData = this.parentContent?.otherData();
        const useOtherData = this.parentContent ? this.useOtherDataForWS() : undefined;

        return {
            ...this.sitePlugins.loadOtherDataInArgs(this.params(), otherData, useOtherData),
            ...readNamedForm(this.element, this.form(), this.domUtils),
        };
    }
}
