import { inject, Signal } from '@angular/core';

import { NavController } from '@navigation/nav-controller';
import type { CoreSiteWSPreSets } from '@providers/site';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreSitePluginsPluginContentComponent } from '../components/plugin-content/plugin-content';
import { CoreSitePluginsProvider } from '../providers/siteplugins';

type Values = Record<string, unknown>;

/** What directives that open other content have in common. What is not given is the same as around the element. */
export interface NewContentInputs {
    readonly component: Signal<string | undefined>;
    readonly method: Signal<string | undefined>;
    readonly args: Signal<Values | undefined>;
    readonly title: Signal<string | undefined>;
    /** Whether the content comes in place of that around the element. */
    readonly samePage: Signal<unknown>;
    /** The names of entries of the other data to hand on as arguments; all of them if it is anything else. */
    readonly useOtherData: Signal<unknown>;
    /** Values for the new template. With true it gets those of the template that it is opened from. */
    readonly jsData: Signal<unknown>;
    readonly ptrEnabled: Signal<unknown>;
}

/** Opens more of a plug-in from inside its template. To be made in a field. */
export class NewContentOpener {
    private readonly navController = inject(NavController, { optional: true });
    private readonly parentContent = inject(CoreSitePluginsPluginContentComponent, { optional: true });
    private readonly sitePlugins = inject(CoreSitePluginsProvider);
    private readonly utils = inject(CoreUtilsProvider);

    /** @param extraArgs Arguments that win over all others. */
    async open(inputs: NewContentInputs, preSets: CoreSiteWSPreSets | undefined, extraArgs: Values): Promise<void> {
        const [component, method, title, jsData] = [inputs.component(), inputs.method(), inputs.title(), inputs.jsData()];
        const parent = this.parentContent;
        const useOtherData = parent ? inputs.useOtherData() : undefined;
        const args = { ...this.sitePlugins.loadOtherDataInArgs(inputs.args(), parent?.otherData(), useOtherData), ...extraArgs };

        if (this.utils.isTrueOrOne(inputs.samePage())) {
            await parent?.updateContent(args, component, method, jsData, preSets);
        } else if (parent) {
            await parent.openContent(title, args, component, method, jsData, preSets, inputs.ptrEnabled());
        } else {
            await this.navController?.push('CoreSitePluginsPluginPage', {
                title,
                component,
                method,
                args,
                jsData: jsData === true ? {} : (jsData as Values | undefined),
                preSets,
                ptrEnabled: inputs.ptrEnabled(),
            });
        }
    }
}
