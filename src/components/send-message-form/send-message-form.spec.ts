import { TestBed } from '@angular/core/testing';

import { CoreConstants } from '@singletons/constants';
import { DeviceInformation } from '@device/information';
import { CoreConfigProvider } from '@providers/config';
import { CoreEventsProvider } from '@providers/events';
import { provideTesting } from '@testing/providers';
import { useTexts } from '@testing/texts';

import { CoreSendMessageFormComponent } from './send-message-form';

type Shell = 'phone' | 'desktop' | 'browser';

describe('CoreSendMessageFormComponent', () => {
    const setUp = async (shell: Shell, system = 'linux', stored?: number) => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        Object.defineProperties(TestBed.inject(DeviceInformation), { shell: { value: shell }, system: { value: system } });
        useTexts();
        if (stored !== undefined) {
            await TestBed.inject(CoreConfigProvider).set(CoreConstants.SETTINGS_SEND_ON_ENTER, stored);
        }
        const fixture = TestBed.createComponent(CoreSendMessageFormComponent);
        fixture.autoDetectChanges();
        const sent: string[] = [];
        fixture.componentInstance.onSubmit.subscribe((text) => sent.push(text));
        await fixture.whenStable();
        await vi.waitFor(() => TestBed.inject(CoreConfigProvider).get('any', 1));
        const area = fixture.nativeElement.querySelector('textarea') as HTMLTextAreaElement;
        const press = (text: string, options: KeyboardEventInit = {}) => {
            fixture.componentInstance.message.set(text);
            area.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', cancelable: true, ...options }));

            return sent.splice(0);
        };

        return { fixture, press };
    };

    const none = {};
    const control = { ctrlKey: true };
    const meta = { metaKey: true };
    const cases: [string, Shell, string, number | undefined, KeyboardEventInit[]][] = [
        ['by default, on a computer', 'browser', 'linux', undefined, [none]],
        ['by default, on a phone, whose keyboard has no other way to begin a line', 'browser', 'android', undefined, []],
        ['switched on, on a phone', 'browser', 'ios', 1, [none]],
        ['switched off', 'desktop', 'linux', 0, [control]],
        ['switched off on a Mac', 'desktop', 'mac', 0, [meta]],
    ];

    it.each(cases)('sends with the right keys: %s', async (_name, shell, system, stored, expected) => {
        const { press } = await setUp(shell, system, stored);
        const sending = [none, control, meta, { shiftKey: true }].filter((keys) => press('a', keys).length);
        expect(sending).toEqual(expected);
    });

    it('sends what was written without the space around it, and keeps what cannot be sent', async () => {
        const { fixture, press } = await setUp('browser');
        const form = fixture.componentInstance;
        expect(press('  one \n two\n')).toEqual(['one <br> two']);
        expect(press('a <b and c> d')).toEqual(['a &lt;b and c&gt; d']);
        expect(form.message()).toBe('');
        expect(press(' \n ')).toEqual([]);
        expect(form.message()).toBe(' \n ');

        fixture.componentRef.setInput('sendDisabled', true);
        expect(press('text')).toEqual([]);
        fixture.componentRef.setInput('sendDisabled', false);
        TestBed.inject(CoreEventsProvider).trigger(CoreEventsProvider.SEND_ON_ENTER_CHANGED, { sendOnEnter: false }, '');
        expect(press('text')).toEqual([]);
    });
});
