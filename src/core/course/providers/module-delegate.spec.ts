import { computed } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import type { NavController } from '@navigation/nav-controller';
import { CoreConstants } from '@singletons/constants';
import { CoreSitePluginsLoading } from '@core/siteplugins/providers/loading';
import { CoreSitesProvider } from '@providers/sites';
import { provideTesting } from '@testing/providers';

import { CoreCourseModuleDelegate, CoreCourseModuleHandler, CoreCourseModuleHandlerData } from './module-delegate';
import { CoreCourseModuleData } from './records';

const { FEATURE_MOD_ARCHETYPE, MOD_ARCHETYPE_OTHER, MOD_ARCHETYPE_RESOURCE } = CoreConstants;

const createModule = (modname: string, values: Partial<CoreCourseModuleData> = {}): CoreCourseModuleData => ({
    id: 7,
    name: 'Tides',
    instance: 1,
    modname,
    ...values,
});

function createHandler(modName: string, values: Partial<CoreCourseModuleHandler> = {}): CoreCourseModuleHandler {
    return {
        name: `AddonMod${modName}`,
        modName,
        isEnabled: () => true,
        getData: ({ name }) => ({ icon: 'icon.svg', title: name }),
        getMainComponent: () => undefined,
        ...values,
    };
}

describe('CoreCourseModuleDelegate', () => {
    let delegate: CoreCourseModuleDelegate;

    beforeEach(async () => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        const site = { isFeatureDisabled: (name: string) => name === 'CoreCourseModuleDelegate_AddonModquiz' };
        const sites = TestBed.inject(CoreSitesProvider);
        vi.spyOn(sites, 'getCurrentSite').mockReturnValue(site as never);
        vi.spyOn(console, 'error').mockReturnValue();
        delegate = TestBed.inject(CoreCourseModuleDelegate);
        const handlers = [
            createHandler('label', { supportedFeatures: { [FEATURE_MOD_ARCHETYPE]: MOD_ARCHETYPE_RESOURCE } }),
            createHandler('quiz'),
            createHandler('wiki', { isEnabled: () => false }),
            createHandler('forum', {
                displayRefresherInSingleActivity: () => false,
                supportedFeatures: { [FEATURE_MOD_ARCHETYPE]: MOD_ARCHETYPE_RESOURCE },
                supportsFeature: () => undefined,
            }),
            createHandler('broken', {
                getData: () => {
                    throw new Error('x');
                },
            }),
        ];
        handlers.forEach((handler) => delegate.registerHandler(handler));
        await delegate.updateHandlers();
    });

    afterEach(() => vi.restoreAllMocks());

    it.each([
        ['label', { hasHandler: true, isDisabled: false, archetype: MOD_ARCHETYPE_RESOURCE, hasRefresher: true, isShown: true }],
        ['quiz', { hasHandler: true, isDisabled: true, archetype: MOD_ARCHETYPE_OTHER, hasRefresher: true, isShown: false }],
        ['wiki', { hasHandler: true, isDisabled: false, archetype: MOD_ARCHETYPE_OTHER, hasRefresher: true, isShown: false }],
        // What is worked out wins over the list.
        ['forum', { hasHandler: true, isDisabled: false, archetype: MOD_ARCHETYPE_OTHER, hasRefresher: false, isShown: true }],
        ['broken', { hasHandler: true, isDisabled: false, archetype: MOD_ARCHETYPE_OTHER, hasRefresher: true, isShown: false }],
        ['unknown', { hasHandler: false, isDisabled: false, archetype: MOD_ARCHETYPE_OTHER, hasRefresher: true, isShown: false }],
    ])('knows what a %s is like', (modname, expected) => {
        const data = delegate.getModuleDataFor(modname, createModule(modname), 2);

        expect({
            hasHandler: delegate.hasHandler(modname),
            isDisabled: delegate.isModuleDisabledInSite(modname),
            archetype: delegate.supportsFeature(modname, FEATURE_MOD_ARCHETYPE, MOD_ARCHETYPE_OTHER),
            hasRefresher: delegate.displayRefresherInSingleActivity(modname),
            isShown: !data.class?.startsWith('core-course-default-handler'),
        }).toEqual(expected);
    });

    it('says that the app cannot show a module, and offers the browser', async () => {
        const push = vi.fn();
        const event = { preventDefault: vi.fn(), stopPropagation: vi.fn() };
        const module = createModule('unknown', { url: 'https://x/' });
        const data = delegate.getModuleDataFor('unknown', module, 2);
        TestBed.inject(CoreSitePluginsLoading).setPluginsFetched();
        await data.action!(event as never, { push } as unknown as NavController, module, 2);

        expect(push.mock.calls[0].slice(0, 2)).toEqual(['CoreCourseUnsupportedModulePage', { module, courseId: 2 }]);
        expect(data.buttons).toHaveLength(1);
        expect(delegate.getModuleDataFor('unknown', createModule('unknown'), 2).buttons).toBeUndefined();
    });

    it('opens what a plug-in of the site brings after the list was drawn', async () => {
        const [plugins, push, action] = [TestBed.inject(CoreSitePluginsLoading), vi.fn(), vi.fn()];
        const event = { preventDefault: vi.fn(), stopPropagation: vi.fn() } as never;
        const nav = { push } as unknown as NavController;
        const module = createModule('logbook');
        const drawn = delegate.getModuleDataFor('logbook', module, 2);
        const opened = drawn.action!(event, nav, module, 2);
        const loaded = Promise.withResolvers<void>();
        plugins.registerSitePluginPromise('mod_logbook', loaded.promise);
        plugins.setPluginsFetched();
        await delegate.admitHandler(createHandler('logbook', { getData: () => ({ icon: '', title: 'Log', action }) }));
        loaded.resolve();
        await opened;
        expect(push).not.toHaveBeenCalled();
        expect(action).toHaveBeenCalledOnce();
        await drawn.action!(event, nav, module, 2);
        expect(action).toHaveBeenCalledTimes(2);
    });

    it('lets screens follow what a handler learns later', async () => {
        const data: CoreCourseModuleHandlerData = {
            icon: '',
            title: 'Forum',
            buttons: [{ icon: '', label: '', action: vi.fn() }],
        };
        delegate.registerHandler(createHandler('late', { getData: () => data }));
        await delegate.updateHandlers();
        const shown = delegate.getModuleDataFor('late', createModule('late'), 2);
        const text = computed(() => [shown.title, shown.extraBadge, shown.buttons![0].hidden].join());
        expect(text()).toBe('Forum,,');

        data.extraBadge = '3 unread';
        data.buttons![0].hidden = true;
        expect(text()).toBe('Forum,3 unread,true');
        expect({ ...shown }).toMatchObject({ title: 'Forum', extraBadge: '3 unread' });
    });
});
