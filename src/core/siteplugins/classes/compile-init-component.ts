import { computed, Directive, inject, Signal, signal } from '@angular/core';

import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreSitePluginsProvider } from '../providers/siteplugins';

/** The template of the components that extend the class below. They import `CoreCompileHtmlComponent`. */
export const COMPILE_INIT_TEMPLATE = `@for (shown of [shown()]; track shown) {
    <core-compile-html [text]="content()" [jsData]="jsData()" (created)="componentCreated($event)" />
}`;

/** Shows what the method of a handler gave when its plug-in was loaded. The site is not asked. */
@Directive()
export abstract class CoreSitePluginsCompileInitComponent {
    /** What the component was given, under the names that templates know. */
    protected abstract readonly inputs: Signal<Record<string, unknown>>;
    protected abstract readonly handlerName: Signal<string | undefined>;

    /** With another one the plug-in's script begins anew, since it may have worked out what is seen. */
    protected readonly shown: Signal<string> = signal('');
    protected readonly content = computed(() => this.handlerSchema()?.methodTemplates?.[0]?.html ?? '');
    protected readonly jsData = computed(() => {
        const { methodTemplates, methodOtherdata, methodJSResult } = this.handlerSchema() ?? {};

        return {
            ...this.inputs(),
            ...(methodTemplates?.length && {
                CONTENT_TEMPLATES: this.utils.objectToKeyValueMap(methodTemplates, 'id', 'html'),
            }),
            ...(methodOtherdata && { CONTENT_OTHERDATA: methodOtherdata }),
            ...(!!methodJSResult && { CONTENT_JS_RESULT: methodJSResult }),
        };
    });

    private readonly sitePlugins = inject(CoreSitePluginsProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly handlerSchema = computed(() => this.sitePlugins.getSitePluginHandler(this.handlerName())?.handlerSchema);

    /** The plug-in's script may prepare each instance of the template. */
    protected componentCreated(instance: object): void {
        const script = this.handlerSchema()?.methodJSResult as { componentInit?: unknown } | undefined;
        if (typeof script?.componentInit === 'function') {
            script.componentInit.apply(instance);
        }
    }
}
