import {
    ChangeDetectionStrategy,
    Component,
    ComponentRef,
    DestroyRef,
    effect,
    inject,
    input,
    OutputEmitterRef,
    OutputRefSubscription,
    reflectComponentType,
    signal,
    Type,
    untracked,
    viewChild,
    ViewContainerRef,
} from '@angular/core';

import { CoreLoggerProvider } from '@providers/logger';

/**
 * Shows a component that is only known at run time, such as what a handler names. Until there is one, what stands between the tags
 * is shown.
 */
@Component({
    selector: 'core-dynamic-component',
    template: `
        @if (!isShown()) {
            <ng-content />
        }
        <ng-container #container />
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CoreDynamicComponent {
    readonly component = input<Type<unknown>>();
    /** Values of the component's inputs. An output of the host given under the name of one of the component's gets what that emits. */
    readonly data = input<Record<string, unknown>>();

    protected readonly isShown = signal(false);

    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreDynamicComponent');
    private readonly container = viewChild.required('container', { read: ViewContainerRef });
    private shown?: ComponentRef<unknown>;
    private outputs: OutputRefSubscription[] = [];

    constructor() {
        effect(() => {
            const component = this.component();
            untracked(() => this.show(component));
        });
        effect(() => {
            this.data();
            untracked(() => this.setInputData());
        });
        inject(DestroyRef).onDestroy(() => this.clear());
    }

    /** Gives nothing when no component is shown, or it has no such function. */
    callComponentFunction(name: string, params: unknown[] = []): unknown {
        const instance = this.shown?.instance as Record<string, unknown> | undefined;
        const member = instance?.[name];

        return typeof member === 'function' ? member.apply(instance, params) : undefined;
    }

    private show(component: Type<unknown> | undefined): void {
        if (this.shown?.componentType === component) {
            return;
        }
        this.clear();
        if (component) {
            try {
                this.shown = this.container().createComponent(component);
                this.setInputData();
            } catch (error) {
                this.logger.error('Error creating component', error);
                this.clear();
            }
        }
        this.isShown.set(!!this.shown);
    }

    private setInputData(): void {
        const [shown, data] = [this.shown, this.data()];
        const type = shown && reflectComponentType(shown.componentType);
        if (!shown || !type || !data) {
            return;
        }
        for (const { templateName } of type.inputs) {
            if (templateName in data) {
                shown.setInput(templateName, data[templateName]);
            }
        }
        if (this.outputs.length) {
            return;
        }
        const instance = shown.instance as Record<string, OutputEmitterRef<unknown>>;
        for (const { propName, templateName } of type.outputs) {
            const target = data[templateName] as OutputEmitterRef<unknown> | undefined;
            if (target) {
                this.outputs.push(instance[propName].subscribe((value) => target.emit(value)));
            }
        }
    }

    private clear(): void {
        this.outputs.forEach((output) => output.unsubscribe());
        this.outputs = [];
        this.shown?.destroy();
        this.shown = undefined;
    }
}
