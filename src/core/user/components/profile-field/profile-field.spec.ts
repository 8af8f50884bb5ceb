import { TestBed } from '@angular/core/testing';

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
});
