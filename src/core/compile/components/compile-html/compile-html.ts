import {
    ChangeDetectionStrategy,
    Component,
    ComponentRef,
    ElementRef,
    inject,
    input,
    KeyValueChangeRecord,
    KeyValueDiffers,
    OnChanges,
    OnDestroy,
    output,
    signal,
    SimpleChanges,
    Type,
    viewChild,
    ViewContainerRef,
    ViewEncapsulation,
} from '@angular/core';

import { CoreLoadingComponent } from '@components/loading/loading';
import { NavController } from '@navigation/nav-controller';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreCompileError, CoreCompileProvider } from '../../providers/compile';
import { ScreenLooks } from '../../classes/screen-looks';
import { addHooks, Instance } from './instance';

/** Calls for a function of the template's component that waits until there is one. */
interface PendingCall extends PromiseWithResolvers<unknown> {
    params: unknown[];
}

/** Shows a template that a site sends, and runs the script that belongs to it. */
@Component({
    selector: 'core-compile-html',
    template: '<core-loading [hideUntil]="loaded()"><ng-container #anchor /></core-loading>',
    styleUrl: './compile-html.scss',
    encapsulation: ViewEncapsulation.None,
    changeDetection: ChangeDetectionStrategy.OnPush,
    host: {
        '(input)': 'drawSoon()',
        '(change)': 'drawSoon()',
        '(ionChange)': 'drawSoon()',
        '(click)': 'drawSoon()',
    },
    imports: [CoreLoadingComponent],
})
export class CoreCompileHtmlComponent implements OnChanges, OnDestroy {
    /** Nothing is shown until there is a text, be it an empty one. */
    readonly text = input<string>();
    readonly javascript = input<string>();
    /** Values for the template and the script. Later changes reach them too, also those made inside this record. */
    readonly jsData = input<Record<string, unknown>>();
    /** Components, directives and pipes that this template may use besides the usual ones. */
    readonly extraImports = input<readonly Type<unknown>[]>([]);
    readonly extraProviders = input<readonly Type<object>[]>([]);
    /** Begins anew with the same template and script whenever it turns true or 1. */
    readonly forceCompile = input<unknown>();

    /** Gives the instance before its script runs. */
    readonly created = output<object>();
    readonly compiling = output<boolean>();

    protected readonly loaded = signal(false);

    private readonly compile = inject(CoreCompileProvider);
    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreCompileHtmlComponent');
    private readonly navController = inject(NavController, { optional: true }) ?? undefined;
    private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly differ = inject(KeyValueDiffers).find({}).create<string, unknown>();
    private readonly anchor = viewChild.required('anchor', { read: ViewContainerRef });

    private componentInstance?: Instance;
    private componentRef?: ComponentRef<object>;
    private readonly pendingCalls = new Map<string, PendingCall>();
    /** Counts up, so that a compilation knows whether a newer one has begun. */
    private compilation = 0;
    private creatingComponent = false;
    private drawingError = '';
    private looks?: ScreenLooks;

    ngOnChanges({ text, javascript, forceCompile }: SimpleChanges): void {
        this.drawSoon();
        if (this.text() !== undefined && (text || javascript || (forceCompile && this.utils.isTrueOrOne(this.forceCompile())))) {
            void this.compileTemplate(this.text()!);
        }
    }

    ngOnDestroy(): void {
        this.compilation++;
        this.looks?.end();
        this.componentRef?.destroy();
        this.settlePendingCalls();
    }

    /**
     * Calls a function of the template's component. Gives nothing when it has none of that name.
     *
     * @param callWhenCreated Whether to wait for the component, and give a promise, while there is none. Calls of the same name that wait
     * become one.
     */
    callComponentFunction(name: string, params: unknown[] = [], callWhenCreated = true): unknown {
        if (this.componentInstance) {
            return callFunction(this.componentInstance, name, params);
        }
        if (!callWhenCreated) {
            return undefined;
        }
        const call = this.pendingCalls.get(name) ?? { ...Promise.withResolvers<unknown>(), params };
        call.params = params;
        this.pendingCalls.set(name, call);

        return call.promise;
    }

    hasComponentFunction(name: string): boolean {
        return typeof this.componentInstance?.[name] === 'function';
    }

    /** Before the next thing that people do: a field that is emptied then is only written anew if what they entered was drawn. */
    protected drawSoon(): void {
        queueMicrotask(() => this.looks?.draw());
    }

