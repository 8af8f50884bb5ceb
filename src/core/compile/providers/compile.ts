import { ComponentRef, createComponent, EnvironmentInjector, inject, Injector, Service, Type } from '@angular/core';

import { CoreError } from '@classes/error';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSitesProvider } from '@providers/sites';

import type { AccountGuard } from '../classes/account-guard';
import type { TemplateCompiler } from '../classes/template-compiler';

type Runtime = typeof import('../classes/runtime');

/** What a template cannot be shown for. */
export class CoreCompileError extends CoreError {
    constructor(readonly debuginfo: unknown) {
        super('Template has some errors and cannot be displayed.');
    }
}

/** Makes components of templates that sites send, and runs their scripts. Nothing else in the app does either. */
@Service()
export class CoreCompileProvider {
    private readonly injector = inject(Injector);
    private readonly sites = inject(CoreSitesProvider);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreCompileProvider');

    // Scripts get this service too, and must not reach what keeps them to their account.
    #runtime?: { module: Runtime; compiler: TemplateCompiler; guard: AccountGuard };
    #otherSiteIds: string[] = [];

    /** Fetches what templates and scripts use. To be awaited before `injectLibraries`. */
    async load(): Promise<void> {
        const [module, siteIds] = await Promise.all([import('../classes/runtime'), this.sites.getSitesIds()]);
        this.#otherSiteIds = siteIds.filter((id) => !this.sites.isCurrentSite(id));
        this.#runtime ??= {
            module,
            compiler: new module.TemplateCompiler(),
            guard: new module.AccountGuard(
                module.isOffered,
                () => this.sites.getCurrentSite(),
                () => this.#otherSiteIds,
            ),
        };
    }

    /**
     * Gives a class the view that a template describes, and gives it back, ready to be created.
     *
     * @param extraImports Components, directives and pipes that this template may use besides the usual ones.
     */
    async createAndCompileComponent<T>(
        template: string,
        componentClass: Type<T>,
        extraImports: readonly Type<unknown>[] = [],
    ): Promise<Type<T>> {
        await this.load();
        try {
            this.#runtime!.compiler.compile(template, componentClass, extraImports);
        } catch (error) {
            this.logger.error('Error compiling template', template);
            this.logger.error('', error);
            throw new CoreCompileError(error);
        }

        return componentClass;
    }

    /** The component is attached to no view: whoever asked for it shows it, and destroys it. */
    async instantiateDynamicComponent<T>(
        template: string,
        componentClass: Type<T>,
        injector = this.injector,
    ): Promise<ComponentRef<T>> {
        return createComponent(await this.createAndCompileComponent(template, componentClass), {
            environmentInjector: this.injector.get(EnvironmentInjector),
            elementInjector: injector,
        });
    }

    /** Gives an object the app's services, under their names. `load` must have completed. */
    injectLibraries(instance: object, extraProviders: readonly Type<object>[] = []): void {
        const { module, guard } = this.#runtime!;
        Object.defineProperties(instance, module.describeServices(this.injector, guard, extraProviders));
    }

    /** Runs a script with an object as its `this`. Gives the value of its last statement, or nothing when it fails. */
    executeJavascript(instance: object, script: string): unknown {
        try {
            return this.evalInContext.call(instance, script);
        } catch (error) {
            this.logger.error('Error evaluating javascript', error);

            return undefined;
        }
    }

    /** A direct `eval` sees the function around it, so this one holds nothing. */
    private readonly evalInContext = new Function('return eval(arguments[0])') as (this: object, script: string) => unknown;
}
