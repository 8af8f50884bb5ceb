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
        const contacts = screen['contacts'];
        await Promise.all([screen.loadMore(contacts), screen.loadMore(contacts)]);
        expect(contacts.entries()).toEqual(people);

        // People come back after a while: what they had asked for stays.
        await screen['found'].load();
        expect(contacts.entries()).toEqual(people);
    });

    it('shows what was searched last, and nothing once the field was cleared', async () => {
        TestBed.configureTestingModule({ imports: [TestStackModule], providers: [provideTesting()] });
        const provider = TestBed.inject(AddonMessagesProvider);
        const answers = new Map(['slow', 'quick', 'late'].map((query) => [query, Promise.withResolvers<void>()]));
        vi.spyOn(provider, 'searchUsers').mockImplementation(async (query) => {
            await answers.get(query)!.promise;
            const contacts = [{ id: 1, fullname: query } as AddonMessagesMember];

            return { contacts, nonContacts: [], canLoadMoreContacts: false, canLoadMoreNonContacts: false };
        });
        vi.spyOn(provider, 'searchMessages').mockResolvedValue({ messages: [], canLoadMore: false });
        const screen = TestBed.createComponent(AddonMessagesSearchPage).componentInstance;
        const open = vi.spyOn(screen, 'openConversation').mockReturnValue();
        const shown = () => screen['contacts'].entries().map(({ fullname }) => fullname);

        const searches = [screen.search('slow'), screen.search('quick')];
        answers.get('quick')!.resolve();
        await searches[1];
        answers.get('slow')!.resolve();
        await searches[0];
        expect([shown(), open.mock.calls.length]).toEqual([['quick'], 1]);

        const late = screen.search('late');
        screen['clear']();
        answers.get('late')!.resolve();
        await late;
        expect([shown(), screen['isSearching'](), open.mock.calls.length]).toEqual([[], false, 1]);
    });
});
