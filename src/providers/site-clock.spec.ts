import { TestBed } from '@angular/core/testing';

import { CoreSitesProvider } from '@providers/sites';
import { provideTesting } from '@testing/providers';

import { CoreSiteClockProvider } from './site-clock';

const DAY = 86_400_000;
const NOW = 1_000_000_000_000;

describe('The clock of a site', () => {
    const stored = new Map<string, number>();

    const start = async () => {
        TestBed.resetTestingModule();
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        vi.spyOn(TestBed.inject(CoreSitesProvider), 'getSite').mockResolvedValue({
            getLocalSiteConfig: async (name: string) => stored.get(name) ?? 0,
            setLocalSiteConfig: async (name: string, offset: number) => void stored.set(name, offset),
        } as never);
        const clock = TestBed.inject(CoreSiteClockProvider);
        await clock.recall('s1');

        return clock;
    };
    const getLead = (time: number) => Math.round((time - Date.now()) / 1000);

    beforeEach(() => {
        stored.clear();
        vi.useFakeTimers({ now: NOW });
    });
    afterEach(() => {
        vi.useRealTimers();
        vi.restoreAllMocks();
    });

    it.each([DAY, -DAY])('closes nothing once that of the device, wrong by %i, was set right', async (wrong) => {
        vi.setSystemTime(NOW + wrong);
        const first = await start();
        first.set(NOW / 1000, 's1');
        expect(getLead(first.getTime('s1'))).toBe(-wrong / 1000);
        await vi.advanceTimersByTimeAsync(0);

        vi.setSystemTime(NOW);
        const now = NOW / 1000;
        for (const clock of [first, await start()]) {
            expect(clock.getLastSecond('s1', now - 600, now + 600)).toBe(now);
            // What changes from now on is not taken for older than a download.
            expect(clock.getPastSecond('s1')).toBeLessThanOrEqual(now);
        }
    });

    it('keeps open what is open by its own time, also after a new start and without a network', async () => {
        (await start()).noteDate(new Date(NOW + DAY).toUTCString(), 's1', NOW);
        await vi.advanceTimersByTimeAsync(0);
        const clock = await start();
        const now = (NOW + DAY) / 1000;
        expect(clock.getLastSecond('s1', now - 600, now + 600)).toBe(now);
        expect(getLead(clock.now('s1'))).toBe(0);
    });

    it.each(['is told anew', 'only tells of the hand-in before'])(
        'shows the time that is left after a phone was locked between a hand-in and the next answer, which %s',
        async (answer) => {
            const clock = await start();
            clock.set(NOW / 1000, 's1');
            clock.noteChange(7, NOW / 1000, 's1');
            await vi.advanceTimersByTimeAsync(5000);
            clock.noteHandIn(7, Date.now(), 's1');
            await vi.advanceTimersByTimeAsync(180_000);
            // While it sleeps nothing runs but its clock.
            vi.setSystemTime(Date.now() + 600_000);
            const isNew = answer === 'is told anew';
            if (isNew) {
                clock.noteHandIn(7, Date.now(), 's1');
            }
            clock.noteChange(7, (isNew ? Date.now() : NOW + 5000) / 1000, 's1');
            expect([getLead(clock.now('s1')), clock.isKnown('s1')]).toEqual([0, isNew]);
        },
    );

    it('ends no attempt by the date of an answer, which may be that of a proxy', async () => {
        const clock = await start();
        const date = new Date(NOW + DAY).toUTCString();
        clock.noteDate(date, 's1', NOW);
        expect([getLead(clock.now('s1')), clock.isKnown('s1'), getLead(clock.getTime('s1'))]).toEqual([0, false, DAY / 1000]);
        clock.set(NOW / 1000, 's1');
        clock.noteDate(date, 's1', NOW);
        expect([getLead(clock.now('s1')), clock.isKnown('s1'), getLead(clock.getTime('s1'))]).toEqual([0, true, 0]);
    });
});
