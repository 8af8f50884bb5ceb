import { TestBed } from '@angular/core/testing';

import { CoreEventsProvider } from '@providers/events';
import { logIn, type RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { provideTesting } from '@testing/providers';
import { TestStackModule } from '@testing/stack';

import { AddonMessagesProvider } from '../providers/messages';
import { AddonMessagesContactsComponent } from './contacts/contacts';
import { AddonMessagesDiscussionsComponent } from './discussions/discussions';

describe('The lists of sites without conversations', () => {
    let site: RunningDemoSite;
    let siteId: string;
    let messages: AddonMessagesProvider;

    beforeAll(async () => void (site = await startDemoSite({ port: 0, quiet: true })));
    afterAll(() => site.close());
    beforeEach(async () => {
        for (const level of ['log', 'debug', 'info', 'warn', 'error'] as const) {
            vi.spyOn(console, level).mockReturnValue();
        }
        site.control.reset();
        site.control.olderMessaging();
        TestBed.configureTestingModule({ imports: [TestStackModule], providers: [provideTesting()] });
        siteId = await logIn(site.url, 'student');
        messages = TestBed.inject(AddonMessagesProvider);
    });
    afterEach(() => vi.restoreAllMocks());

    it('search anew when people refresh what was found, or the error in its place', async () => {
        const fixture = TestBed.createComponent(AddonMessagesDiscussionsComponent);
        fixture.autoDetectChanges();
        const host = fixture.nativeElement as HTMLElement;
        await vi.waitUntil(() => host.querySelector('addon-messages-row'));
        site.control.fail('cut', 'core_message_data_for_messagearea_search_messages', 1);
        await fixture.componentInstance.searchMessage('weather');
        await vi.waitUntil(() => host.querySelector('core-load-error'));

        host.querySelector<HTMLElement>('.core-refresh')!.click();
        await vi.waitUntil(() => host.querySelector('addon-messages-row'));
        expect(host.querySelector('mark')?.textContent).toBe('weather');
    });

    it('have a new contact also when somebody was just searching', async () => {
        const fixture = TestBed.createComponent(AddonMessagesContactsComponent);
        fixture.autoDetectChanges();
        await fixture.whenStable();
        await fixture.componentInstance.performSearch('leilani');
        const read = vi.spyOn(messages, 'getAllContacts');
        const change = { userId: 14, contactRequestConfirmed: true } as const;
        TestBed.inject(CoreEventsProvider).trigger(AddonMessagesProvider.MEMBER_INFO_CHANGED_EVENT, change, siteId);
        await vi.waitUntil(() => read.mock.calls.length);
        expect(fixture.componentInstance['found'].value()).toHaveLength(1);
    });
});
