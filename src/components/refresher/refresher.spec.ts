import { TestBed } from '@angular/core/testing';

import { provideTesting } from '@testing/providers';

import { CoreRefresherComponent } from './refresher';

describe('What is pulled down to load a page anew', () => {
    it('stays until the work is done, and goes also when that failed', async () => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        const fixture = TestBed.createComponent(CoreRefresherComponent);
        await fixture.whenStable();
        const element = fixture.nativeElement.querySelector('ion-refresher');
        element.complete = vi.fn();
        const work = Promise.withResolvers<void>();
        fixture.componentInstance.refresh.subscribe((waitFor) => waitFor(work.promise));

        element.dispatchEvent(new CustomEvent('ionRefresh'));
        await Promise.resolve();
        expect(element.complete).not.toHaveBeenCalled();
        work.reject(new Error('no connection'));
        await vi.waitFor(() => expect(element.complete).toHaveBeenCalledOnce());
    });
});
