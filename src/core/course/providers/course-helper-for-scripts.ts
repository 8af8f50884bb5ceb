import { inject, isSignal, Service } from '@angular/core';

import type { CoreCourseContextMenuScreen } from '../downloads/context-menu';
import { CoreCourseHelperProvider } from './course-helper';
import type { CoreCourseModuleData } from './records';

type Screen = Record<PropertyKey, unknown>;

const SHOWN: PropertyKey[] = ['size', 'prefetchStatus', 'prefetchStatusIcon', 'prefetchText'];

/** What scripts of sites find in `CoreCourseHelperProvider` in another form than the app: their screens have plain fields. */
@Service()
export class CoreCourseHelperProviderForScripts {
    private readonly helper = inject(CoreCourseHelperProvider);
    private readonly screens = new WeakMap<object, CoreCourseContextMenuScreen>();

    fillContextMenu(
        screen: Screen,
        module: CoreCourseModuleData,
        courseId: number,
        invalidateCache?: boolean,
        component?: string,
    ): Promise<void> {
        return this.helper.fillContextMenu(this.withSignals(screen), module, courseId, invalidateCache, component);
    }

    contextMenuPrefetch(screen: Screen, module: CoreCourseModuleData, courseId: number, done?: () => void): Promise<void> {
        return this.helper.contextMenuPrefetch(this.withSignals(screen), module, courseId, done);
    }

    private withSignals(screen: Screen): CoreCourseContextMenuScreen {
        const known =
            this.screens.get(screen) ??
            (new Proxy(screen, {
                get: (target, key) =>
                    SHOWN.includes(key) && !isSignal(target[key])
                        ? Object.assign(() => target[key], { set: (value: unknown) => void (target[key] = value) })
                        : target[key],
            }) as unknown as CoreCourseContextMenuScreen);
        this.screens.set(screen, known);

        return known;
    }
}
