import { TestBed } from '@angular/core/testing';

import { provideTesting } from '@testing/providers';

import { CoreStoreAccess } from './store-access';

describe('Access to the stored data', () => {
    afterEach(() => vi.unstubAllGlobals());

    it('needs no other tab where the browser blocks all that a page may store', async () => {
        const refuse = () => Promise.reject(new DOMException('', 'SecurityError'));
        vi.stubGlobal('navigator', { userAgent: '', language: 'en', locks: { request: refuse, query: refuse } });
        TestBed.configureTestingModule({ providers: provideTesting() });
        const access = TestBed.inject(CoreStoreAccess);
        access.connect({ take: () => Promise.resolve(false), release: () => Promise.resolve(true) });

        await vi.waitFor(() => expect(access.state()).toBe('here'));
    });
});
