import { inject, Injector, NgModule } from '@angular/core';

import { setSingletonsInjector } from '@singletons/core.singletons';
import { CoreEmulatorModule } from '@core/emulator/emulator.module';
import { CoreLoginModule } from '@core/login/login.module';

/** The features of the app. Each plugs itself in while it is built; `AppModule` is built last. */
@NgModule({ imports: [CoreEmulatorModule, CoreLoginModule] })
export class AppModule {
    constructor() {
        setSingletonsInjector(inject(Injector));
    }
}
