import { TestBed } from '@angular/core/testing';

import { provideTesting } from '@testing/providers';

import { CoreConfigProvider } from './config';

describe('CoreConfigProvider', () => {
    it('keeps', async () => {
        TestBed.configureTestingModule({ providers: provideTesting() });
        const config = TestBed.inject(CoreConfigProvider);
        await expect(config.get('a', false)).resolves.toBe(false);
        await expect(config.get('a')).rejects.toThrow();
        await config.set('a', 1);
        await config.set('a', 0);
        await expect(config.get('a', true)).resolves.toBe(0);
    });
});
