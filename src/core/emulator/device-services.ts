import { Provider } from '@angular/core';

/**
 * What stands behind each device ability in a browser. The only place that chooses: phone plug-ins and the desktop shell
 * get lists of their own beside this one, and everything above asks for the abstract class in `src/device`.
 */
export const browserDeviceServices: Provider[] = [];
