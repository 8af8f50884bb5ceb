import { Component, CUSTOM_ELEMENTS_SCHEMA, signal, Type } from '@angular/core';
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { FormControl, ReactiveFormsModule } from '@angular/forms';
import { defineCustomElement as defineInput } from '@ionic/core/components/ion-input.js';

import { NavController } from '@navigation/nav-controller';
import { CoreLangProvider } from '@providers/lang';
import { provideTesting } from '@testing/providers';

import { CoreDirectivesModule } from './directives.module';

describe('Behaviour directives', () => {
    const isTransitioning = signal(false);

    beforeEach(() => {
        vi.useFakeTimers();
        TestBed.configureTestingModule({
            providers: [
                provideTesting(),
                { provide: CoreLangProvider, useValue: {} },
                { provide: NavController, useValue: { isTransitioning } },
            ],
        });
    });

    afterEach(() => vi.useRealTimers());

    function show<T>(component: Type<T>): { fixture: ComponentFixture<T>; find: (selector: string) => HTMLElement } {
        const fixture = TestBed.createComponent(component);
        document.body.append(fixture.nativeElement);
        fixture.detectChanges();

        return { fixture, find: (selector) => fixture.nativeElement.querySelector(selector) };
    }

    it('focus the input of a page that has entered', async () => {
        @Component({
            template: `
                <ion-input core-auto-focus></ion-input>
                <input class="b" [core-auto-focus]="false" />
            `,
            schemas: [CUSTOM_ELEMENTS_SCHEMA],
            imports: [CoreDirectivesModule],
        })
        class TestPage {}

        defineInput();
        isTransitioning.set(true);
        const { fixture, find } = show(TestPage);
        await vi.advanceTimersByTimeAsync(1000);
        expect(document.activeElement).toBe(document.body);

        isTransitioning.set(false);
        fixture.detectChanges();
        await vi.advanceTimersByTimeAsync(199);
        expect(document.activeElement).toBe(document.body);
        await vi.advanceTimersByTimeAsync(1);
        expect(document.activeElement).toBe(find('ion-input input'));

        // Whoever is already writing elsewhere goes on there.
        fixture.destroy();
        const next = show(TestPage);
        next.find('.b').focus();
        await vi.advanceTimersByTimeAsync(1000);
        expect(document.activeElement).toBe(next.find('.b'));
    });

    it('leave the focus to somebody who types in another field already, and a field alone that somebody was done with', async () => {
        @Component({
            template: `
                <input class="name" core-auto-focus />
                <input class="password" type="password" />
            `,
            imports: [CoreDirectivesModule],
        })
        class TestPage {}

        const { find } = show(TestPage);
        await vi.advanceTimersByTimeAsync(100);
        find('.password').focus();
        await vi.advanceTimersByTimeAsync(1000);
        expect(document.activeElement).toBe(find('.password'));

        const next = show(TestPage);
        next.find('.name').focus();
        next.find('.name').blur();
        await vi.advanceTimersByTimeAsync(1000);
        expect(document.activeElement).toBe(document.body);
    });

    it('move a floating button into the fixed layer, and take it away with its owner', () => {
        @Component({
            template: `
                <ion-content>
                    <div>
                        @if (shown()) {
                            <ion-fab core-fab></ion-fab>
                        }
                    </div>
                </ion-content>
            `,
            schemas: [CUSTOM_ELEMENTS_SCHEMA],
            imports: [CoreDirectivesModule],
        })
        class TestPage {
            readonly shown = signal(true);
        }

        const { fixture, find } = show(TestPage);
        expect(find('ion-content.has-fab > ion-fab[slot=fixed]')).not.toBeNull();

        fixture.componentInstance.shown.set(false);
        fixture.detectChanges();
        expect([find('ion-fab'), find('.has-fab')]).toEqual([null, null]);
    });

    it('make a text area as high as its text', () => {
        const resized = vi.fn();
        const control = new FormControl('');
        @Component({
            template: `<textarea core-auto-rows [formControl]="control" (onResize)="resized()"></textarea>`,
            imports: [CoreDirectivesModule, ReactiveFormsModule],
        })
        class TestPage {
            readonly control = control;
            readonly resized = resized;
        }
        const area = show(TestPage).find('textarea');
        let scrollHeight = 20;
        Object.defineProperty(area, 'scrollHeight', { get: () => scrollHeight });

        vi.advanceTimersByTime(300);
        expect([area.style.height, resized.mock.calls.length]).toEqual(['20px', 1]);
        area.dispatchEvent(new Event('input'));
        expect(resized).toHaveBeenCalledTimes(1);
        scrollHeight = 40;
        area.dispatchEvent(new Event('input'));
        expect([area.style.height, resized.mock.calls.length]).toEqual(['40px', 2]);
        scrollHeight = 60;
        control.setValue('A draft that was restored');
        vi.advanceTimersByTime(300);
        expect([area.style.height, resized.mock.calls.length]).toEqual(['60px', 3]);
    });

    it('report a press that is held, which then is no tap', () => {
        const events: string[] = [];
        @Component({
            template: `<button (longPress)="add('press')" (click)="add('tap')">a</button>`,
            imports: [CoreDirectivesModule],
        })
        class TestPage {
            add(event: string): void {
                events.push(event);
            }
        }
        const element = show(TestPage).find('button');
        const press = (time: number, x = 0) => {
            element.dispatchEvent(new MouseEvent('pointerdown'));
            element.dispatchEvent(new MouseEvent('pointermove', { clientX: x }));
            vi.advanceTimersByTime(time);
            element.dispatchEvent(new MouseEvent('pointerup'));
            element.dispatchEvent(new MouseEvent('click', { detail: 1 }));
        };

        press(100);
        press(1000);
        press(1000, 50);
        expect(events).toEqual(['tap', 'press', 'tap']);
    });

    it('suppress what would move the focus, and report taps, clicks and keys once each', () => {
        const clicked = vi.fn();
        const bubbled = vi.fn();
        @Component({
            template: `
                <div>
                    <button class="a" core-suppress-events (onClick)="clicked($event.type)">a</button>
                    <button class="b" [core-suppress-events]="['click']">b</button>
                </div>
            `,
            imports: [CoreDirectivesModule],
        })
        class TestPage {
            readonly clicked = clicked;
        }
        const { find } = show(TestPage);
        find('div').addEventListener('click', bubbled);
        const send = (selector: string, type: string, detail = 1) =>
            find(selector).dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true, detail }));

        // False for an event whose default action was cancelled.
        expect(['mousedown', 'mouseup', 'click', 'touchstart', 'touchend'].map((type) => send('.a', type))).toEqual([
            false,
            true,
            false,
            false,
            false,
        ]);
        send('.a', 'click', 0);
        expect(clicked.mock.calls.flat()).toEqual(['mouseup', 'touchend', 'click']);
        // Some screen readers press for their users, and count no clicks.
        ['mousedown', 'mouseup', 'click'].forEach((type) => send('.a', type, 0));
        expect(clicked.mock.calls.flat().slice(3)).toEqual(['mouseup']);
        send('.a', 'click', 0);
        expect(clicked).toHaveBeenCalledTimes(5);
        expect(send('.b', 'mousedown')).toBe(true);
        expect(bubbled).not.toHaveBeenCalled();
    });

    it('keep the keyboard open from either side', () => {
        @Component({
            template: `
                <input class="a" core-keep-keyboard=".b" />
                <button class="b">b</button>
                <button class="c" core-keep-keyboard=".a" inButton>c</button>
            `,
            imports: [CoreDirectivesModule],
        })
        class TestPage {}
        const { find } = show(TestPage);
        const press = (selector: string) =>
            find(selector).dispatchEvent(new MouseEvent('mousedown', { bubbles: true, cancelable: true }));

        expect(press('.b')).toBe(true);
        find('.a').focus();
        expect([press('.b'), press('.c')]).toEqual([false, false]);
    });
});
