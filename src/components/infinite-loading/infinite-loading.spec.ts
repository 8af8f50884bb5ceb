import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { CoreLongListComponent } from '@components/long-list/long-list';
import { provideTesting } from '@testing/providers';
import { useTexts } from '@testing/texts';

import { CoreInfiniteLoadingComponent } from './infinite-loading';

describe('CoreInfiniteLoadingComponent', () => {
    /** Whether the end of the list is within reach; it is told whenever somebody starts to look. */
    let isNear: boolean;

    beforeEach(() => {
        isNear = true;
        class Observer {
            constructor(private readonly tell: (entries: { isIntersecting: boolean }[]) => void) {}
            observe = () => queueMicrotask(() => this.tell([{ isIntersecting: isNear }]));
            unobserve = () => undefined;
            disconnect = () => undefined;
        }
        vi.stubGlobal('IntersectionObserver', Observer);
    });

    afterEach(() => vi.unstubAllGlobals());

    const setUp = async () => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        useTexts();
        const fixture = TestBed.createComponent(CoreInfiniteLoadingComponent);
        fixture.autoDetectChanges();
        const loads: (() => void)[] = [];
        fixture.componentInstance.action.subscribe((complete) => loads.push(complete));
        const settle = async () => {
            for (let turn = 0; turn < 3; turn++) {
                await fixture.whenStable();
                await new Promise((resolve) => setTimeout(resolve));
            }
        };
        await settle();

        return { fixture, loads, settle };
    };

    it('asks until the screen is full, and after a failure only when the user wants it', async () => {
        const { fixture, loads, settle } = await setUp();
        expect(loads).toHaveLength(0);

        fixture.componentRef.setInput('enabled', true);
        await settle();
        expect(loads).toHaveLength(1);
        loads[0]();
        await settle();
        expect(loads).toHaveLength(2);

        fixture.componentRef.setInput('error', true);
        loads[1]();
        await settle();
        expect(loads).toHaveLength(2);
        fixture.nativeElement.querySelector('ion-button').click();
        expect(loads).toHaveLength(3);

        isNear = false;
        fixture.componentRef.setInput('error', false);
        loads[2]();
        loads[2]();
        await settle();
        expect(loads).toHaveLength(3);
    });

    it('waits until the list before it is drawn, which moves its end away', async () => {
        @Component({
            selector: 'core-test-list',
            template: `
                <core-long-list [items]="items"
                    ><ng-template let-item
                        ><p>{{ item }}</p></ng-template
                    ></core-long-list
                >
                <core-infinite-loading enabled (action)="ask()" />
            `,
            imports: [CoreInfiniteLoadingComponent, CoreLongListComponent],
        })
        class ListComponent {
            readonly items = Array.from({ length: 50 }, (_, index) => index);
            readonly ask = vi.fn(() => asked.push(fixture.nativeElement.querySelectorAll('p').length));
        }
        const asked: number[] = [];
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        useTexts();
        const fixture = TestBed.createComponent(ListComponent);
        fixture.autoDetectChanges();
        await vi.waitFor(() => expect(asked).toEqual([50]));
    });

    it('at the top of a list waits for somebody who comes back there', async () => {
        const { fixture, loads, settle } = await setUp();
        fixture.componentRef.setInput('position', 'top');
        fixture.componentRef.setInput('enabled', true);
        await settle();
        expect(loads).toHaveLength(0);
        fixture.nativeElement.querySelector('ion-button').click();
        isNear = false;
        loads[0]();
        await settle();
        expect(loads).toHaveLength(1);
    });
});
