import { useActivities } from '@testing/activities';

import { AddonModAssignModule } from './assign.module';
import { AddonModAssignIndexComponent } from './components/index/index';

describe('Assignments', () => {
    const tests = useActivities(AddonModAssignModule);

    it('show how the work of a student stands', async () => {
        const { element } = await tests.open<AddonModAssignIndexComponent>('A letter to the harbour master');
        await vi.waitFor(() => expect(element.textContent).toContain('Nothing handed in yet'));
    });
});
