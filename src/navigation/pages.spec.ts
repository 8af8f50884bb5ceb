import { TestBed } from '@angular/core/testing';

import { provideTesting } from '@testing/providers';

import { CorePages } from './pages';

describe('CorePages', () => {
    it('loads a page on first use and names one that is missing', async () => {
        TestBed.configureTestingModule({ providers: provideTesting() });
        const pages = TestBed.inject(CorePages);
        class Page {}
        pages.register({ TestPage: async () => Page });

        await expect(pages.load('TestPage')).resolves.toBe(Page);
        await expect(pages.load('Other')).rejects.toThrow("There is no page 'Other'.");
    });
});
