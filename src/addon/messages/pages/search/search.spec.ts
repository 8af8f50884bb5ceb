import { TestBed } from '@angular/core/testing';

import { provideTesting } from '@testing/providers';
import { TestStackModule } from '@testing/stack';

import { AddonMessagesProvider } from '../../providers/messages';
import type { AddonMessagesMember } from '../../providers/records';
import { AddonMessagesSearchPage } from './search';

describe('The search of messages', () => {
    it('lists nobody twice when people ask for more twice', async () => {
        TestBed.configureTestingModule({ imports: [TestStackModule], providers: [provideTesting()] });
        const people = [1, 2, 3, 4].map((id) => ({ id, fullname: `Ann ${id}` }) as AddonMessagesMember);
        const provider = TestBed.inject(AddonMessagesProvider);
        const more = { nonContacts: [], canLoadMoreContacts: true, canLoadMoreNonContacts: false };
        vi.spyOn(provider, 'searchUsers').mockImplementation((_query, from = 0) =>
            Promise.resolve({ ...more, contacts: people.slice(from, from + 2) }),
        );
        vi.spyOn(provider, 'searchMessages').mockResolvedValue({ messages: [], canLoadMore: false });
        const screen = TestBed.createComponent(AddonMessagesSearchPage).componentInstance;
        vi.spyOn(screen, 'openConversation').mockReturnValue();
        await screen.search('Ann');
        await Promise.all([screen.search('Ann', 'contacts'), screen.search('Ann', 'contacts')]);
        expect(screen['contacts'].results()).toEqual(people);
    });
});
