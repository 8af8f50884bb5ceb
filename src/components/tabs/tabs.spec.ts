import { ChangeDetectionStrategy, Component, signal, viewChild } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { CoreAppProvider } from '@providers/app';
import { provideTesting } from '@testing/providers';

import { CoreTabComponent } from './tab';
import { CoreTabsComponent } from './tabs';

@Component({
    selector: 'core-test-host',
    template: `
        <core-tabs [selectedIndex]="first()" [hideUntil]="isLoaded()" (ionChange)="changes.push($event.title())">
            @for (name of names(); track name) {
                <core-tab [title]="name" [enabled]="name !== 'closed'" [show]="name !== 'hidden'">
                    <ng-template
                        ><p>{{ name }}</p></ng-template
                    >
                </core-tab>
            }
        </core-tabs>
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreTabComponent, CoreTabsComponent],
})
class HostComponent {
    readonly first = signal(0);
    readonly isLoaded = signal(true);
    readonly names = signal(['a', 'b', 'closed', 'hidden', 'c']);
    readonly changes: string[] = [];
    readonly tabs = viewChild.required(CoreTabsComponent);
}

describe('CoreTabsComponent', () => {
    const setUp = async (prepare: (host: HostComponent) => void = () => undefined) => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        const fixture = TestBed.createComponent(HostComponent);
        const host = fixture.componentInstance;
        prepare(host);
        fixture.autoDetectChanges();
        document.body.append(fixture.nativeElement);
        await fixture.whenStable();
        // Nothing has a place on screen here.
        fixture.nativeElement.querySelector('core-tabs').getClientRects = () => [{}];
        const selected = () => host.tabs().getSelected()?.title();
        const built = () => [...fixture.nativeElement.querySelectorAll('p')].map(({ textContent }) => textContent);

        return { host, tabs: host.tabs(), selected, built, settle: () => fixture.whenStable() };
    };

    it('builds a pane when its tab is first selected, and keeps it', async () => {
        const { host, tabs, selected, built, settle } = await setUp();
        expect(built()).toEqual(['a']);
        for (const index of [1, 1, 2, 3]) {
            tabs.selectTab(index);
        }
        await settle();
        expect([selected(), built(), host.changes]).toEqual(['b', ['a', 'b'], ['a', 'b']]);
        tabs.selectTab(-1);
        expect(selected()).toBe('a');
    });

    it.each([
        [2, 'a'],
        [3, 'a'],
        [4, 'c'],
        [9, 'a'],
    ])('asked to start with tab %i, selects %s', async (index, expected) => {
        const { selected } = await setUp((host) => host.first.set(index));
        expect(selected()).toBe(expected);
    });

    it('waits until there is something to show', async () => {
        const { host, selected, settle } = await setUp((component) => component.isLoaded.set(false));
        expect(selected()).toBeUndefined();
        host.isLoaded.set(true);
        await settle();
        expect(selected()).toBe('a');
    });

    it('keeps the selected tab when others come before it or go', async () => {
        const { host, tabs, selected, settle } = await setUp();
        tabs.selectTab(4);
        host.names.set(['new', 'a', 'c']);
        await settle();
        expect([selected(), tabs.getIndex(tabs.getSelected()!)]).toEqual(['c', 2]);
        host.names.set(['new', 'a']);
        await settle();
        expect(selected()).toBe('new');
    });

    it('goes back through the tabs that were selected, and then lets the page be left', async () => {
        const { host, tabs, selected, settle } = await setUp();
        const app = TestBed.inject(CoreAppProvider);
        const leave = vi.fn(() => true);
        app.registerBackButtonAction(leave, 500);
        tabs.selectTab(4);
        tabs.selectTab(1);
        host.names.set(['0', 'a', 'b', 'c']);
        await settle();

        const seen = [];
        while (!leave.mock.calls.length) {
            await app.backButtonAction();
            seen.push(selected());
        }
        expect(seen).toEqual(['c', 'a', 'a']);

        tabs.selectTab(3);
        tabs.ionViewDidLeave();
        await app.backButtonAction();
        expect(selected()).toBe('c');
    });
});
