import { ChangeDetectionStrategy, Component, signal, viewChild } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { provideTesting } from '@testing/providers';

import { CoreCompileHtmlComponent } from './compile-html';

type Data = Record<string, unknown>;

@Component({
    selector: 'core-test-host',
    template: `
        <core-compile-html
            [text]="text()"
            [javascript]="javascript()"
            [jsData]="data()"
            [forceCompile]="force()"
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
    readonly after = signal('after');
    readonly instances: Data[] = [];
    readonly compiled = viewChild.required(CoreCompileHtmlComponent);
}

describe('CoreCompileHtmlComponent', () => {
    let host: HostComponent;
    let element: HTMLElement;
    let settle: () => Promise<void>;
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

    beforeEach(() => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        const fixture = TestBed.createComponent(HostComponent);
        host = fixture.componentInstance;
        element = fixture.nativeElement;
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
});
