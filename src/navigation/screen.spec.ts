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
});
