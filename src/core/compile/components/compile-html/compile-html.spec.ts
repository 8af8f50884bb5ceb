import { R3Identifiers } from '@angular/compiler';
import { ChangeDetectionStrategy, Component, output, signal, Type, viewChild } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Subject } from 'rxjs';

import { TestOverlays } from '@testing/overlays';
import { provideTesting } from '@testing/providers';

import * as instructions from '../../classes/instructions';
import { CoreCompileProvider } from '../../providers/compile';
import { CoreCompileHtmlComponent } from './compile-html';

type Data = Record<string, unknown>;

@Component({ selector: 'core-test-ships', template: '', changeDetection: ChangeDetectionStrategy.OnPush })
class ShipsComponent {
    readonly names = signal(['Tern']);
    readonly added = output<ShipsComponent>();

    add(name: string): void {
        this.names.update((names) => [...names, name]);
        this.added.emit(this);
    }

    isSame(other: ShipsComponent): boolean {
        return other === this;
    }
}

@Component({
    selector: 'core-test-host',
    template: `
        <core-compile-html
            [text]="text()"
            [javascript]="javascript()"
            [jsData]="data()"
            [forceCompile]="force()"
            [extraImports]="parts()"
            (created)="instances.push($any($event))"
        />
        <b>{{ after() }}</b>
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreCompileHtmlComponent],
})
class HostComponent {
    readonly text = signal<string | undefined>(undefined);
    readonly javascript = signal<string | undefined>(undefined);
    readonly data = signal<Data>({});
    readonly force = signal<unknown>(false);
    readonly parts = signal<Type<unknown>[]>([]);
    readonly after = signal('after');
    readonly instances: Data[] = [];
    readonly compiled = viewChild.required(CoreCompileHtmlComponent);
}

describe('CoreCompileHtmlComponent', () => {
    let host: HostComponent;
    let element: HTMLElement;
    let settle: () => Promise<void>;
    let destroy: () => void;
    const seen = () => element.querySelector('.core-loading-content')?.textContent?.trim().replace(/\s+/g, ' ');
    const show = async (text: string, javascript?: string, data: Data = {}) => {
        const count = host.instances.length;
        host.text.set(text);
        host.javascript.set(javascript);
        host.data.set(data);
        await vi.waitFor(async () => {
            await settle();
            expect(host.instances.length).toBeGreaterThan(count);
        });
        await settle();
    };

    /** Ends once hardly anything is drawn for a while: work that earlier tests have left calls back too. */
    const rest = (count: () => number) =>
        vi.waitFor(async () => {
            const before = count();
            await new Promise((resolve) => setTimeout(resolve, 300));
            expect(count() - before).toBeLessThan(10);
        });

    afterEach(() => vi.restoreAllMocks());

    beforeEach(() => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        const fixture = TestBed.createComponent(HostComponent);
        host = fixture.componentInstance;
        element = fixture.nativeElement;
        destroy = () => fixture.destroy();
        settle = async () => {
            fixture.detectChanges();
            await new Promise((resolve) => setTimeout(resolve));
            fixture.detectChanges();
        };
    });

    it('shows loops, conditions, pipes and texts with lone signs, in the old and the new way of writing', async () => {
        await show(
            `<p *ngFor="let name of names; let last = last">{{ name | uppercase }}<i *ngIf="!last">,</i></p>
             @for (name of names; track name) { {{ name }} } <a unknown [other]="1">me@home.example</a>`,
            undefined,
            { names: ['ann', 'bob'] },
        );
        expect(seen()).toBe('ANN,BOB ann bob me@home.example');

        await show('<p>a { b } @if you want {{ text }}</p>', undefined, { text: '}' });
        expect(seen()).toBe('a { b } @if you want }');
    });

    it('takes all that authors may write of frames, windows, translators and plain texts', async () => {
        await show(
            `<i ngNonBindable>{{ plain }}</i> <b i18n="@@a > b" title='x i18n y' i18n-title="t">{{ name }}</b>
             <u (window:resize)="add()" (document:click)="add()" (body:keyup)="add()">{{ count }}</u>
             <iframe [allowFullscreen]="true"></iframe> <ion-label core-mark-required="true">Age</ion-label>`,
            'this.count = 0; this.add = function() { this.count++; };',
            { name: 'ann' },
        );
        expect(seen()).toMatch(/^{{ plain }}ann0Age\*/);
        expect(element.querySelector('b[title]')!.getAttribute('title')).toBe('x i18n y');
        expect(element.querySelector('iframe')!.allowFullscreen).toBe(true);
        window.dispatchEvent(new Event('resize'));
        document.dispatchEvent(new Event('click'));
        document.body.dispatchEvent(new Event('keyup'));
        await vi.waitFor(() => expect(element.querySelector('u')!.textContent).toBe('3'));
    });

    it('hands over parts of the app with plain values, by their names and in events', async () => {
        host.parts.set([ShipsComponent]);
        await show(
            `<core-test-ships #ships (added)="last = ships.isSame($event) && $event.names.length"></core-test-ships><u (click)="ships.add('Gull')">{{ ships.names }}</u>
             <i (click)="ships.names = ['Petrel']">{{ last }}</i><img src="assets/img/files/pdf-64.png" alt="" />`,
        );
        expect(element.querySelector('img')!.getAttribute('src')).toBe('assets/img/files/pdf.svg');
        expect(seen()).toBe('Tern');
        element.querySelector('u')!.click();
        await vi.waitFor(() => expect(seen()).toBe('Tern,Gull2'));
        element.querySelector('i')!.click();
        await vi.waitFor(() => expect(seen()).toBe('Petrel2'));
    });

    it('has all that the compiler calls', () => {
        // What only classes are made of, or what is left out for its size.
        const others =
            /^ɵɵ(foreign|dom(?!Property)|synthetic|defer|boundary|getBoundary|enable(Defer|Incremental)|animate|i18n|invalid|inject|directiveInject|replaceM|getReplaceM|ng[A-Z]|\w+Declaration$|get(Component|Inherited)|set|registerNg|define(Directive|Inject|NgModule|Pipe)|InjectorDef$|attachSource|(Control|InheritDefinition|HostDirectives|ExternalStyles)Feature$|domProperty$)/;
        const called = Object.values(R3Identifiers).flatMap((entry) => (entry as { name?: string | null }).name ?? []);
        const missing = called.filter((name) => name.startsWith('ɵɵ') && !others.test(name) && !(name in instructions));
        expect(called.length).toBeGreaterThan(100);
        expect(missing).toEqual([]);
    });

    it('keeps places apart that show the same template', async () => {
        await show('<p>{{ name }}</p>', undefined, { name: 'ann' });
        const other = TestBed.createComponent(HostComponent);
        other.componentInstance.data.set({ name: 'bob' });
        other.componentInstance.text.set('<p>{{ name }}</p>');
        await vi.waitUntil(() => {
            other.detectChanges();

            return other.nativeElement.textContent.includes('bob');
        });
        expect(seen()).toBe('ann');
    });

    it('runs the script before it draws, and shows what it does later', async () => {
        await show(
            '<button (click)="add()">{{ count }} {{ greeting }}</button>',
            `var that = this;
             this.count = 1;
             this.add = async function () { await null; await null; that.count += 1; };
             this.CoreUtilsProvider.isTrueOrOne('1') && (this.greeting = 'hi');`,
        );
        expect(seen()).toBe('1 hi');
        element.querySelector('button')!.click();
        await vi.waitFor(() => expect(seen()).toBe('2 hi'));
    });

    it('shows what a script changes in things that it holds, however it is called back', async () => {
        await show(
            '<i *ngFor="let step of steps">{{ step }}</i>',
            `var steps = this.steps = [], image = new Image(), stop = () => steps.push('stopped');
             setTimeout(() => {
                 steps.push('timer');
                 Promise.resolve().then(() => {
                     image.addEventListener('load', stop);
                     image.removeEventListener('load', stop);
                     image.addEventListener('load', () => setTimeout(() => steps.push('listener')));
                     image.onload = () => steps.push('property');
                     setTimeout(() => image.dispatchEvent(new Event('load')), 10);
                 });
             });`,
        );
        await vi.waitFor(() => expect(seen()).toBe('timerpropertylistener'));
    });

    it('shows what others change in things that a script has handed to them', async () => {
        const news = new Subject<string>();
        const record = { ships: [] as string[] };
        await show(
            '<i *ngFor="let ship of ships">{{ ship }}</i>',
            'var ships = this.ships; this.news.subscribe(function(ship) { ships.push(ship); });',
            { ships: record.ships, news },
        );
        Promise.resolve().then(() => news.next('Tern'));
        await vi.waitFor(() => expect(seen()).toBe('Tern'));
        setTimeout(() => record.ships.push('Gull'));
        await vi.waitFor(() => expect(seen()).toBe('TernGull'));
    });

    it.each([
        ['a promise', 'Promise.resolve().then(() => (this.loaded = true))'],
        ['a promise that waits for another', 'Promise.resolve().then(() => Promise.resolve()).then(() => (this.loaded = true))'],
        ['a timer', 'setTimeout(() => (this.loaded = true))'],
        ['a function that waits', 'this.wait()'],
        ['a promise that has it drawn', 'Promise.resolve().then(() => this.ChangeDetectorRef.detectChanges())'],
    ])('comes to rest when each drawing starts %s, and still shows what people do', async (_what, work) => {
        vi.spyOn(console, 'error').mockReturnValue();
        let drawn = 0;
        await show(
            '<p>{{ load() }}</p><button (click)="hits = hits + 1">{{ hits }}</button>',
            `this.hits = 0; this.wait = async () => { await null; this.loaded = true; };
             this.load = () => { this.count(); ${work}; return ''; };`,
            { count: () => void drawn++ },
        );
        await rest(() => drawn);
        element.querySelector('button')!.click();
        await vi.waitFor(() => expect(seen()).toBe('1'));
    });

    it('is not drawn while nothing happens, nor by a script that goes on after it was left', async () => {
        let drawn = 0;
        await show('<p>{{ count() }}</p>', 'this.timer = setInterval(() => { this.ticks = (this.ticks || 0) + 1; }, 1);', {
            count: () => void drawn++,
        });
        const { instances } = host;
        await vi.waitFor(() => expect(drawn).toBeGreaterThan(5));
        clearInterval(instances[0]['timer'] as number);
        await rest(() => drawn);

        destroy();
        const before = drawn;
        instances[0]['ticks'] = 0;
        await new Promise((resolve) => setTimeout(resolve, 5));
        expect(drawn).toBe(before);
    });

    it('empties a field that is sent as soon as something was entered', async () => {
        await show(
            '<input [(ngModel)]="text" /><button (click)="send()">{{ sent }}</button>',
            `this.text = ''; this.send = () => { this.sent = this.text; this.text = ''; };`,
        );
        const field = element.querySelector('input')!;
        field.value = 'Hello';
        field.dispatchEvent(new Event('input', { bubbles: true }));
        // Both are there before any timer, as on a busy phone.
        await Promise.resolve();
        element.querySelector('button')!.click();
        await vi.waitFor(() => expect(seen()).toBe('Hello'));
        await vi.waitFor(() => expect(field.value).toBe(''));
    });

    it('draws a template that fails apart from everything else, until its data comes', async () => {
        const told = vi.spyOn(console, 'error').mockReturnValue();
        await show('<p>before {{ a.b }} behind</p>', 'this.ngOnChanges = function() { this.changed = true; };');
        host.after.set('still alive');
        await settle();
        expect(element.querySelector('b')!.textContent).toBe('still alive');
        expect(told).toHaveBeenCalledWith(expect.stringContaining('Error showing template'), expect.any(Error), host.text());

        host.data.set({ a: { b: 'it works' } });
        await settle();
        expect(seen()).toBe('before it works behind');
        expect(host.instances[0]['changed']).toBe(true);
    });

    it('keeps what stood there when the next template has a mistake, and says so', async () => {
        const told = vi.spyOn(console, 'error').mockReturnValue();
        await show('<p>first</p>');
        host.text.set('<p>{{ what is this }}</p>');
        await settle();
        expect((await TestBed.inject(TestOverlays).nextAlert()).textContent).toContain('Template has some errors');
        expect(seen()).toBe('first');
        expect(host.instances).toHaveLength(1);
        expect(told).toHaveBeenCalledWith(expect.stringContaining('Error compiling template'), host.text());
    });

    it('goes on when the script fails at the end of its life', async () => {
        vi.spyOn(console, 'error').mockReturnValue();
        await show('<p>first</p>', 'this.ngAfterViewInit = this.ngOnDestroy = function() { this.missing(); };');
        await show('<p>second</p>', 'this.ngOnDestroy = function() { this.missing(); };');
        expect(seen()).toBe('second');
        expect(() => destroy()).not.toThrow();
    });

    it('begins anew when told to, and shows an empty template as nothing', async () => {
        await show('<p>{{ count }}</p>', 'this.count = 1;', { count: 7 });
        expect(seen()).toBe('1');
        host.instances[0]['count'] = 5;
        host.data.set({ count: 7, other: 1 });
        await settle();
        expect(seen()).toBe('5');

        host.force.set(1);
        await vi.waitFor(async () => {
            await settle();
            expect(seen()).toBe('1');
        });
        expect(host.instances).toHaveLength(2);

        await show('');
        expect(seen()).toBe('');
    });

    it('calls functions once the script has set them, and leaves nobody waiting', async () => {
        const calls = [
            host.compiled().callComponentFunction('greet', ['Ann']),
            host.compiled().callComponentFunction('greet', ['Bob']),
            host.compiled().callComponentFunction('missing'),
        ];
        expect(host.compiled().callComponentFunction('greet', [], false)).toBeUndefined();
        await show('', 'var calls = 0; this.greet = function(name) { return "Hi " + name + ++calls; };');
        expect(await Promise.all(calls)).toEqual(['Hi Bob1', 'Hi Bob1', undefined]);
        expect(host.compiled().callComponentFunction('greet', ['Eve'])).toBe('Hi Eve2');

        const other = TestBed.createComponent(HostComponent);
        other.detectChanges();
        const call = other.componentInstance.compiled().callComponentFunction('ionViewDidLeave');
        other.destroy();
        expect(await call).toBeUndefined();
    });

    it('shows the newest of several templates, whichever is ready last', async () => {
        const provider = TestBed.inject(CoreCompileProvider);
        const compile = provider.createAndCompileComponent.bind(provider);
        const gate = Promise.withResolvers<void>();
        vi.spyOn(provider, 'createAndCompileComponent').mockImplementationOnce(async (...args) => {
            await gate.promise;

            return compile(...args);
        });
        host.text.set('<p>old</p>');
        await settle();
        await show('<p>new</p>');
        gate.resolve();
        await settle();
        await settle();
        expect(seen()).toBe('new');
        expect(host.instances).toHaveLength(1);
    });
});
