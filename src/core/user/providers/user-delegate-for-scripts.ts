import { inject, Injector, Service } from '@angular/core';
import type { Observable } from 'rxjs';

import { toStream } from '@core/compile/classes/to-stream';

import type { CoreUserProfile } from './records';
import { CoreUserDelegate, type CoreUserProfileHandlerToDisplay } from './user-delegate';

/** What scripts of sites find in `CoreUserDelegate` in another form than the app. */
@Service()
export class CoreUserDelegateForScripts {
    private readonly delegate = inject(CoreUserDelegate);
    private readonly injector = inject(Injector);

    getProfileHandlersFor(user: CoreUserProfile, courseId?: number): Observable<readonly CoreUserProfileHandlerToDisplay[]> {
        return toStream(this.delegate.getProfileHandlersFor(user, courseId), this.injector);
    }
}
