import { Service } from '@angular/core';

import { AddonUserProfileFieldBaseHandler } from '@addon/userprofilefield/classes/field-handler';

@Service()
export class AddonUserProfileFieldCheckboxHandler extends AddonUserProfileFieldBaseHandler {
    readonly name = 'AddonUserProfileFieldCheckbox';
    readonly type = 'checkbox';
    protected override readonly sendsEmptyValue = true;

    async getComponent() {
        return (await import('../components/checkbox')).AddonUserProfileFieldCheckboxComponent;
    }

    protected override encode(value: unknown): number {
        return value ? 1 : 0;
    }
}
