import { TestBed } from '@angular/core/testing';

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

    it('asks until the screen is full, and after a failure only when the user wants it', async () => {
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
});
