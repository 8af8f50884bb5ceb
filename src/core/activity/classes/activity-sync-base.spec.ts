import { Service } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { CoreSitesProvider } from '@providers/sites';
import { provideTesting } from '@testing/providers';

import { CoreCourseModulePrefetchHandler } from '@core/course/downloads/module-prefetch-handler';
import { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreCourseActivitySyncBaseProvider } from './activity-sync-base';

@Service()
class ChoiceSync extends CoreCourseActivitySyncBaseProvider {
    readonly download = vi.fn().mockResolvedValue(undefined);

    constructor() {
        super('ChoiceSync', 'choice', 'choice');
        const handler = { download: this.download } as unknown as CoreCourseModulePrefetchHandler;
        vi.spyOn(this.prefetchDelegate, 'getPrefetchHandlerFor').mockReturnValue(handler);
    }

    setUpdates(...names: string[]): void {
        vi.spyOn(this.prefetchDelegate, 'getModuleUpdates').mockResolvedValue(
            names.length ? { id: 1, updates: names.map((name) => ({ name })) } : {},
        );
    }
}

describe('An activity that the user changed on the site', () => {
    it.each([
        [[], undefined, 'a', false],
        [['answers'], undefined, 'a', true],
        [['answers', 'introfiles'], undefined, 'a', false],
        [['answers', 'introfiles'], /^$/, 'a', true],
        // Only the current account's copy is brought up to date.
        [['answers'], undefined, 'b', false],
    ])('changed: %o; left alone after %s; account %s: downloaded again: %s', async (names, regex, siteId, isDownloaded) => {
        TestBed.configureTestingModule({ providers: provideTesting() });
        vi.spyOn(console, 'debug').mockReturnValue();
        vi.spyOn(TestBed.inject(CoreSitesProvider), 'isCurrentSite').mockImplementation((id) => id === 'a');
        const sync = TestBed.inject(ChoiceSync);
        sync.setUpdates(...names);
        await sync.prefetchAfterUpdate({ id: 1 } as CoreCourseModuleData, 2, regex, siteId);
        expect(sync.download.mock.calls.length).toBe(Number(isDownloaded));
    });
});
