import { EnvironmentProviders, makeEnvironmentProviders, provideAppInitializer } from '@angular/core';
import { AngularDelegate, ConfigToken } from '@ionic/angular/common';
import { initialize, isPlatform, setPlatformOptions } from '@ionic/core/components';
import type { IonicConfig } from '@ionic/core';

import { isFirstVisit, whenSettled } from '@singletons/idle';

/**
 * The toolkit, as its own `provideIonicAngular` does it, but without the code that few first screens need: the router, and modals
 * and popovers, which `toolkit-overlays.ts` provides on first use.
 */
export function provideToolkit(config: IonicConfig & { useSetInputAPI: boolean }): EnvironmentProviders {
    return makeEnvironmentProviders([
        { provide: ConfigToken, useValue: config },
        provideAppInitializer(() => {
            // It measures the window, which costs a layout once something has changed. Its usual spinner for phones other than iPhones is
            // drawn anew for each frame, which leaves a slow one no time for what people wait for. This one only turns.
            initialize(isPlatform('ios') ? config : { ...config, spinner: 'crescent' });
            if (!isFirstVisit) {
                void startWithoutFrames();
            }
            // Without it the toolkit's elements stay hidden.
            document.documentElement.classList.add('ion-ce');
        }),
        AngularDelegate,
    ]);
}

/** Until the first screen stands nothing moves that each frame must show, and elements that wait for the next one hold it up. */
async function startWithoutFrames(): Promise<void> {
    setPlatformOptions({
        raf: (draw) => {
            queueMicrotask(() => draw(performance.now()));

            return 0;
        },
    });
    await whenSettled();
    setPlatformOptions({ raf: (draw) => requestAnimationFrame(draw) });
}
