import { TestBed } from '@angular/core/testing';

import { provideTesting } from '@testing/providers';

import { CoreChartComponent } from './chart';

describe('CoreChartComponent', () => {
    it.each(['bar', 'horizontalBar'])('lists each value of a %s in its colour, and cleans a label once', async (type) => {
        // Drawing is the library's business.
        const nothing: unknown = new Proxy(() => undefined, {
            get: (_target, key) => (key === 'width' ? 10 : key === Symbol.toPrimitive ? () => 1 : nothing),
            apply: () => nothing,
        });
        vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockImplementation(function (this: HTMLCanvasElement) {
            return new Proxy({}, { get: (_target, key) => (key === 'canvas' ? this : nothing), set: () => true }) as never;
        });
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        const fixture = TestBed.createComponent(CoreChartComponent);
        const show = async (inputs: Record<string, unknown>, first: string) => {
            Object.entries(inputs).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
            fixture.autoDetectChanges();
            const items = () => [...fixture.nativeElement.querySelectorAll('li')] as HTMLElement[];
            await vi.waitFor(() => expect(items()[0]?.textContent.trim()).toBe(first));

            return items().map((item) => [item.textContent.trim(), item.querySelector<HTMLElement>('core-icon')!.style.color]);
        };

        const labels = ['x &lt; 5 and y &gt; 3', '<b>two</b>\nlines'];
        const inputs = { type, data: [4, 2], labels, filter: true };
        expect(await show(inputs, 'x < 5 and y > 3: 4')).toEqual([
            ['x < 5 and y > 3: 4', 'rgba(0, 100, 210, 0.6)'],
            ['two lines: 2', 'rgba(203, 61, 77, 0.6)'],
        ]);
        expect(await show({ data: [7, 2] }, 'x < 5 and y > 3: 7')).toHaveLength(2);
    });
});
