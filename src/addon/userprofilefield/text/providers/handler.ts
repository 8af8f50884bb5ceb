import { inject, Service } from '@angular/core';

import { AddonUserProfileFieldBaseHandler } from '@addon/userprofilefield/classes/field-handler';
import { CoreTextUtilsProvider } from '@providers/utils/text';

@Service()
export class AddonUserProfileFieldTextHandler extends AddonUserProfileFieldBaseHandler {
    readonly name = 'AddonUserProfileFieldText';
    readonly type = 'text';
    protected override readonly sendsEmptyValue = true;

    private readonly textUtils = inject(CoreTextUtilsProvider);

    async getComponent() {
        return (await import('../components/text')).AddonUserProfileFieldTextComponent;
    }

    protected override encode(value: unknown): unknown {
        return this.textUtils.cleanTags(value);
    }
}
