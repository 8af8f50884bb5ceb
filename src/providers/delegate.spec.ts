import { Service } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { CoreEventsProvider } from './events';
import { CoreSitesProvider } from './sites';
import { provideTesting } from '@testing/providers';

import { CoreDelegate, CoreDelegateHandler } from './delegate';

interface TestHandler extends CoreDelegateHandler {
    type: string;
    getTitle?(count: number): string;
}

@Service()
class TestDelegate extends CoreDelegate<TestHandler> {
    protected override readonly handlerNameProperty = 'type';
    protected override readonly featurePrefix = 'TestDelegate_';
    protected override readonly defaultHandler = {
        name: 'Default',
        type: '',
        isEnabled: () => true,
        getTitle: (count: number) => `${count} things`,
    };
    readonly updates: string[][] = [];

    constructor() {
        super('TestDelegate');
    }

    protected override updateData(): void {
        this.updates.push(Object.keys(this.enabledHandlers));
    }
}

describe('CoreDelegate', () => {
    const sites = {
        current: 'a' as string,
        disabled: [] as string[],
        isLoggedIn: () => false,
        getCurrentSiteId: () => sites.current,
        getCurrentSite: () =>
            sites.current ? { isFeatureDisabled: (name: string) => sites.disabled.includes(name) } : undefined,
    };
    let delegate: TestDelegate;
    const handler = (type: string, isEnabled: TestHandler['isEnabled'] = () => true, getTitle?: TestHandler['getTitle']) => ({
        name: `Test${type}`,
        type,
        isEnabled,
        ...(getTitle && { getTitle }),
    });

    beforeEach(() => {
        Object.assign(sites, { current: '', disabled: [] });
        TestBed.configureTestingModule({ providers: [provideTesting(), { provide: CoreSitesProvider, useValue: sites }] });
        delegate = TestBed.inject(TestDelegate);
        sites.current = 'a';
    });

    it('knows its handlers too when it is first needed after the login', async () => {
        const late = TestBed.runInInjectionContext(() => new TestDelegate());
        late.registerHandler(handler('page'));
        await late.handlersInitPromise;
        expect(late.updates).toEqual([['page']]);
    });

    it('keeps the first handler of a key, and calls it, or the default one, with the handler as its object', async () => {
        expect(delegate.registerHandler(handler('page', undefined, () => 'page'))).toBe(true);
        expect(delegate.registerHandler(handler('page', undefined, () => 'other'))).toBe(false);
        delegate.registerHandler(handler('file'));
        expect(delegate.hasHandler('page')).toBe(true);
        expect(delegate.hasHandler('page', true)).toBe(false);
        expect(delegate.hasHandler('toString')).toBe(false);

        await delegate.updateHandlers();

        const titles = ['page', 'file', 'unknown'].map((type) => delegate.executeFunctionOnEnabled(type, 'getTitle', [2]));
        expect(titles).toEqual(['page', '2 things', '2 things']);
    });

    it('asks again which handlers may be used when the account or its site changes', async () => {
        const isEnabled = vi.fn(() => true);
        delegate.registerHandler(handler('page', isEnabled));
        delegate.registerHandler(handler('broken', () => Promise.reject()));
        sites.disabled = ['TestDelegate_Testpage'];

        await delegate.updateHandlers();
        expect(isEnabled).not.toHaveBeenCalled();

        sites.disabled = [];
        TestBed.inject(CoreEventsProvider).trigger(CoreEventsProvider.SITE_UPDATED, {}, 'a');
        await vi.waitFor(() => expect(delegate.updates).toEqual([[], ['page']]));

        // What comes late of an account that was left tells nobody that the handlers of the next one are known.
        sites.current = '';
        await delegate.updateHandlers();
        expect(delegate.hasHandler('page', true)).toBe(false);
        expect(delegate.updates).toHaveLength(2);
    });

    it('drops answers that come after the account changed, and tells about the latest update only', async () => {
        const answer = Promise.withResolvers<boolean>();
        delegate.registerHandler(handler('slow', () => (sites.current === 'a' ? answer.promise : false)));

        const first = delegate.updateHandlers();
        sites.current = 'b';
        const second = delegate.updateHandlers();
        await second;
        answer.resolve(true);
        await first;

        expect(delegate.hasHandler('slow', true)).toBe(false);
        expect(delegate.updates).toEqual([[]]);
    });
});
