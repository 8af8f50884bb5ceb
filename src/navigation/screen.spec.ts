import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { CoreEventsProvider } from '@providers/events';
import { TestOverlays } from '@testing/overlays';
import { provideTesting } from '@testing/providers';

import { CoreScreen } from './screen';

@Component({ selector: 'core-test-screen', template: '' })
class ScreenComponent {
    readonly screen = new CoreScreen();
}

describe('CoreScreen', () => {
    it('ends what it listens to with the component, and tells nobody of what fails later', async () => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        const overlays = TestBed.inject(TestOverlays);
        const events = TestBed.inject(CoreEventsProvider);
        const fixture = TestBed.createComponent(ScreenComponent);
        const { screen } = fixture.componentInstance;
        const heard: string[] = [];
        screen.on('test_event', () => heard.push('early'));
        screen.on('test_event', () => heard.push('stopped')).off();
        events.trigger('test_event', undefined);
        expect(heard).toEqual(['early']);
        screen.showError('First', '');
        await overlays.nextAlert();

        fixture.destroy();
        screen.on('test_event', () => heard.push('late'));
        events.trigger('test_event', undefined);
        screen.showError('Second', '');
        await Promise.resolve();
        expect(heard).toEqual(['early']);
        expect(overlays.alerts).toHaveLength(1);
    });

    it('tells nobody on another screen that it could not be read anew', () => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        const showError = vi.spyOn(CoreScreen.prototype, 'showError').mockReturnValue();
        const page = document.createElement('div');
        page.className = 'ion-page';
        const fixture = TestBed.createComponent(ScreenComponent);
        page.append(fixture.nativeElement);
        const { screen } = fixture.componentInstance;

        page.checkVisibility = () => false;
        screen.showLoadError('Failed', '', true);
        expect(showError).not.toHaveBeenCalled();
        page.checkVisibility = () => true;
        screen.showLoadError('Failed', '', true);
        expect(showError).toHaveBeenCalledOnce();
        showError.mockRestore();
    });
});
