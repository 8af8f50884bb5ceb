import { TestBed } from '@angular/core/testing';

import { provideTesting } from '@testing/providers';

import { CoreConfigProvider } from './config';

describe('CoreConfigProvider', () => {
    it('keeps the last value of each setting', async () => {
        TestBed.configureTestingModule({ providers: provideTesting() });
        const config = TestBed.inject(CoreConfigProvider);

        await expect(config.get('sound', false)).resolves.toBe(false);
        await expect(config.get('sound', null)).resolves.toBeNull();
        await expect(config.get('sound')).rejects.toThrow();
        await config.delete('sound');

        await config.set('sound', 1);
        await config.set('sound', 0);
        await config.set('size', 75.89);
        await expect(config.get('sound', true)).resolves.toBe(0);
        await expect(config.get('size', '62.5')).resolves.toBe(75.89);

        await config.delete('sound');
        await expect(config.get('sound', true)).resolves.toBe(true);
    });
});
