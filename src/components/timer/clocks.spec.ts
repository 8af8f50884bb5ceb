import { TestBed } from '@angular/core/testing';

import { CoreChronoComponent } from '@components/chrono/chrono';
import { provideTesting } from '@testing/providers';
import { useTexts } from '@testing/texts';

import { CoreTimerComponent } from './timer';

describe('Clocks', () => {
    beforeEach(() => {
        vi.useFakeTimers({ now: 1_000_000_000_000 });
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        useTexts();
    });

    afterEach(() => vi.useRealTimers());

    it('count down to an end, and tell once when it has come', () => {
        const fixture = TestBed.createComponent(CoreTimerComponent);
        const finished = vi.fn();
        fixture.componentInstance.finished.subscribe(finished);
        fixture.componentRef.setInput('endTime', '1000000101');
        fixture.componentRef.setInput('timerText', 'Left');
        const look = (seconds: number) => {
            vi.advanceTimersByTime(seconds * 1000);
            fixture.detectChanges();
            const element = fixture.nativeElement as HTMLElement;

            return [element.textContent.replace(/\s+/g, ' ').trim(), /timeleft-\d+/.exec(element.innerHTML)?.[0]];
        };
        expect(look(0)).toEqual(['', undefined]);
        expect(look(1)).toEqual(['Left 00:01:40', undefined]);
        expect(look(1)).toEqual(['Left 00:01:39', 'timeleft-99']);
        expect(look(4)).toEqual(['Left 00:01:35', 'timeleft-95']);
        const said = () => document.querySelector('body > [role=status]')?.textContent;
        expect(said()).toBeFalsy();
        look(35);
        expect(said()).toMatch(/^Left (1 min|60 s)/);
        expect(look(60)).toEqual(['Time is up!', 'timeleft-0']);
        expect(said()).toBe('Time is up!');
        expect(finished).not.toHaveBeenCalled();
        look(5);
        expect(finished).toHaveBeenCalledOnce();
        // Whoever reads to the end of a later page does not find it there.
        look(10);
        expect(said()).toBe('');
    });

    it('follow an end that is moved, and tell each time that the last minute has begun', () => {
        const fixture = TestBed.createComponent(CoreTimerComponent);
        const told: string[] = [];
        fixture.componentInstance.ending.subscribe(() => told.push('ending'));
        fixture.componentInstance.finished.subscribe(() => told.push('finished'));
        const wait = (endTime: number, seconds: number) => {
            fixture.componentRef.setInput('endTime', endTime);
            fixture.detectChanges();
            vi.advanceTimersByTime(seconds * 1000);

            return told.splice(0);
        };
        expect(wait(1_000_000_100, 99)).toEqual(['ending']);
        expect(wait(1_000_000_200, 20)).toEqual([]);
        expect(wait(1_000_000_200, 90)).toEqual(['ending', 'finished']);
    });

    it.each([0, '', 'soon', undefined])('do not count down to %j', (endTime) => {
        const fixture = TestBed.createComponent(CoreTimerComponent);
        fixture.componentRef.setInput('endTime', endTime);
        fixture.detectChanges();
        const finished = vi.fn();
        fixture.componentInstance.finished.subscribe(finished);
        vi.advanceTimersByTime(1000);
        fixture.detectChanges();
        expect(finished).not.toHaveBeenCalled();
        expect(fixture.nativeElement.textContent.trim()).toBe('');
    });

    it('run, stop, go on and start again as their owner wants', () => {
        const fixture = TestBed.createComponent(CoreChronoComponent);
        const ended = vi.fn();
        fixture.componentInstance.onEnd.subscribe(ended);
        const set = (inputs: Record<string, unknown>, milliseconds = 0) => {
            Object.entries(inputs).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
            fixture.detectChanges();
            vi.advanceTimersByTime(milliseconds);

            return fixture.componentInstance.time();
        };
        expect(set({ startTime: 60000, endTime: 120000 }, 1000)).toBe(60000);
        expect(set({ running: true }, 1000)).toBe(61000);
        expect(set({ running: false }, 1000)).toBe(61000);
        expect(set({ running: true }, 59000)).toBe(120000);
        expect(ended).not.toHaveBeenCalled();
        expect(set({}, 1000)).toBe(120200);
        expect(ended).toHaveBeenCalledOnce();
        expect(set({ reset: true }, 1000)).toBe(60000);
    });
});
