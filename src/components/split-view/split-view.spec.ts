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

    it('keeps the page of an item when the window crosses the width, and asks it only while it is there', async () => {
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
});
