import { TestBed } from '@angular/core/testing';

import { TestOverlays } from '@testing/overlays';
import { provideTesting } from '@testing/providers';
import { TestStackModule } from '@testing/stack';

import { NAV_PAGE, NavController } from './nav-controller';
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

it('holds its page, also below another one if something of it is kept nowhere', async () => {
    TestBed.configureTestingModule({ imports: [TestStackModule], providers: [provideTesting()] });
    const nav = TestBed.inject(NavController);
    nav.setShown([{ name: 'TestList', params: {} }, TestBed.inject(NAV_PAGE)]);
    let isUnkept = false;
    const form = TestBed.runInInjectionContext(
        () => new CoreUnsavedForm({ element: () => undefined, hasChanged: () => true, isUnkept: () => isUnkept }),
    );
    const cancel = async () => (await TestBed.inject(TestOverlays).nextAlert()).press('core.cancel');
    expect(await nav.push('TestLookUp')).toBe(true);
    expect([await nav.hasBegun(), await nav.pop()]).toEqual([true, true]);
    const leaving = nav.pop();
    await cancel();
    expect(await leaving).toBe(false);
    isUnkept = true;
    const covering = nav.push('TestLookUp');
    await cancel();
    expect(await covering).toBe(false);
    form.saved(true);
    // The script of a template asks about this one.
    const part = { element: () => undefined, hasChanged: () => true, isUnkept: () => true, isPart: () => true };
    TestBed.runInInjectionContext(() => new CoreUnsavedForm(part));
    expect(await nav.pop()).toBe(true);
});
