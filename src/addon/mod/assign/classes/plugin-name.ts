import type { TranslateService } from '@ngx-translate/core';

import type { AddonModAssignPlugin } from '../providers/records';

/** The app's name of a plug-in or, if it has none, the site's. */
export function getTranslatedPluginName(
    translate: TranslateService,
    kind: 'submission' | 'feedback',
    { type, name }: AddonModAssignPlugin,
): string | undefined {
    const key = `addon.mod_assign_${kind}_${type}.pluginname`;
    const translated: string = translate.instant(key);

    return translated !== key ? translated : name || undefined;
}
