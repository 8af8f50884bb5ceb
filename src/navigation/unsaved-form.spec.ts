import { TestBed } from '@angular/core/testing';

import { TestOverlays } from '@testing/overlays';
import { provideTesting } from '@testing/providers';

import { CoreUnsavedForm } from './unsaved-form';

it('asks whoever leaves a form that cannot tell whether it has changed', async () => {
    TestBed.configureTestingModule({ providers: [provideTesting()] });
    const hasChanged = () => {
        throw new TypeError('Cannot read properties of undefined');
    };
    const form = TestBed.runInInjectionContext(
        () => new CoreUnsavedForm({ element: () => undefined, hasChanged, isUnkept: () => false }),
    );
    for (const [button, isLeft] of [
        ['core.cancel', false],
        ['core.ok', true],
    ] as const) {
        const leaving = form.canLeave();
        await (await TestBed.inject(TestOverlays).nextAlert()).press(button);
        expect(await leaving).toBe(isLeft);
    }
});

it('asks nobody who opens a page above a form, unless something of it is kept nowhere', async () => {
    TestBed.configureTestingModule({ providers: [provideTesting()] });
    let isUnkept = false;
    const form = TestBed.runInInjectionContext(
        () => new CoreUnsavedForm({ element: () => undefined, hasChanged: () => true, isUnkept: () => isUnkept }),
    );
    expect(await form.canLeave(true)).toBe(true);
    isUnkept = true;
    const leaving = form.canLeave(true);
    await (await TestBed.inject(TestOverlays).nextAlert()).press('core.cancel');
    expect(await leaving).toBe(false);
});
