import { inject, Service } from '@angular/core';

import { AddonUserProfileFieldBaseHandler } from '@addon/userprofilefield/classes/field-handler';
import { CoreTextUtilsProvider } from '@providers/utils/text';

@Service()
export class AddonUserProfileFieldTextareaHandler extends AddonUserProfileFieldBaseHandler {
    readonly name = 'AddonUserProfileFieldTextarea';
    readonly type = 'textarea';

    private readonly textUtils = inject(CoreTextUtilsProvider);

    async getComponent() {
        return (await import('../components/textarea')).AddonUserProfileFieldTextareaComponent;
    }

    protected override encode(value: unknown): string {
        return JSON.stringify({ text: this.textUtils.formatHtmlLines(String(value)), format: 1 });
    }
}
