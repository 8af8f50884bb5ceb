import { TestBed } from '@angular/core/testing';
import { EVENT_MANAGER_PLUGINS } from '@angular/platform-browser';

import { CoreGroupInfo, CoreGroupsProvider } from '@core/course/providers/groups';
import { CoreDrawnEntries } from '@navigation/drawn-entries';
import { provideTesting } from '@testing/providers';
import { TestStackModule } from '@testing/stack';

import { AddonModChatProvider } from '../../providers/chat';
import { AddonModChatSessionsPage } from './sessions';

describe('The list of what was said in a chat before', () => {
    it('names the group that it shows when another cannot be read', async () => {
        TestBed.configureTestingModule({
            imports: [TestStackModule],
            providers: [provideTesting(), { provide: EVENT_MANAGER_PLUGINS, useExisting: CoreDrawnEntries, multi: true }],
        });
        const groups = ['Divers', 'Walkers'].map((name, index) => ({ id: index + 1, name }));
        const info = { groups, separateGroups: true, visibleGroups: false } as CoreGroupInfo;
        vi.spyOn(TestBed.inject(CoreGroupsProvider), 'getActivityGroupInfo').mockResolvedValue(info);
        vi.spyOn(TestBed.inject(AddonModChatProvider), 'getSessions').mockImplementation((_id, groupId) =>
            groupId === 2 ? Promise.reject(new Error('Too late')) : Promise.resolve([]),
        );
        const fixture = TestBed.createComponent(AddonModChatSessionsPage);
        for (const name of ['courseId', 'cmId', 'chatId']) {
            fixture.componentRef.setInput(name, 1);
        }
        fixture.autoDetectChanges();
        const find = () => (fixture.nativeElement as HTMLElement).querySelector('select');
        await vi.waitUntil(find);
        const select = find()!;
        select.selectedIndex = 1;
        select.dispatchEvent(new Event('change'));
        await vi.waitUntil(() => !select.selectedIndex);
    });
});
