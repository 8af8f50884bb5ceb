import {
    ChangeDetectionStrategy,
    ChangeDetectorRef,
    Component,
    ComponentRef,
    DestroyRef,
    DoCheck,
    effect,
    ElementRef,
    inject,
    input,
    KeyValueDiffers,
    OnChanges,
    OutputEmitterRef,
    OutputRefSubscription,
    reflectComponentType,
    signal,
    Type,
    untracked,
    viewChild,
    ViewContainerRef,
} from '@angular/core';

import { holdPage, NavController } from '@navigation/nav-controller';
import { CorePageHooks, toPagePart } from '@navigation/page-host';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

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
export class CoreDynamicComponent implements DoCheck {
    /** A class to show, or a component that exists already: templates of sites are made elsewhere. */
    readonly component = input<Type<unknown> | ComponentRef<unknown> | null>();
    /** Values of the component's inputs. An output of the host given under the name of one of the component's gets what that emits. */
    readonly data = input<Record<string, unknown>>();

    readonly isShown = signal(false);

    private readonly dom = inject(CoreDomUtilsProvider);
    /** What the scripts of a site's template know as the screen around it. */
    private readonly surroundings = {
        ChangeDetectorRef: inject(ChangeDetectorRef),
        NavController: inject(NavController, { optional: true }) ?? undefined,
        componentContainer: inject<ElementRef<HTMLElement>>(ElementRef).nativeElement,
    };
    private readonly differ = inject(KeyValueDiffers).find({}).create<string, unknown>();
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreDynamicComponent');
    private readonly container = viewChild.required('container', { read: ViewContainerRef });
    private shown?: ComponentRef<unknown>;
    /** Whether it is a template of a site. That has no inputs that the framework knows, only properties. */
    private isOfSite = false;
    private outputs: OutputRefSubscription[] = [];

    constructor() {
        effect(() => {
            const component = this.component();
            untracked(() => this.show(component));
        });
        // It decides whether people may leave the page, wherever it stands there.
        holdPage(toPagePart(() => this.shown?.instance as CorePageHooks | undefined));
        inject(DestroyRef).onDestroy(() => this.clear());
    }

    /** The record may also be changed in place. */
    ngDoCheck(): void {
        this.followData();
    }

    /** Gives nothing when no component is shown, or it has no such function. */
    callComponentFunction(name: string, params: unknown[] = []): unknown {
        const member = (this.shown?.instance as Record<string, unknown> | undefined)?.[name];

        return typeof member === 'function' ? member.apply(this.shown?.instance, params) : undefined;
    }

    private show(component: Type<unknown> | ComponentRef<unknown> | null | undefined): void {
        if (this.shown && (this.shown === component || this.shown.componentType === component)) {
            return;
        }
        this.clear();
        if (component) {
            try {
                // Of all components only those that the app makes of templates are not standalone.
                this.isOfSite = component instanceof ComponentRef || !reflectComponentType(component)?.isStandalone;
                if (component instanceof ComponentRef) {
                    this.container().insert(component.hostView);
                    Object.assign(component.instance as object, this.surroundings);
                    this.shown = component;
                } else {
                    this.shown = this.container().createComponent(component);
                }
                this.setInputData();
                this.followData();
            } catch (error) {
                this.logger.error('Error creating component', error);
                this.clear();
            }
        }
        this.isShown.set(!!this.shown);
    }

    private followData(): void {
        const changes = this.shown && this.differ.diff(this.data() ?? {});
        if (!changes) {
            return;
        }
        this.setInputData();
        if (this.isOfSite) {
            (this.shown!.instance as Partial<OnChanges>).ngOnChanges?.(this.dom.createChangesFromKeyValueDiff(changes));
        }
    }

    private setInputData(): void {
        const [shown, data] = [this.shown, this.data()];
        if (this.isOfSite) {
            Object.assign(shown!.instance as object, data);

            return;
        }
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
