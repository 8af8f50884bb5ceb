import { inject, Service, Type } from '@angular/core';

import { CoreFeatures } from '@providers/features';

/** Loads the class of a page; called on first use only, so that a page costs the start nothing. */
export type CorePageLoader = () => Promise<Type<unknown>>;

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
