import {
    ChangeDetectionStrategy,
    Component,
    ComponentRef,
    DestroyRef,
    effect,
    inject,
    Injector,
    input,
    reflectComponentType,
    signal,
    Type,
    untracked,
    viewChild,
    ViewContainerRef,
} from '@angular/core';
import { Subscription, take } from 'rxjs';

import { CoreBlockBaseComponent, CoreBlockRefresher } from '../../classes/base-block-component';
import { CoreBlockDelegate } from '../../providers/delegate';
import { CoreBlockHandlerData, CoreCourseBlock } from '../../providers/records';

/** Shows a block with the component that its handler names. A block that nothing can show takes no place. */
@Component({
    selector: 'core-block',
    template: '<ng-container #container />',
    host: { '[class]': 'class()', '[class.core-block-shown]': 'isShown()' },
    styles: `
        :host {
            display: block;
        }

        :host(:not(.core-block-shown)) {
            display: none;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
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

    protected readonly class = signal('');
    protected readonly isShown = signal(false);

    private readonly delegate = inject(CoreBlockDelegate);
    private readonly injector = inject(Injector);
    private readonly container = viewChild.required('container', { read: ViewContainerRef });
    private component?: ComponentRef<Partial<CoreBlockBaseComponent>>;
    private displayData?: CoreBlockHandlerData;
    private retry?: Subscription;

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
                    this.clear();
                }
            });
        });
        effect(() => {
            this.extraData();
            untracked(() => this.setInputs());
        });
        inject(DestroyRef).onDestroy(() => this.retry?.unsubscribe());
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
            if (block !== this.block()) {
                return;
            }
            if (data) {
                this.show(data);
            } else {
                this.clear();
                this.retry?.unsubscribe();
                this.retry = this.delegate.blocksUpdateObservable.pipe(take(1)).subscribe(() => void this.initBlock());
            }
        } catch {
            // A block that fails to say how it is shown is left out.
        } finally {
            this.loaded.set(true);
        }
    }

    async doRefresh(refresher?: CoreBlockRefresher, done?: () => void): Promise<void> {
        await this.component?.instance.doRefresh?.(refresher, done);
    }

    /** Makes what the block stored old. */
    async invalidate(): Promise<void> {
        await this.component?.instance.invalidateContent?.();
    }

    private show(data: CoreBlockHandlerData): void {
        this.class.set(data.class ?? '');
        this.displayData = data;
        if (this.component?.componentType === data.component) {
            // The block as it is now, without taking away what is on the screen.
            this.setInputs();
            void this.component.instance.blockChanged?.();
        } else {
            this.container().clear();
            this.component = this.container().createComponent(data.component as Type<Partial<CoreBlockBaseComponent>>);
            this.setInputs();
        }
        this.isShown.set(true);
    }

    private setInputs(): void {
        if (!this.component || !this.displayData) {
            return;
        }
        const { title, link, linkParams, component, componentData } = this.displayData;
        const values: Record<string, unknown> = {
            title,
            block: this.block(),
            contextLevel: this.contextLevel(),
            instanceId: this.instanceId(),
            link,
            linkParams,
            ...this.extraData(),
            ...componentData,
        };
        for (const { templateName } of reflectComponentType(component)?.inputs ?? []) {
            if (templateName in values) {
                this.component.setInput(templateName, values[templateName]);
            }
        }
    }

    private clear(): void {
        this.container().clear();
        this.component = undefined;
        this.isShown.set(false);
    }
}
