import {
    EnvironmentProviders,
    inject,
    Injector,
    provideEnvironmentInitializer,
    provideZonelessChangeDetection,
    Provider,
} from '@angular/core';
import { provideTranslateCompiler, provideTranslateService } from '@ngx-translate/core';

import { askedFromBelow } from '@app/asked-from-below';
import { provideCoreHttpClient } from '@classes/interceptor';
import { browserDeviceServices } from '@core/platform/device-services';
import { DeviceDatabases } from '@device/databases';
import { DeviceFiles } from '@device/files';
import { CoreLangCompiler } from '@providers/lang-plurals';
import { setSingletonsInjector } from '@singletons/core.singletons';

import { MemoryDatabases } from './databases';
import { MemoryFiles } from './files';
import { testOverlays } from './overlays';

/**
 * What a test of a service needs: the app's services as they are, on databases and files in memory, dialogs that are only
 * noted, and the facades reading from the test's own injector. Append providers to replace any of it.
 */
export function provideTesting(): (Provider | EnvironmentProviders)[] {
    return [
        provideZonelessChangeDetection(),
        provideCoreHttpClient(),
        provideTranslateService({ fallbackLang: 'en', compiler: provideTranslateCompiler(CoreLangCompiler) }),
        browserDeviceServices,
        askedFromBelow,
        { provide: DeviceDatabases, useClass: MemoryDatabases },
        testOverlays,
        { provide: DeviceFiles, useClass: MemoryFiles },
        provideEnvironmentInitializer(() => setSingletonsInjector(inject(Injector))),
    ];
}
