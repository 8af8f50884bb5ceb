import { TestBed } from '@angular/core/testing';

import { CoreConfigProvider } from '@providers/config';
import { CoreCronDelegate } from '@providers/cron';
import { CoreEventsProvider } from '@providers/events';
import { CoreFileProvider } from '@providers/file';
import { CoreFilepoolLists } from '@providers/filepool/lists';
import { CoreFilepoolStore } from '@providers/filepool/store';
import { CoreSitesProvider } from '@providers/sites';
import { CoreConstants } from '@singletons/constants';
import { logIn, RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { TestOverlays } from '@testing/overlays';
import { provideTesting } from '@testing/providers';

import { CoreSettingsHelper } from './settings-helper';

describe('CoreSettingsHelper', () => {
    let demo: RunningDemoSite;
    let settings: CoreSettingsHelper;
    let siteId: string;

    beforeAll(async () => void (demo = await startDemoSite({ port: 0, quiet: true })));
    afterAll(() => demo.close());

    beforeEach(async () => {
        demo.control.reset();
        vi.stubGlobal('matchMedia', (media: string) => Object.assign(new EventTarget(), { media, matches: true }));
        TestBed.configureTestingModule({ providers: provideTesting() });
        settings = TestBed.inject(CoreSettingsHelper);
        siteId = await logIn(demo.url);
    });

    afterEach(() => {
        vi.restoreAllMocks();
        vi.unstubAllGlobals();
    });

    describe('deleting what an account has downloaded', () => {
        let files: CoreFileProvider;
        const press = async (button: string) => (await TestBed.inject(TestOverlays).nextAlert()).press(button);
        const folder = () => files.getSiteFolder(siteId);

        beforeEach(async () => {
            files = TestBed.inject(CoreFileProvider);
            await files.writeFile(`${folder()}/filepool/book.txt`, 'downloaded');
            await files.writeFile(`${folder()}/offlineforum/1/photo.txt`, 'mine');
        });

        it('asks by the plain name of the site, and leaves what was not sent yet', async () => {
            const deleted = vi.fn();
            TestBed.inject(CoreEventsProvider).on(CoreEventsProvider.SITE_STORAGE_DELETED, deleted, siteId);

            const refused = settings.deleteSiteStorage('School', siteId);
            await press('core.cancel');
            await expect(refused).rejects.toBeDefined();
            expect(deleted).not.toHaveBeenCalled();

            const deletion = settings.deleteSiteStorage('<b>Tide</b>\nwater', siteId);
            await press('core.ok');
            await expect(deletion).resolves.toEqual({ cacheEntries: 0, spaceUsage: 'mine'.length });
            await expect(files.readFile(`${folder()}/offlineforum/1/photo.txt`)).resolves.toBe('mine');
            expect(deleted).toHaveBeenCalledOnce();
        });

        it('tells first how much that is, without opening files whose sizes are noted', async () => {
            const note = (name: string, size: number) =>
                TestBed.inject(CoreFilepoolStore).addFileToPool(siteId, name, {
                    ...{ url: '', stale: 0, downloadTime: 1, isexternalfile: 0, extension: '' },
                    ...{ path: `${folder()}/filepool/${name}`, size },
                });
            await files.writeFile(`${folder()}/filepool/film.webm`, 'short');
            await note('film.webm', 5000);
            await note('book.txt', 'downloaded'.length);
            await note('gone.webm', 70000);
            const site = await TestBed.inject(CoreSitesProvider).getSite(siteId);

            expect(await site.getSpaceUsage()).toBe(5000 + 'downloaded'.length + 'mine'.length);
            expect(await TestBed.inject(CoreFilepoolStore).getTotalSize(siteId)).toBe(5000 + 'downloaded'.length);
        });

        it('says so when files could not be deleted, and measures what is left', async () => {
            vi.spyOn(TestBed.inject(CoreFilepoolLists), 'deleteAllFiles').mockRejectedValue(new Error('locked'));
            const deletion = settings.deleteSiteStorage('School', siteId);
            await press('core.ok');

            await expect(deletion).resolves.toMatchObject({ spaceUsage: 'downloaded'.length + 'mine'.length });
            await vi.waitUntil(() => TestBed.inject(TestOverlays).alerts.length === 2);
        });
    });

    it('synchronises an account once, however often that is asked', async () => {
        const run = vi.spyOn(TestBed.inject(CoreCronDelegate), 'forceSyncExecution').mockResolvedValue();
        await Promise.all([settings.synchronizeSite(false, siteId), settings.synchronizeSite(false, siteId)]);
        expect(run).toHaveBeenCalledOnce();
        expect(settings.getSiteSyncPromise(siteId)).toBeUndefined();

        const site = TestBed.inject(CoreSitesProvider).getCurrentSite()!;
        const isSilent = vi.spyOn(site, 'isSilent').mockReturnValue(true);
        await expect(settings.synchronizeSite(false, siteId)).rejects.toThrow('core.serverconnection');
        isSilent.mockRestore();

        // It was silent, and is back.
        vi.spyOn(site, 'outlasts').mockResolvedValueOnce(true);
        await expect(settings.synchronizeSite(false, siteId)).resolves.toBeUndefined();

        await TestBed.inject(CoreSitesProvider).setSiteLoggedOut(siteId, true);
        await expect(settings.synchronizeSite(false, siteId)).rejects.toThrow('core.settings.cannotsyncloggedout');
        expect(settings.getSiteSyncPromise(siteId)).toBeUndefined();
    });

    it('shows the colours that the user chose, but those of a site that has only light ones', async () => {
        const { classList } = document.body;
        const isDark = () => document.documentElement.classList.contains('ion-palette-dark');
        const site = TestBed.inject(CoreSitesProvider).getCurrentSite()!;
        await TestBed.inject(CoreConfigProvider).set(CoreConstants.SETTINGS_COLOR_SCHEME, 'auto');

        settings.initDomSettings();
        await vi.waitUntil(() => classList.contains('scheme-auto'));
        expect(isDark()).toBe(true);
        expect(document.documentElement.style.fontSize).toBe('100%');

        site.setConfig({ tool_mobile_disabledfeatures: 'NoDelegate_DarkMode' });
        TestBed.inject(CoreEventsProvider).trigger(CoreEventsProvider.SITE_UPDATED, {}, siteId);
        await vi.waitUntil(() => classList.contains('scheme-light'));
        expect(isDark()).toBe(false);

        await TestBed.inject(CoreSitesProvider).logout();
        await vi.waitUntil(() => classList.contains('scheme-auto'));
    });
});
