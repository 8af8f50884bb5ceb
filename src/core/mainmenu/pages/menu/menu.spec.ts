import { Component, input } from '@angular/core';
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { By } from '@angular/platform-browser';

import { CoreIonTabComponent } from '@components/ion-tabs/ion-tab';
import { NavController, NavParams } from '@navigation/nav-controller';
import { CorePage, CorePages } from '@navigation/pages';
import { CoreContentLinksDelegate } from '@core/contentlinks/providers/delegate';
import { CoreAppProvider } from '@providers/app';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { TestOverlays } from '@testing/overlays';
import { provideTesting } from '@testing/providers';
import { TestStack } from '@testing/stack';
import { useTexts } from '@testing/texts';

import { CoreRouter } from '../../providers/router';
import { CoreMainMenuDelegate, CoreMainMenuHandlerData } from '../../providers/delegate';
import { CoreMainMenuPage } from './menu';

@Component({ selector: 'core-test-page', template: '{{ id() }}' })
class TestPage {
    readonly id = input('');
}

describe('CoreMainMenuPage', () => {
    let root: TestStack;
    let records: Record<string, CoreMainMenuHandlerData>;
    let host: HTMLElement;
    let settle: () => Promise<void>;

    beforeEach(() => {
        root = new TestStack();
        TestBed.configureTestingModule({
            providers: [provideTesting(), { provide: NavController, useValue: root.controller }],
        });
        useTexts();
        resize(360, 640);
        const names = ['Home', 'Calendar', 'Messages', 'Notes', 'Grades', 'Tags'];
        records = Object.fromEntries(
            names.map((name) => [name, { icon: 'star', title: name, page: `Test${name}Page` as const }]),
        );
        records['Calendar'].onlyInMore = true;
        const load = async () => TestPage;
        TestBed.inject(CorePages).register({
            CoreMainMenuMorePage: load,
            TestOtherPage: load,
            ...Object.fromEntries(names.map((name) => [`Test${name}Page` as const, load])),
        });
        vi.spyOn(TestBed.inject(CoreSitesProvider), 'isLoggedIn').mockReturnValue(true);
    });

    afterEach(() => vi.unstubAllGlobals());

    function resize(width: number, height: number): void {
        vi.stubGlobal('innerWidth', width);
        vi.stubGlobal('innerHeight', height);
        window.dispatchEvent(new Event('resize'));
    }

    /** The handlers of a site become known. */
    function publish(): void {
        const delegate = TestBed.inject(CoreMainMenuDelegate) as unknown as { enabledHandlers: object; updateData(): void };
        delegate.enabledHandlers = Object.fromEntries(
            Object.entries(records).map(([name, data], index) => [
                name,
                { name, priority: 1000 - index, isEnabled: () => true, getDisplayData: () => data },
            ]),
        );
        delegate.updateData();
    }

    async function open(): Promise<ComponentFixture<CoreMainMenuPage>> {
        const fixture = TestBed.createComponent(CoreMainMenuPage);
        fixture.autoDetectChanges();
        host = fixture.nativeElement;
        settle = async () => {
            await fixture.whenStable();
            await new Promise((resolve) => setTimeout(resolve, 20));
            await fixture.whenStable();
        };
        await settle();

        return fixture;
    }

    const buttons = () => [...host.querySelectorAll<HTMLElement>('[role=tab]')];
    const names = () => buttons().map((button) => button.getAttribute('aria-label'));
    const selected = () => buttons().find((button) => button.ariaSelected === 'true' || button.matches('[aria-selected=true]'));
    const shown = () => host.querySelector<HTMLElement>('core-ion-tab:not(.core-ion-tab-hidden)')!;
    const redirect = (redirectPage: CorePage, redirectParams?: NavParams) =>
        TestBed.inject(CoreEventsProvider).trigger(CoreEventsProvider.LOAD_PAGE_MAIN_MENU, { redirectPage, redirectParams });

    it('shows as many tabs as fit, and keeps the one in use with its pages when it no longer does', async () => {
        publish();
        await open();
        expect(names()).toEqual(['Home', 'Messages', 'Notes', 'Grades', 'More']);

        buttons()[3].click();
        await settle();
        const tab = shown();
        const page = tab.querySelector('core-test-page');
        expect(page).not.toBeNull();

        resize(220, 640);
        await settle();
        expect(names()).toEqual(['Home', 'Messages', 'More']);
        expect(shown()).toBe(tab);

        resize(1024, 768);
        await settle();
        expect(names()).toEqual(['Home', 'Messages', 'Notes', 'Grades', 'Tags', 'More']);
        expect(host.querySelector('core-ion-tabs')!.getAttribute('tabsPlacement')).toBe('side');
        expect(shown().querySelector('core-test-page')).toBe(page);
        expect(selected()!.getAttribute('aria-label')).toBe('Grades');
    });

    it('opens only the last page asked for before the tabs were known, in its own tab', async () => {
        await open();
        redirect('TestOtherPage', { id: 'first' });
        expect(names()).toEqual([]);
        redirect('TestNotesPage', { id: 'second' });
        publish();
        await settle();
        expect(selected()!.getAttribute('aria-label')).toBe('Notes');
        await vi.waitFor(() => expect(shown().textContent).toBe('second'));
        expect(host.textContent).not.toContain('first');
    });

    it('opens a page without a tab too, and forgets parameters with the account that they were for', async () => {
        publish();
        await open();
        redirect('TestOtherPage', { id: 'other' });
        await settle();
        await vi.waitFor(() => expect(shown().textContent).toBe('other'));
        // The Tab key still leads to the menu.
        expect(buttons().filter(({ tabIndex }) => tabIndex === 0)).toHaveLength(1);
        expect(selected()).toBeUndefined();

        redirect('TestNotesPage', { id: 'mine' });
        await settle();
        await vi.waitFor(() => expect(shown().textContent).toBe('mine'));
        expect(records['Notes'].pageParams).toBeUndefined();
    });

    it('comes back to a page that is asked for again while another takes its place', async () => {
        publish();
        await open();
        redirect('TestOtherPage', { id: 'first' });
        await settle();
        redirect('TestOtherPage', { id: 'second' });
        await new Promise((resolve) => setTimeout(resolve));
        redirect('TestOtherPage', { id: 'first' });
        await vi.waitFor(() => expect(shown().textContent).toBe('first'));
    });

    it('opens a further page above what an earlier one led to, and asks nobody about a tab without a name', async () => {
        publish();
        const fixture = await open();
        redirect('TestOtherPage', { id: 'first' });
        const tab = fixture.debugElement.query(By.directive(CoreIonTabComponent)).componentInstance as CoreIonTabComponent;
        const ids = () => tab.controller?.pages().map(({ params }) => params['id']);
        await vi.waitFor(() => expect(ids()).toEqual(['first']));
        await tab.controller!.push('TestOtherPage', { id: 'second' });
        redirect('TestOtherPage', { id: 'third' });
        await vi.waitFor(() => expect(ids()).toEqual(['first', 'second', 'third']));
        expect(TestBed.inject(TestOverlays).alerts).toEqual([]);
    });

    it('opens an address once, in the account that is open', async () => {
        const action = vi.fn();
        const getActionsFor = vi
            .spyOn(TestBed.inject(CoreContentLinksDelegate), 'getActionsFor')
            .mockResolvedValue([{ message: '', icon: '', sites: ['a', 'b'], action }]);
        vi.spyOn(TestBed.inject(CoreSitesProvider), 'getCurrentSiteId').mockReturnValue('b');
        TestBed.inject(CoreAppProvider).setRootNavController(root.controller);
        await TestBed.inject(CoreRouter).enter({ url: 'https://a.example/x' });
        await open();
        publish();
        resize(400, 700);
        await vi.waitUntil(() => action.mock.calls.length);
        await settle();
        expect(getActionsFor).toHaveBeenCalledTimes(1);
        expect(action.mock.calls).toEqual([['b']]);
    });

    it('looks at the window again when the keyboard of an iPhone has closed', async () => {
        vi.spyOn(TestBed.inject(CoreAppProvider), 'isIOS').mockReturnValue(true);
        publish();
        await open();
        vi.stubGlobal('innerWidth', 220);
        const events = TestBed.inject(CoreEventsProvider);
        events.trigger(CoreEventsProvider.KEYBOARD_CHANGE, 300);
        await settle();
        expect(names()).toHaveLength(5);
        events.trigger(CoreEventsProvider.KEYBOARD_CHANGE, 0);
        await settle();
        expect(names()).toHaveLength(3);
    });

    it('leaves the tabs where they are while the keyboard of a tablet makes the window lower', async () => {
        vi.spyOn(TestBed.inject(CoreAppProvider), 'isHandheld').mockReturnValue(true);
        resize(1280, 700);
        publish();
        await open();
        const before = names();
        const placement = () => host.querySelector('core-ion-tabs')!.getAttribute('tabsPlacement');
        const field = document.body.appendChild(document.createElement('input'));
        field.focus();
        resize(1280, 330);
        await settle();
        expect([placement(), names()]).toEqual(['side', before]);

        field.remove();
        resize(1280, 330);
        await settle();
        expect(placement()).toBe('bottom');
    });

    it('leads to the login when nobody is logged in', async () => {
        vi.spyOn(TestBed.inject(CoreSitesProvider), 'isLoggedIn').mockReturnValue(false);
        await open();
        expect(root.names).toEqual(['CoreLoginInitPage']);
        expect(TestBed.inject(CoreAppProvider).isMainMenuOpen()).toBe(false);
    });
});
