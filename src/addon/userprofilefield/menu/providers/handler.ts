import { Service } from '@angular/core';

import { AddonUserProfileFieldBaseHandler } from '@addon/userprofilefield/classes/field-handler';

@Service()
export class AddonUserProfileFieldMenuHandler extends AddonUserProfileFieldBaseHandler {
    readonly name = 'AddonUserProfileFieldMenu';
    readonly type = 'menu';

    async getComponent() {
        return (await import('../components/menu')).AddonUserProfileFieldMenuComponent;
    }
}
