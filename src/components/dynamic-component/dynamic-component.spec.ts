import {
    ChangeDetectionStrategy,
    Component,
    ComponentRef,
    createComponent,
    EnvironmentInjector,
    input,
    output,
    signal,
    Type,
    viewChild,
} from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { provideTesting } from '@testing/providers';

import { CoreDynamicComponent } from './dynamic-component';

@Component({ selector: 'core-test-known', template: '{{ name() }}', changeDetection: ChangeDetectionStrategy.OnPush })
class KnownComponent {
    readonly name = input('');
    readonly picked = output<string>();

    greet(greeting: string): string {
        return `${greeting} ${this.name()}`;
    }
}

/** As the templates of sites are: plain fields, and no inputs. */
// eslint-disable-next-line @angular-eslint/prefer-on-push-component-change-detection
@Component({ selector: 'core-test-made', template: 'made', changeDetection: ChangeDetectionStrategy.Eager })
class MadeComponent {
    readonly ngOnChanges = vi.fn();
    name?: string;
    componentContainer?: HTMLElement;
}

@Component({
    selector: 'core-test-host',
    template: '<core-dynamic-component [component]="component()" [data]="data()">nothing</core-dynamic-component>',
    // eslint-disable-next-line @angular-eslint/prefer-on-push-component-change-detection
    changeDetection: ChangeDetectionStrategy.Eager,
    imports: [CoreDynamicComponent],
})
class HostComponent {
    readonly component = signal<Type<unknown> | ComponentRef<unknown> | undefined>(undefined);
    readonly data = signal<Record<string, unknown>>({ name: 'Ann', unknown: 1 });
    readonly dynamic = viewChild.required(CoreDynamicComponent);
}

describe('CoreDynamicComponent', () => {
    const setUp = async () => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        const fixture = TestBed.createComponent(HostComponent);
        const host = fixture.componentInstance;
        const seen = async () => {
            // As after each turn of a site's script.
            fixture.changeDetectorRef.markForCheck();
            fixture.detectChanges();
            await fixture.whenStable();

            return fixture.nativeElement.textContent;
        };

        return { host, seen };
    };

    it('shows a component by its class, and what stands inside while there is none', async () => {
        const { host, seen } = await setUp();
        expect(await seen()).toBe('nothing');
        expect(host.dynamic().callComponentFunction('greet', ['Hi'])).toBeUndefined();

        host.component.set(KnownComponent);
        expect(await seen()).toBe('Ann');
        expect(host.dynamic().callComponentFunction('greet', ['Hi'])).toBe('Hi Ann');
        expect(host.dynamic().callComponentFunction('leave')).toBeUndefined();
        host.data()['name'] = 'Bob';
        expect(await seen()).toBe('Bob');

        host.component.set(undefined);
        expect(await seen()).toBe('nothing');
    });

    it('attaches a component that was made elsewhere, and tells it what changes', async () => {
        const { host, seen } = await setUp();
        const made = createComponent(MadeComponent, { environmentInjector: TestBed.inject(EnvironmentInjector) });
        host.component.set(made);
        expect(await seen()).toBe('made');
        expect(made.instance).toMatchObject({ name: 'Ann', componentContainer: { tagName: 'CORE-DYNAMIC-COMPONENT' } });

        made.instance.ngOnChanges.mockClear();
        host.data()['added'] = 2;
        await seen();
        expect(made.instance).toMatchObject({ added: 2 });
        expect(made.instance.ngOnChanges).toHaveBeenCalledExactlyOnceWith({
            added: { previousValue: null, currentValue: 2, firstChange: true },
        });

        host.component.set(undefined);
        expect(await seen()).toBe('nothing');
        expect(made.hostView.destroyed).toBe(true);
    });
});
