import { inject, Service } from '@angular/core';

import { AddonUserProfileFieldBaseHandler } from '@addon/userprofilefield/classes/field-handler';
import { CoreTimeUtilsProvider } from '@providers/utils/time';

@Service()
export class AddonUserProfileFieldDatetimeHandler extends AddonUserProfileFieldBaseHandler {
    readonly name = 'AddonUserProfileFieldDatetime';
    readonly type = 'datetime';

    private readonly timeUtils = inject(CoreTimeUtilsProvider);

    async getComponent() {
        return (await import('../components/datetime')).AddonUserProfileFieldDatetimeComponent;
    }

    protected override encode(value: unknown): number {
        // A date alone would be read as midnight in Greenwich, which is the day before in half of the world.
        const date = String(value);

        return this.timeUtils.convertToTimestamp(date.includes('T') ? date : `${date}T00:00`);
    }
}
