import { Service } from '@angular/core';

import { CoreInitDelegate, CoreInitHandler } from '@providers/init';
import { makeSingleton } from '@singletons/core.singletons';

/** Gets the emulated device services ready before anything else of the app starts. */
@Service()
export class CoreEmulatorHelperProvider implements CoreInitHandler {
    readonly name = 'CoreEmulator';
    readonly priority = CoreInitDelegate.MAX_RECOMMENDED_PRIORITY + 500;
    readonly blocking = true;

    private readonly loads: (() => Promise<unknown>)[] = [];

    /** Adds the start of an emulation. Only those added while the app is being built are run. */
    registerLoad(load: () => Promise<unknown>): void {
        this.loads.push(load);
    }

    /** Fails with the last failure, but not before all have ended. */
    async load(): Promise<void> {
        const results = await Promise.allSettled(this.loads.map((load) => load()));
        const failure = results.findLast((result) => result.status === 'rejected');
        if (failure) {
            throw failure.reason;
        }
    }
}

export class CoreEmulatorHelper extends makeSingleton(CoreEmulatorHelperProvider) {}
