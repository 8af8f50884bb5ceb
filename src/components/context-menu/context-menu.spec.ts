import { ChangeDetectionStrategy, Component, CUSTOM_ELEMENTS_SCHEMA, signal, viewChildren } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { PopoverController } from '@ionic/angular/popover-controller';

import { CoreNavBarButtonsComponent } from '@components/navbar-buttons/navbar-buttons';
import { provideTesting } from '@testing/providers';
import { useTexts } from '@testing/texts';

import { CoreContextMenuComponent } from './context-menu';
import { CoreContextMenuItemComponent } from './context-menu-item';
import { CoreContextMenuPopoverComponent } from './context-menu-popover';

/** A page whose content adds to its header. */
@Component({
    selector: 'core-test-page',
    template: `
        <div class="ion-page">
            <ion-header>
                <ion-buttons slot="start"></ion-buttons>
                <ion-buttons slot="end">
                    <core-context-menu title="Page">
                        <core-context-menu-item content="refresh" [priority]="700" [hidden]="onlyContent()" />
                        <core-context-menu-item content="browser" [priority]="900" [hidden]="onlyContent()" />
                    </core-context-menu>
                    <b>old</b>
                </ion-buttons>
            </ion-header>
            <div class="ion-page">
                <ion-header style="display: none"><ion-buttons slot="end"></ion-buttons></ion-header>
                @if (showsContent()) {
                    <core-navbar-buttons end prepend [hidden]="hidesButtons()">
                        <i>first</i>
                        <core-context-menu>
                            <core-context-menu-item content="blog" [priority]="800" />
                            @if (hasMore()) {
                                <core-context-menu-item content="more" [priority]="100" />
                            }
                        </core-context-menu>
                        <i>second</i>
                    </core-navbar-buttons>
                }
            </div>
        </div>
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreContextMenuComponent, CoreContextMenuItemComponent, CoreNavBarButtonsComponent],
    schemas: [CUSTOM_ELEMENTS_SCHEMA],
})
class PageComponent {
    readonly onlyContent = signal(false);
    readonly showsContent = signal(false);
    readonly hidesButtons = signal(false);
    readonly hasMore = signal(false);
    readonly menus = viewChildren(CoreContextMenuComponent);
}

describe('Context menus and buttons of a header', () => {
    const setUp = async () => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        TestBed.overrideProvider(PopoverController, { useValue: {} });
        useTexts();
        const fixture = TestBed.createComponent(PageComponent);
        fixture.autoDetectChanges();
        document.body.append(fixture.nativeElement);
        const settle = async () => {
            await fixture.whenStable();
            await new Promise((resolve) => setTimeout(resolve));
            await fixture.whenStable();
        };
        await settle();
        const page = fixture.componentInstance;
        const header = fixture.nativeElement.querySelector('ion-header') as HTMLElement;
        const listed = () =>
            page
                .menus()[0]
                .items()
                .map((item) => item.content());

        return { page, header, settle, listed };
    };

    it('are one menu, in the order of priorities, as long as the content is there', async () => {
        const { page, header, settle, listed } = await setUp();
        expect(listed()).toEqual(['browser', 'refresh']);

        page.showsContent.set(true);
        await settle();
        page.hasMore.set(true);
        await settle();
        expect(listed()).toEqual(['browser', 'blog', 'refresh', 'more']);
        expect(header.querySelectorAll('ion-button')).toHaveLength(1);
        expect([...header.querySelectorAll('i, b')].map(({ textContent }) => textContent)).toEqual(['first', 'second', 'old']);

        page.hidesButtons.set(true);
        await settle();
        expect(listed()).toEqual(['browser', 'refresh']);
        expect(header.querySelectorAll('i:not(.core-navbar-button-hidden)')).toHaveLength(0);
        page.hidesButtons.set(false);
        await settle();
        expect(listed()).toHaveLength(4);
        expect(header.querySelectorAll('i:not(.core-navbar-button-hidden)')).toHaveLength(2);

        page.showsContent.set(false);
        await settle();
        expect(listed()).toEqual(['browser', 'refresh']);
        expect(header.querySelectorAll('i')).toHaveLength(0);
    });

    it('has no button while there is nothing to choose', async () => {
        const { page, header, settle } = await setUp();
        page.onlyContent.set(true);
        await settle();
        expect(header.querySelector('ion-button')).toBeNull();
        page.showsContent.set(true);
        await settle();
        expect(header.querySelector('ion-button')).not.toBeNull();
    });

    it('runs what was chosen, unless it is busy, and closes no other menu', async () => {
        const { page } = await setUp();
        const [item] = page.menus()[0].items();
        const chosen = vi.fn((close: () => void) => close());
        item.action.subscribe(chosen);
        const popover = TestBed.createComponent(CoreContextMenuPopoverComponent);
        popover.componentRef.setInput('items', signal([item]));
        popover.autoDetectChanges();
        await popover.whenStable();
        const dismiss = vi.fn();
        const frame = Object.assign(document.createElement('ion-popover'), { dismiss });
        frame.append(popover.nativeElement);
        const entry = popover.nativeElement.querySelector('[role=menuitem]') as HTMLElement;

        entry.click();
        expect(chosen).toHaveBeenCalledOnce();
        expect(dismiss).toHaveBeenCalledWith(item);

        popover.nativeElement.remove();
        dismiss.mockClear();
        chosen.mock.lastCall![0]();
        expect(dismiss).not.toHaveBeenCalled();
        frame.append(popover.nativeElement);
        chosen.mockClear();

        Object.assign(item, { iconAction: signal('spinner') });
        entry.click();
        expect(chosen).not.toHaveBeenCalled();
    });
});
