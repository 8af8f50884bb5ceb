import { Injector } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { CoreBlockDelegate } from '@core/block/providers/delegate';
import { logIn, RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { provideTesting } from '@testing/providers';

import { CoreSitePluginsBlockHandler } from './block-handler';

describe('CoreSitePluginsBlockHandler', () => {
    let demo: RunningDemoSite;

    beforeAll(async () => void (demo = await startDemoSite({ port: 0, quiet: true })));
    afterAll(() => demo.close());

    it('gives up on types of blocks that stand in for each other', async () => {
        TestBed.configureTestingModule({ providers: provideTesting() });
        await logIn(demo.url);
        const blocks = TestBed.inject(CoreBlockDelegate);
        for (const [key, fallback] of [
            ['tides', 'moon'],
            ['moon', 'tides'],
        ]) {
            const plugin = { component: `block_${key}`, addon: `block_${key}`, handlers: '' };
            const origin = { name: key, key, title: key, plugin, schema: { fallback }, initResult: { otherdata: {} } };
            blocks.registerHandler(TestBed.runInInjectionContext(() => new CoreSitePluginsBlockHandler(origin)));
        }
        await blocks.updateHandlers();

        const block = { instanceid: 1, name: 'tides' } as Parameters<CoreBlockDelegate['getBlockDisplayData']>[1];
        await expect(blocks.getBlockDisplayData(TestBed.inject(Injector), block, 'course', 2)).rejects.toThrow("no block 'moon'");
    });
});