    private async compileTemplate(text: string): Promise<void> {
        const compilation = ++this.compilation;
        this.creatingComponent = true;
        this.compiling.emit(true);
        try {
            const type = await this.compile.createAndCompileComponent(text, this.getComponentClass(), this.extraImports());
            if (compilation === this.compilation) {
                this.creatingComponent = false;
                this.show(type);
            }
        } catch (error) {
            if (compilation === this.compilation) {
                void this.dom.showErrorModal(error);
                this.settlePendingCalls(this.componentInstance);
            }
        }
        if (compilation === this.compilation) {
            this.loaded.set(true);
            this.creatingComponent = false;
            this.compiling.emit(false);
        }
    }

    private show(type: Type<object>): void {
        const last = { ref: this.componentRef, instance: this.componentInstance };
        try {
            this.componentRef = this.anchor().createComponent(type);
        } catch (error) {
            this.componentInstance = last.instance;
            this.logger.error('Error creating template', error, this.text());
            throw new CoreCompileError(error);
        }
        this.looks?.end();
        last.ref?.destroy();
        this.drawingError = '';
        // A template that fails while it is drawn would stop everything behind it on the page, so it is drawn apart.
        this.componentRef.changeDetectorRef.detach();
        this.created.emit(this.componentInstance!);
        this.looks = new ScreenLooks(this.element, () => this.draw());
        this.looks.draw();
    }

    /** A class for one compilation. */
    private getComponentClass(): Type<object> {
        const prepare = (instance: object) => this.prepareInstance(instance as Instance);
        class CoreCompileHtmlFakeComponent {
            constructor() {
                prepare(this);
            }
        }
        addHooks(
            CoreCompileHtmlFakeComponent,
            (instance) => this.initialiseInstance(instance),
            (error) => this.logger.error('Error evaluating javascript', error),
        );

        return CoreCompileHtmlFakeComponent;
    }

    private prepareInstance(instance: Instance): void {
        Object.assign(instance, { dataObject: {}, dataArray: [] });
        this.compile.injectLibraries(instance, this.extraProviders());
        const redraw = () => this.looks?.redraw();
        Object.assign(
            instance,
            {
                // Of the view that is drawn apart, whatever the script asks for.
                ChangeDetectorRef: {
                    detectChanges: redraw,
                    markForCheck: redraw,
                    reattach: redraw,
                    detach: () => undefined,
                },
                NavController: this.navController,
                componentContainer: this.element,
            },
            this.jsData(),
        );
        this.componentInstance = instance;
    }

    private initialiseInstance(instance: Instance): void {
        const javascript = this.javascript();
        if (javascript) {
            this.compile.executeJavascript(instance, javascript);
        }
        this.settlePendingCalls(instance);
    }

    /** Makes the calls that wait. Without an instance they end with nothing, so that nobody waits for ever. */
    private settlePendingCalls(instance: Instance = {}): void {
        const calls = [...this.pendingCalls];
        this.pendingCalls.clear();
        for (const [name, { params, resolve, reject }] of calls) {
            try {
                resolve(callFunction(instance, name, params));
            } catch (error) {
                reject(error);
            }
        }
    }

    private draw(): void {
        try {
            this.forwardData();
            this.componentRef!.changeDetectorRef.detectChanges();
            this.drawingError = '';
        } catch (error) {
            // It may well recover when its data comes.
            if (this.drawingError !== String(error)) {
                this.drawingError = String(error);
                this.logger.error('Error showing template', error, this.text());
            }
        }
    }

    /** Only what changed, since the script may have gone on with its own values of the rest. */
    private forwardData(): void {
        const changes = this.creatingComponent ? null : this.differ.diff(this.jsData() ?? {});
        if (!changes) {
            return;
        }
        const instance = this.componentInstance!;
        const take = ({ key, currentValue }: KeyValueChangeRecord<string, unknown>) => (instance[key] = currentValue);
        changes.forEachAddedItem(take);
        changes.forEachChangedItem(take);
        callFunction(instance, 'ngOnChanges', [this.dom.createChangesFromKeyValueDiff(changes)]);
    }
}

function callFunction(instance: Instance, name: string, params: unknown[]): unknown {
    const member = instance[name];

    return typeof member === 'function' ? member.apply(instance, params) : undefined;
}
