import { TestBed } from '@angular/core/testing';

import { CoreUserProvider } from '@core/user/providers/user';
import { provideTesting } from '@testing/providers';

import { CoreUserParticipantsComponent } from './participants';

describe('The participants of a course', () => {
    it('are complete when the list is read anew while more of them are on their way', async () => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        TestBed.overrideComponent(CoreUserParticipantsComponent, { set: { template: '', imports: [] } });
        const late = Promise.withResolvers<void>();
        const read = vi.spyOn(TestBed.inject(CoreUserProvider), 'getParticipants').mockImplementation(async (_, first = 0) => {
            await (first === 4 && late.promise);

            return { participants: [first + 1, first + 2].map((id) => ({ id, fullname: `${id}` })), canLoadMore: true };
        });
        const fixture = TestBed.createComponent(CoreUserParticipantsComponent);
        fixture.componentRef.setInput('courseId', 2);
        const content = fixture.componentInstance['content']();
        const loadMore = () => content.list.loadMore(() => undefined);
        await content.load();
        await loadMore();
        expect(read.mock.lastCall![1]).toBe(2);

        const loads = [content.refresh!(), loadMore()];
        await loads[0];
        late.resolve();
        await loads[1];
        expect(content.list.entries().map(({ id }) => id)).toEqual([1, 2]);
    });
});
