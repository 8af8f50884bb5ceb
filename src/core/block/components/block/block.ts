import {
    ChangeDetectionStrategy,
    Component,
    computed,
    DestroyRef,
    effect,
    inject,
    Injector,
    input,
    signal,
    untracked,
    viewChild,
} from '@angular/core';
import { Subscription, take, timer } from 'rxjs';

import { CoreDynamicComponent } from '@components/dynamic-component/dynamic-component';

import type { CoreBlockRefresher } from '../../classes/base-block-component';
import { CoreBlockDelegate } from '../../providers/delegate';
import { CoreBlockHandlerData, CoreCourseBlock } from '../../providers/records';

/** How long to wait before a block that failed is tried again, in milliseconds; then twice as long, and so on. */
const RETRY_DELAY = 2000;

/** Shows a block with the component that its handler names. A block that nothing can show takes no place. */
@Component({
    selector: 'core-block',
    template: '<core-dynamic-component [component]="displayData()?.component" [data]="data()" />',
    host: { '[class]': 'displayData()?.class ?? ""', '[hidden]': '!displayData()' },
    styles: `
        :host {
            display: block;
        }

        :host([hidden]) {
            display: none;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreDynamicComponent],
})
export class CoreBlockComponent {
    readonly block = input<CoreCourseBlock>();
    /** Where the block stands, such as "course". */
    readonly contextLevel = input('');
    readonly instanceId = input<number>();
    /** More inputs for the block's component. */
    readonly extraData = input<Record<string, unknown>>();

    /** Whether it is known how to show the block. */
    readonly loaded = signal(false);

    /** Whether the block has what it shows, or never will. One that does not tell is taken to. */
    readonly isFilled = computed(() => {
        if (!this.loaded() || !this.displayData()) {
            return this.loaded();
        }
        const component = this.dynamicComponent();

        return component.isShown() && component.callComponentFunction('loaded') !== false;
    });

    protected readonly displayData = signal<CoreBlockHandlerData | undefined>(undefined);
    protected readonly data = computed(() => {
        const { title, link, linkParams, componentData } = this.displayData() ?? {};

        return {
            title,
            block: this.block(),
            contextLevel: this.contextLevel(),
            instanceId: this.instanceId(),
            link,
            linkParams,
            ...this.extraData(),
            ...componentData,
        };
    });

    private readonly delegate = inject(CoreBlockDelegate);
    private readonly injector = inject(Injector);
    private readonly dynamicComponent = viewChild.required(CoreDynamicComponent);
    private retry?: Subscription;
    private failures = 0;
    private readonly destroyRef = inject(DestroyRef);

    constructor() {
        effect(() => {
            const block = this.block();
            untracked(() => {
                this.retry?.unsubscribe();
                if (!block) {
                    this.loaded.set(true);
                }
                if (block?.visible) {
                    void this.initBlock();
                } else {
                    this.displayData.set(undefined);
                }
            });
        });
        this.destroyRef.onDestroy(() => this.retry?.unsubscribe());
    }

    /** Asks how the block is shown. One that cannot be shown yet is tried again when more handlers have come. */
    async initBlock(): Promise<void> {
        const block = this.block();
        if (!block) {
            return;
        }
        try {
            const data = await this.delegate.getBlockDisplayData(
                this.injector,
                block,
                this.contextLevel(),
                this.instanceId() ?? 0,
            );
            if (this.destroyRef.destroyed || block !== this.block()) {
                return;
            }
            this.displayData.set(data);
            this.retry?.unsubscribe();
            if (!data) {
                this.retry = this.delegate.blocksUpdateObservable.pipe(take(1)).subscribe(() => void this.initBlock());
            }
        } catch {
            // A block that fails to say how it is shown is left out. In a dead spot it is what draws it that has not come.
            if (!this.destroyRef.destroyed && block === this.block()) {
                this.retry?.unsubscribe();
                this.retry = timer(RETRY_DELAY * 2 ** this.failures++).subscribe(() => void this.initBlock());
            }
        } finally {
            this.loaded.set(true);
        }
    }

    async doRefresh(refresher?: CoreBlockRefresher, done?: () => void): Promise<void> {
        await this.dynamicComponent().callComponentFunction('doRefresh', [refresher, done]);
    }

    /** Makes what the block stored old. */
    async invalidate(): Promise<void> {
        await this.dynamicComponent().callComponentFunction('invalidateContent');
    }
}
