import type { InputSignal, Type } from '@angular/core';

/* eslint-disable @typescript-eslint/no-explicit-any */

declare module '@navigation/pages' {
    interface CorePageLoaders {
        /** Pages that only tests have. They take any parameters. */
        [name: `Test${string}`]: () => Promise<Type<Record<string, InputSignal<any>>>>;
    }
}

declare module '@providers/events' {
    interface CoreEventsData {
        /** Events that only tests have. */
        [name: `test_${string}`]: any;
    }
}
