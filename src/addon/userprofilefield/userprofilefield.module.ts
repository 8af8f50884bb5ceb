import { inject, NgModule } from '@angular/core';

import { CoreUserProfileFieldDelegate } from '@core/user/providers/profile-field-delegate';

import { AddonUserProfileFieldCheckboxHandler } from './checkbox/providers/handler';
import { AddonUserProfileFieldDatetimeHandler } from './datetime/providers/handler';
import { AddonUserProfileFieldMenuHandler } from './menu/providers/handler';
import { AddonUserProfileFieldTextHandler } from './text/providers/handler';
import { AddonUserProfileFieldTextareaHandler } from './textarea/providers/handler';

/** The types of custom profile fields. */
@NgModule()
export class AddonUserProfileFieldModule {
    constructor() {
        const delegate = inject(CoreUserProfileFieldDelegate);
        delegate.registerHandler(inject(AddonUserProfileFieldTextHandler));
        delegate.registerHandler(inject(AddonUserProfileFieldMenuHandler));
        delegate.registerHandler(inject(AddonUserProfileFieldCheckboxHandler));
        delegate.registerHandler(inject(AddonUserProfileFieldDatetimeHandler));
        delegate.registerHandler(inject(AddonUserProfileFieldTextareaHandler));
    }
}
