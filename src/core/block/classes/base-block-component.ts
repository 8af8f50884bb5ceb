import { Directive, effect, inject, input, OnInit, signal, untracked } from '@angular/core';

import type { CorePage } from '@navigation/pages';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreTextUtilsProvider } from '@providers/utils/text';

import { CoreBlockConfig, CoreCourseBlock } from '../providers/records';

/** What a page has that lets its content be pulled down to refresh it. */
export interface CoreBlockRefresher {
    complete(): void;
}

/**
 * What the components of blocks have in common. A block that loads data overrides `fetchContent`, and `invalidateContent` when
 * that data is stored.
 */
@Directive()
export abstract class CoreBlockBaseComponent implements OnInit {
    /** Key of a text, or the text itself. */
    readonly title = input('');
    readonly block = input.required<CoreCourseBlock>();
    /** Where the block stands, such as "course". */
    readonly contextLevel = input('');
    readonly instanceId = input<number>();
    readonly link = input<CorePage>();
    readonly linkParams = input<Record<string, unknown>>();

    /** Whether the first load has ended. */
    readonly loaded = signal(false);

    /** What to say when a load fails and does not say why. */
    protected fetchContentDefaultError = '';
    protected readonly domUtils = inject(CoreDomUtilsProvider);
    protected readonly textUtils = inject(CoreTextUtilsProvider);
    protected readonly logger;
    protected readonly screen = new CoreContentScreen(() => this.loadContent());

    /** Tells the answers to an earlier load from those to the current one. */
    protected lastLoad = 0;

    private readonly sitesProvider = inject(CoreSitesProvider);
    private startedWith?: CoreCourseBlock;

    protected constructor(loggerName = 'AddonBlockComponent') {
        this.logger = inject(CoreLoggerProvider).getInstance(loggerName);
        // A refresh of the page brings the block anew, while the component stays.
        effect(() => {
            const block = this.block();
            untracked(() => {
                if (this.startedWith && this.startedWith !== block) {
                    this.startedWith = block;
                    this.decodeConfigs(block);
                    void this.loadContent(true);
                }
            });
        });
    }

    ngOnInit(): void | Promise<void> {
        this.loaded.set(false);
        this.startedWith = this.block();
        this.decodeConfigs(this.startedWith);
        void this.loadContent();
    }

    /** A setting of the block, decoded. */
    protected getConfig(name: string): unknown {
        const { configs } = this.block();

        return configs && !Array.isArray(configs) && Object.hasOwn(configs, name) ? configs[name].value : undefined;
    }

    /** Loads what the block shows. A failure is shown to the user, unless they left the account meanwhile. */
    @CoreReads()
    async loadContent(refresh = false): Promise<void> {
        const siteId = this.sitesProvider.getCurrentSiteId();
        const load = ++this.lastLoad;
        try {
            await this.fetchContent(refresh);
        } catch (error) {
            // A block may still be made while its account is being left.
            if (load === this.lastLoad && siteId && this.sitesProvider.getCurrentSiteId() === siteId) {
                this.showLoadError(error);
            }
        } finally {
            if (load === this.lastLoad) {
                this.loaded.set(true);
            }
        }
    }

    /** For blocks that say in their place why they are empty. */
    protected showLoadError(error: unknown): void {
        this.screen.showError(error, this.fetchContentDefaultError);
    }

    async refreshContent(): Promise<void> {
        try {
            await this.invalidateContent();
        } catch (error) {
            this.logger.error('The stored data of a block could not be invalidated.', error);
        }
        await this.loadContent(true);
    }

    async doRefresh(refresher?: CoreBlockRefresher, done?: () => void): Promise<void> {
        if (!this.loaded()) {
            return;
        }
        try {
            await this.refreshContent();
        } finally {
            refresher?.complete();
            done?.();
        }
    }

    /** Makes the stored data of the block old. */
    async invalidateContent(): Promise<void> {}

    protected async fetchContent(_refresh?: boolean): Promise<void> {}

    private decodeConfigs(block: CoreCourseBlock): void {
        if (Array.isArray(block.configs) && block.configs.length) {
            block.configs = Object.fromEntries(
                block.configs.map((config): [string, CoreBlockConfig] => [
                    config.name,
                    { ...config, value: this.textUtils.parseJSON(String(config.value)) },
                ]),
            );
        }
    }
}
