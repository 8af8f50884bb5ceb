import { TestBed } from '@angular/core/testing';

import { CoreEventsProvider } from './events';

describe('CoreEventsProvider', () => {
    let events: CoreEventsProvider;
    let heard: unknown[];
    const hear = (name: string) => (data: unknown) => void heard.push([name, data]);

    beforeEach(() => {
        vi.spyOn(console, 'debug').mockReturnValue();
        vi.spyOn(console, 'error').mockReturnValue();
        heard = [];
        events = TestBed.inject(CoreEventsProvider);
    });

    afterEach(() => vi.restoreAllMocks());

    it('tells listeners in their order, each only of the account that it asked for', () => {
        events.trigger('test_x', { early: true }, 'a');
        events.on('test_x', hear('all'));
        events.on('test_x', hear('a'), 'a');
        events.onMultiple(['test_x', 'test_y'], hear('b'), 'b');

        events.trigger('test_x', undefined, 'a');
        events.trigger('test_y', { id: 1 }, 'b');
        events.trigger('test_x', 5);

        expect(heard).toEqual([
            ['all', { siteId: 'a' }],
            ['a', { siteId: 'a' }],
            ['b', { id: 1, siteId: 'b' }],
            ['all', 5],
        ]);
    });

    it('goes on when a listener fails, leaves or joins while an event is told', () => {
        const once = events.on('test_x', () => {
            once.off();
            second.off();
            events.on('test_x', hear('late'));
            throw new Error('Broken');
        });
        const second = events.on('test_x', hear('gone'));
        events.on('test_x', hear('last'));

        events.trigger('test_x', 1);
        events.trigger('test_x', 2);

        expect(heard).toEqual([
            ['last', 1],
            ['last', 2],
            ['late', 2],
        ]);
    });

    it('tells a unique event once, also to those who come later', () => {
        events.on('test_x', hear('early'));
        events.triggerUnique('test_x', 1);
        events.triggerUnique('test_x', 2);
        events.on('test_x', hear('later'), 'a');

        expect(heard).toEqual([
            ['early', 1],
            ['later', 1],
        ]);
    });
});
