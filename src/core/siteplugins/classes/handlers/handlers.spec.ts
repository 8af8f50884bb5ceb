import { Injector } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { CoreBlockOnlyTitleComponent } from '@core/block/components/only-title-block/only-title-block';
import { CoreBlockPreRenderedComponent } from '@core/block/components/pre-rendered-block/pre-rendered-block';
import { CoreBlockDelegate } from '@core/block/providers/delegate';
import type { CoreCourseModuleData } from '@core/course/providers/records';
import { provideTesting } from '@testing/providers';

import { CoreSitePluginsBlockComponent } from '../../components/block/block';
import type { CoreSitePluginsHandlerOrigin } from '../../providers/kinds';
import type { CoreSitePluginsHandlerSchema } from '../../providers/records';
import { CoreSitePluginsProvider } from '../../providers/siteplugins';
import { CoreSitePluginsBlockHandler } from './block-handler';
import { CoreSitePluginsCourseOptionHandler } from './course-option-handler';
import { CoreSitePluginsModuleHandler } from './module-handler';

describe('handlers of plug-ins', () => {
    beforeEach(() => TestBed.configureTestingModule({ providers: provideTesting() }));
    afterEach(() => vi.restoreAllMocks());

    const create = <Handler>(
        type: new (origin: CoreSitePluginsHandlerOrigin) => Handler,
        schema: CoreSitePluginsHandlerSchema,
    ): Handler => {
        const plugin = { component: 'mod_logbook', addon: 'logbook', handlers: '' };
        const origin = { name: 'unique', key: 'logbook', title: 'Title', plugin, schema, initResult: { otherdata: {} } };

        return TestBed.runInInjectionContext(() => new type(origin));
    };

    it('show an activity as its text if it has no page, and on the page of its course as the plug-in wants it', async () => {
        const getContent = vi.spyOn(TestBed.inject(CoreSitePluginsProvider), 'getContent');
        const handler = create(CoreSitePluginsModuleHandler, {
            displaydata: { icon: 'icon' },
            method: 'view',
            coursepagemethod: 'row',
            offlinefunctions: { view: [] },
        });
        const module: CoreCourseModuleData = {
            id: 5,
            instance: 1,
            name: 'Log',
            modname: 'logbook',
            description: 'Text',
            noviewlink: true,
        };
        for (let time = 0; time < 2; time++) {
            module.handlerData = handler.getData(module, 1);
            expect(module.handlerData).toEqual({ icon: 'icon', title: 'Text', a11yTitle: '' });
            expect(module.description).toBe('');
        }

        getContent.mockResolvedValueOnce({ templates: [{ id: 'row', html: '<b>Row</b>' }], otherdata: {} });
        const row = handler.getData(module, 1, undefined, true);
        expect(row).toMatchObject({ title: 'Log', loading: true, showDownloadButton: true });
        await vi.waitUntil(() => !row.loading);
        expect(row.title).toBe('<b>Row</b>');

        vi.spyOn(console, 'error').mockReturnValue();
        getContent.mockRejectedValueOnce(new Error('offline'));
        const failed = handler.getData(module, 1, undefined, true);
        await vi.waitUntil(() => !failed.loading);
        expect(failed.title).toBe('Log');
    });

    it('choose how a block is shown', async () => {
        const show = (schema: CoreSitePluginsHandlerSchema, block = { instanceid: 1, name: 'flags', visible: true }) =>
            create(CoreSitePluginsBlockHandler, schema).getDisplayData(TestBed.inject(Injector), block, 'course', 2);

        expect(await show({ method: 'view', fallback: 'html' })).toMatchObject({
            class: 'block_flags',
            component: CoreSitePluginsBlockComponent,
        });
        expect(await show({ method: 'view', displaydata: { type: 'prerendered' } })).toMatchObject({
            component: CoreBlockPreRenderedComponent,
        });
        expect(await show({ method: 'view', displaydata: { type: 'title' } })).toMatchObject({
            component: CoreBlockOnlyTitleComponent,
            link: 'CoreSitePluginsPluginPage',
            linkParams: { method: 'view', args: { contextlevel: 'course', instanceid: 2 } },
        });

        const getFallback = vi.spyOn(TestBed.inject(CoreBlockDelegate), 'getBlockDisplayData');
        getFallback.mockResolvedValueOnce({ title: 'Other', component: CoreBlockPreRenderedComponent });
        expect(await show({ fallback: 'html' })).toMatchObject({ title: 'Title', component: CoreBlockPreRenderedComponent });
        expect(getFallback.mock.calls[0][1].name).toBe('html');
        vi.spyOn(console, 'error').mockReturnValue();
        getFallback.mockResolvedValueOnce(undefined);
        await expect(show({ fallback: 'unknown' })).rejects.toThrow();
    });

    it('wait for new limits before they say where they take part', async () => {
        const handler = create(CoreSitePluginsCourseOptionHandler, { restricttoenrolledcourses: false });
        handler.setInitResult({ otherdata: {}, restrict: { courses: [1] } });
        expect(await handler.isEnabledForCourse(2)).toBe(false);

        handler.updatingInit();
        handler.updatingInit();
        const answers = Promise.all([handler.isEnabledForCourse(1), handler.isEnabledForCourse(2)]);
        handler.setInitResult({ otherdata: {}, restrict: { courses: [2] } });
        expect(await answers).toEqual([false, true]);
    });
});
