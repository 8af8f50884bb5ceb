import { ChangeDetectionStrategy, Component, inject, input } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { NAV_PAGE, NavController } from '@navigation/nav-controller';
import { CoreNavComponent } from '@navigation/nav';
import { provideTesting } from '@testing/providers';
import { TestStack } from '@testing/stack';

import { CoreSplitViewComponent } from './split-view';

@Component({
    selector: 'core-nav',
    template: '',
    changeDetection: ChangeDetectionStrategy.OnPush,
    providers: [{ provide: CoreNavComponent, useExisting: TestNavComponent }],
})
class TestNavComponent {
    readonly root = input('');
    readonly stack = new TestStack(inject(NavController));
    readonly controller = this.stack.controller;

    instanceOf(): undefined {
        return undefined;
    }
}

describe('CoreSplitViewComponent', () => {
    afterEach(() => vi.unstubAllGlobals());

    /** In a wide window. */
    const createView = async () => {
        const media = Object.assign(new EventTarget(), { matches: true });
        vi.stubGlobal('matchMedia', () => media);
        const master = new TestStack();
        await master.controller.setRoot('TestList');
        TestBed.configureTestingModule({
            providers: [
                provideTesting(),
                { provide: NavController, useValue: master.controller },
                { provide: NAV_PAGE, useValue: master.controller.active() },
            ],
        });
        TestBed.overrideComponent(CoreSplitViewComponent, {
            remove: { imports: [CoreNavComponent] },
            add: { imports: [TestNavComponent] },
        });
        const fixture = TestBed.createComponent(CoreSplitViewComponent);
        fixture.autoDetectChanges();
        const view = fixture.componentInstance;
        const details = view.getDetailsNav();
        const settle = async () => {
            await fixture.whenStable();
            await details.settled();
            await fixture.whenStable();
        };
        const names = () => details.pages().map(({ name }) => name);
        const resize = async (isWide: boolean) => {
            media.matches = isWide;
            media.dispatchEvent(new Event('change'));
            await settle();
        };
        await settle();

        return { details, fixture, master, names, resize, settle, view };
    };

    it('keeps the page of an item when the window crosses the width, and asks it only while it is there', async () => {
        const { details, master, names, resize, view } = await createView();

        // Who chooses another item while the first one is still opening gets the one chosen last.
        void view.push('TestFirst');
        await view.push('TestItem');
        expect(names()).toEqual(['TestItem']);
        const item = details.active();

        await resize(false);
        expect(names()).toEqual(['CoreSplitViewPlaceholderPage', 'TestItem']);
        expect(details.active()).toBe(item);
        await resize(true);
        expect(details.pages()).toEqual([item]);
        expect(details.active()).toBe(item);

        const { stack } = (view as unknown as { details(): TestNavComponent }).details();
        stack.hooks = { TestItem: { ionViewCanLeave: () => false } };
        await expect(master.controller.canLeave()).resolves.toBe(false);
        stack.hooks = {};
        await resize(false);
        await details.pop();
        stack.hooks = { TestItem: { ionViewCanLeave: () => false } };
        await expect(master.controller.canLeave()).resolves.toBe(true);
    });

    it.each([
        { place: 'beside its list', isWide: true, hasChosen: false, expected: ['one'] },
        { place: 'where somebody has chosen another one', isWide: true, hasChosen: true, expected: [] },
        { place: 'in a narrow window', isWide: false, hasChosen: false, expected: [] },
    ])('opens the first item when the list comes, and never by turning a phone: $place', async (given) => {
        const { details, fixture, resize, settle, view } = await createView();
        const opened: unknown[] = [];
        view.openFirst.subscribe((item) => {
            opened.push(item);
            void view.push('TestItem');
        });
        await resize(given.isWide);
        if (given.hasChosen) {
            await view.push('TestItem');
        }
        for (const first of ['one', 'two']) {
            fixture.componentRef.setInput('first', first);
            await settle();
        }
        await resize(false);
        if (view.hasItem()) {
            await details.pop();
        }
        await resize(true);
        expect(opened).toEqual(given.expected);
        expect(view.hasItem()).toBe(false);
    });
});
