import { Component, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { FormControl, ReactiveFormsModule, Validators } from '@angular/forms';

import { CoreModalRef } from '@navigation/modals';
import { provideTesting } from '@testing/providers';
import { useTexts } from '@testing/texts';

import { CoreInputErrorsComponent } from './input-errors/input-errors';
import { CoreMarkRequiredComponent } from './mark-required/mark-required';
import { CoreRecaptchaModalComponent } from './recaptcha/modal';
import { CoreShowPasswordComponent } from './show-password/show-password';

@Component({
    template: `
        <label for="field" [core-mark-required]="1">Age</label>
        <core-show-password name="secret"><input name="secret" autocorrect="on" /></core-show-password>
        <core-input-errors [control]="control" [errorMessages]="{ required: 'Say it' }" [errorText]="fromSite()" />
    `,
    imports: [CoreInputErrorsComponent, CoreMarkRequiredComponent, CoreShowPasswordComponent, ReactiveFormsModule],
})
class FormComponent {
    readonly control = new FormControl('', [Validators.required, Validators.max(9), Validators.pattern(/^\d/)]);
    readonly fromSite = signal('');
}

describe('Helpers of form fields', () => {
    const dismiss = vi.fn();

    beforeEach(() => {
        TestBed.configureTestingModule({ providers: [provideTesting(), { provide: CoreModalRef, useValue: { dismiss } }] });
        // Its template shows a page of the site.
        TestBed.overrideComponent(CoreRecaptchaModalComponent, { set: { template: '', imports: [] } });
        useTexts({ 'core.login.invalidvaluemax': 'At most {{$a}}' });
    });

    it('name what is required, show a password, and say what is wrong once the user has typed', async () => {
        const fixture = TestBed.createComponent(FormComponent);
        fixture.autoDetectChanges();
        const { control, fromSite } = fixture.componentInstance;
        const root: HTMLElement = fixture.nativeElement;
        const getErrors = async () => {
            await fixture.whenStable();

            return [...root.querySelectorAll('.core-input-error')].map(({ textContent }) => textContent?.trim());
        };
        await fixture.whenStable();

        expect(root.querySelector('label')!.textContent!.replace(/\s+/g, ' ').trim()).toMatch(/^Age ?\* ?Required$/);
        const input = root.querySelector('input')!;
        expect([input.type, input.getAttribute('autocorrect'), input.getAttribute('autocapitalize')]).toEqual([
            'password',
            'on',
            'none',
        ]);
        root.querySelector('core-show-password ion-button')!.dispatchEvent(new MouseEvent('mouseup'));
        expect(input.type).toBe('text');

        expect(await getErrors()).toEqual([]);
        control.markAsDirty();
        expect(await getErrors()).toEqual(['Say it']);
        control.setValue('12');
        expect(await getErrors()).toEqual(['At most 9']);
        control.setValue('x');
        expect(await getErrors()).toEqual([]);
        fromSite.set('Taken');
        expect(await getErrors()).toEqual(['Taken']);
    });

    it('take the answer to the security question from its own frame alone', () => {
        const modal = TestBed.createComponent(CoreRecaptchaModalComponent);
        modal.detectChanges();
        const frame = document.body.appendChild(document.createElement('iframe'));
        const page = frame.contentWindow as Window & { recaptchaexpiredcallback?: () => void };
        (modal.componentInstance as unknown as { frameLoaded(frame: HTMLIFrameElement): void }).frameLoaded(frame);
        const send = (source: Window, fields: object = {}) => {
            const data = { environment: 'brelvoapp', context: 'recaptcha', action: 'callback', value: 'yes', ...fields };
            window.dispatchEvent(new MessageEvent('message', { data, source }));
        };

        send(window);
        send(page, { context: 'iframe' });
        send(page, { environment: 'other' });
        page.recaptchaexpiredcallback!();
        expect(dismiss).not.toHaveBeenCalled();
        send(page);
        expect(dismiss).toHaveBeenCalledExactlyOnceWith({ expired: false, value: 'yes' });
        frame.remove();
    });
});
