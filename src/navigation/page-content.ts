import { signal } from '@angular/core';

import { CoreLoads } from '@classes/loads';

import { CoreContentScreen, CoreReads } from './screen';

/** What `<core-page>` needs to know of the content of a page. */
export interface CorePageState {
    isLoaded(): boolean;
    /** Why there is nothing to show; empty if there is. */
    loadError(): string;
    /** Never fails. */
    load(): Promise<void>;
    /** Reads it anew from the site, if people can ask for that. */
    refresh?(): Promise<void>;
}

/** For a page that loads what it shows in its own way. */
export const toPageState = (
    { loadError }: Pick<CorePageState, 'loadError'>,
    isLoaded: () => boolean,
    refresh: () => Promise<void>,
): CorePageState => ({ isLoaded, loadError, load: refresh, refresh });

/**
 * The content of a page, which is read when the page opens, and anew as often as `load` is called. If that fails, what was read before
 * stays, and an answer that was overtaken by a newer one is dropped. To be made in a field of the page.
 */
export class CorePageContent<Value> implements CorePageState {
    /** What was read last. */
    readonly value = signal<Value | undefined>(undefined);
    readonly isLoaded = signal(false);
    readonly refresh?: () => Promise<void>;

    protected readonly screen = new CoreContentScreen(() => this.isWanted && this.load());
    protected readonly loads = new CoreLoads();
    /** Whether somebody has asked for it yet: a search may be still to come. */
    protected isWanted = false;
    readonly loadError = this.screen.loadError.asReadonly();

    /**
     * @param errorMessage Key of the text for a failure without a message of its own.
     * @param invalidate Makes old what is stored. With it, people can pull the page down to load it anew.
     */
    constructor(
        private readonly read: () => Promise<Value>,
        protected readonly errorMessage = 'core.errorloadingcontent',
        invalidate?: () => Promise<unknown>,
    ) {
        if (invalidate) {
            this.refresh = async () => {
                await invalidate().catch(() => undefined);
                await this.load();
            };
        }
    }

    @CoreReads()
    async load(): Promise<void> {
        const load = this.loads.begin();
        this.isWanted = true;
        try {
            const value = await this.read();
            if (!this.loads.show(load)) {
                return;
            }
            this.value.set(value);
            this.screen.loadError.set('');
        } catch (error) {
            if (this.loads.isOutdated(load)) {
                return;
            }
            this.screen.showLoadError(error, this.errorMessage, this.hasContent());
        }
        this.isLoaded.set(true);
    }

    /** See `CoreContentScreen`. */
    renewOld(rulings?: readonly string[]): Promise<void> {
        return this.screen.renewOld(rulings);
    }

    /** Forgets what is shown, before something else takes its place: what another search finds. */
    reset(): void {
        this.loads.show(this.loads.begin());
        this.isWanted = false;
        this.value.set(undefined);
        this.screen.loadError.set('');
        this.isLoaded.set(false);
    }

    /** Whether what was read before can stay when it does not come anew. */
    protected hasContent(): boolean {
        return this.value() !== undefined;
    }
}
