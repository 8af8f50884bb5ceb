import { TestBed } from '@angular/core/testing';
import { FormControl, FormGroup } from '@angular/forms';

import { AddonUserProfileFieldTextComponent } from '@addon/userprofilefield/text/components/text';
import { CoreCompileProvider } from '@core/compile/providers/compile';
import { provideTesting } from '@testing/providers';

import { CoreUserProfileFieldDelegate } from '../../providers/profile-field-delegate';
import { CoreUserProfileFieldComponent } from './profile-field';

describe('CoreUserProfileFieldComponent', () => {
    it.each(['createAndCompileComponent', 'instantiateDynamicComponent'] as const)(
        'shows what the script of a plug-in has made with %s, with its data',
        async (make) => {
            TestBed.configureTestingModule({ providers: provideTesting() });
            const component = await TestBed.inject(CoreCompileProvider)[make]('{{ field.name }}: {{ field.value }}', class {});
            vi.spyOn(TestBed.inject(CoreUserProfileFieldDelegate), 'getComponent').mockResolvedValue(component);
            const fixture = TestBed.createComponent(CoreUserProfileFieldComponent);
            fixture.componentRef.setInput('field', { name: 'Knot', value: 'Bowline' });
            fixture.autoDetectChanges();

            await vi.waitFor(() => expect((fixture.nativeElement as HTMLElement).textContent).toContain('Knot: Bowline'));
        },
    );

    it.each([
        // Only later must it stay as it is.
        ['lets people fill in', true, ['INVALID', 'VALID']],
        ['keeps as it is', false, ['DISABLED', 'DISABLED']],
    ])('%s a locked field when they sign up: %s', async (_, signup, states) => {
        TestBed.configureTestingModule({ providers: provideTesting() });
        vi.spyOn(TestBed.inject(CoreUserProfileFieldDelegate), 'getComponent').mockResolvedValue(
            AddonUserProfileFieldTextComponent,
        );
        const form = new FormGroup<Record<string, FormControl>>({});
        const fixture = TestBed.createComponent(CoreUserProfileFieldComponent);
        const field = { shortname: 'class', name: 'Class', datatype: 'text', required: 1, locked: 1 };
        Object.entries({ field, form, signup, edit: true }).forEach(([name, value]) =>
            fixture.componentRef.setInput(name, value),
        );
        fixture.autoDetectChanges();

        const control = await vi.waitUntil(() => form.get('profile_field_class'));
        const before = control.status;
        control.setValue('7b');
        expect([before, control.status]).toEqual(states);
    });
});
