import { Service } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { AddonModChoiceModule } from '@addon/mod/choice/choice.module';
import { AddonModChoiceProvider } from '@addon/mod/choice/providers/choice';
import { AddonModChoiceSyncProvider } from '@addon/mod/choice/providers/choice-sync';
import { CoreSitesProvider } from '@providers/sites';
import { useActivities } from '@testing/activities';
import { provideTesting } from '@testing/providers';

import { CoreCourseModulePrefetchDelegate } from '@core/course/downloads/module-prefetch-delegate';
import { CoreCourseModulePrefetchHandler } from '@core/course/downloads/module-prefetch-handler';
import { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreCourseActivitySyncBaseProvider } from './activity-sync-base';
import { AddonModChoiceOfflineProviderForScripts } from '@addon/mod/choice/providers/choice-offline-for-scripts';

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

describe('Work that was sent', () => {
    const tests = useActivities(AddonModChoiceModule);

    it('keeps nothing waiting until its activity is downloaded again', async () => {
        const { instance, course } = await tests.getModule('Which beach shall we clean?');
        const id = Number(instance);
        const options = await TestBed.inject(AddonModChoiceProvider).getOptions(id);
        const offline = TestBed.inject(AddonModChoiceOfflineProviderForScripts);
        const sync = TestBed.inject(AddonModChoiceSyncProvider);
        const delegate = TestBed.inject(CoreCourseModulePrefetchDelegate);
        const downloads = [Promise.withResolvers<void>(), Promise.withResolvers<void>()];
        const download = vi.fn().mockReturnValueOnce(downloads[0].promise).mockReturnValueOnce(downloads[1].promise);
        const handler = { download } as unknown as CoreCourseModulePrefetchHandler;
        vi.spyOn(delegate, 'getPrefetchHandlerFor').mockReturnValue(handler);
        vi.spyOn(delegate, 'getModuleUpdates').mockResolvedValue({ id, updates: [{ name: 'answers' }] });

        for (const option of options.filter(({ checked }) => !checked).slice(0, 2)) {
            await offline.saveResponse(id, 'A beach', course!, [option.id]);
            const [{ userid }] = await offline.getResponses();
            expect(await sync.syncActivity(id)).toMatchObject({ updated: true });
            const editing = sync.startEditing(sync.getSyncId(id, userid));
            await editing.ready;
            editing.end();
        }
        await vi.waitUntil(() => download.mock.calls.length);

        // What was read for the first copy may be older than the second answer.
        downloads[0].resolve();
        await vi.waitUntil(() => download.mock.calls.length === 2);
    });
});
