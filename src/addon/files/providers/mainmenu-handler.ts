import { inject, Service } from '@angular/core';

import { CoreMainMenuHandler, CoreMainMenuHandlerData } from '@core/mainmenu/providers/delegate';

import { AddonFilesProvider } from './files';

@Service()
export class AddonFilesMainMenuHandler implements CoreMainMenuHandler {
    readonly name = 'AddonFiles';
    readonly priority = 400;

    private readonly files = inject(AddonFilesProvider);

    isEnabled(): boolean {
        return this.files.isPluginEnabled();
    }

    getDisplayData(): CoreMainMenuHandlerData {
        return { icon: 'folder', title: 'addon.files.files', page: 'AddonFilesListPage', class: 'addon-files-handler' };
    }
}
