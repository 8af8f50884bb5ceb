import { inject, InputSignalWithTransform, Service, Type } from '@angular/core';

import { CoreFeatures } from '@providers/features';
import { fetchAhead } from '@singletons/idle';

/** Loads the class of a page; called on first use only, so that a page costs the start nothing. */
export type CorePageLoader = () => Promise<Type<unknown>>;

/**
 * The pages of the app by name. Each feature adds its own beside their registration, and whoever opens one has its name and
 * parameters checked by the compiler:
 *
 *     declare module '@navigation/pages' {
 *         interface CorePageLoaders extends CorePagesOf<typeof pages> {}
 *     }
 */
// eslint-disable-next-line @typescript-eslint/no-empty-object-type -- features fill it
export interface CorePageLoaders {}

export type CorePagesOf<Loaders extends Record<string, CorePageLoader>> = Loaders;

/** The name of a page that the app is known to have. */
export type CoreKnownPage = keyof CorePageLoaders;

declare const RUN_TIME_NAME: unique symbol;

/** A name that only the running app knows, see `pageNamed`. */
export type CoreNamedPage = string & { [RUN_TIME_NAME]: true };

export type CorePage = CoreKnownPage | CoreNamedPage;

/**
 * Lets a page be opened by a name that the compiler cannot check: one that was stored, that a site sent, or of a feature that the
 * app may lack. Opening it fails if there is no such page, and parameters that the page does not declare are left out.
 */
export function pageNamed(name: string): CoreNamedPage {
    return name as CoreNamedPage;
}

/** What stands on the screen once a page is open. */
export type CorePageInstance<Page extends CorePage> = Page extends CoreKnownPage
    ? CorePageLoaders[Page] extends () => Promise<Type<infer Instance>>
        ? Instance
        : never
    : unknown;

/** What a page takes: its public inputs. */
export type CorePageParams<Page extends CorePage> = Page extends CoreKnownPage
    ? keyof InputsOf<CorePageInstance<Page>> extends never
        ? Record<string, never>
        : InputsOf<CorePageInstance<Page>>
    : Record<string, unknown>;

/** A page and what it is given. */
export type CorePageLink<Page extends CorePage = CorePage> = Page extends unknown
    ? { name: Page; params?: CorePageParams<Page> }
    : never;

/** The same as a feature's handler says it. */
export type CorePageTarget<Page extends CorePage = CorePage> = Page extends unknown
    ? { page: Page; pageParams?: CorePageParams<Page> }
    : never;

type InputsOf<Instance> = {
    [Name in keyof Instance as Need<Instance[Name]> extends 'required' ? Name : never]: ValueOf<Instance[Name]>;
} & {
    [Name in keyof Instance as Need<Instance[Name]> extends 'optional' ? Name : never]?: ValueOf<Instance[Name]>;
};

type ValueOf<Member> = Member extends Input<infer Value> ? Value : never;

/** Types tell inputs that a page can do without only by their `undefined`, so those have no default of another kind. */
type Need<Member> = Member extends Input<infer Value> ? (undefined extends Value ? 'optional' : 'required') : 'none';

// eslint-disable-next-line @typescript-eslint/no-explicit-any
type Input<Value = any> = InputSignalWithTransform<any, Value>;

/** The pages of the app by name. Feature modules add theirs; stacks and modals look them up. */
@Service()
export class CorePages {
    private readonly features = inject(CoreFeatures);
    private readonly loaders = new Map<string, CorePageLoader>();

    register(loaders: Record<string, CorePageLoader>): void {
        for (const [name, loader] of Object.entries(loaders)) {
            this.loaders.set(name, loader);
        }
    }

    has(name: string): boolean {
        return this.loaders.has(name);
    }

    /** Fetches what shows pages that are probably opened next. Never fails. */
    async loadAhead(...names: CorePage[]): Promise<void> {
        await fetchAhead(names.map((name) => () => this.load(name)));
    }

    async load(name: string): Promise<Type<unknown>> {
        if (!this.loaders.has(name)) {
            await this.features.load();
        }
        const loader = this.loaders.get(name);
        if (!loader) {
            throw new Error(`There is no page '${name}'.`);
        }

        return loader();
    }
}
