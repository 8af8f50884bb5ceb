import { inject, Injector, Service } from '@angular/core';
import type { Observable } from 'rxjs';

import { toStream } from '@core/compile/classes/to-stream';

import { CoreMainMenuDelegate, type CoreMainMenuHandlerToDisplay } from './delegate';

/** What scripts of sites find in `CoreMainMenuDelegate` in another form than the app. */
@Service()
export class CoreMainMenuDelegateForScripts {
    private readonly delegate = inject(CoreMainMenuDelegate);
    private readonly injector = inject(Injector);

    getHandlers(): Observable<readonly CoreMainMenuHandlerToDisplay[]> {
        return toStream(() => this.delegate.getHandlers(), this.injector);
    }
}
