import { Component, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { provideTesting } from '@testing/providers';

import { CoreLongListComponent } from './long-list';

@Component({
    selector: 'core-test-list',
    template: `
        <core-long-list [items]="items" [start]="start()">
            <ng-template let-item
                ><p>{{ item }}</p></ng-template
            >
        </core-long-list>
    `,
    imports: [CoreLongListComponent],
})
class ListComponent {
    readonly items = Array.from({ length: 50 }, (_, index) => index);
    readonly start = signal(5);
}

describe('CoreLongListComponent', () => {
    it('begins at the row that was asked for, and keeps what is drawn when its place changes', async () => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        const fixture = TestBed.createComponent(ListComponent);
        fixture.autoDetectChanges();
        const find = () => [...(fixture.nativeElement as HTMLElement).querySelectorAll('p')];
        const [first] = find();
        expect(first.textContent).toBe('5');

        fixture.componentInstance.start.set(6);
        await vi.waitFor(() => expect(find().map((row) => Number(row.textContent))).toEqual(fixture.componentInstance.items));
        expect(find()[5]).toBe(first);
    });
});
