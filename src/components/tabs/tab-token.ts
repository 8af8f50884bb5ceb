import { InjectionToken } from '@angular/core';

import type { CoreTabComponent } from './tab';

/** The tab in whose pane a component stands. */
export const CORE_TAB = new InjectionToken<CoreTabComponent>('The tab in whose pane a component stands');
