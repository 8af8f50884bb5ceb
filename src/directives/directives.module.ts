import { CoreAutoFocusDirective } from './auto-focus';
import { CoreAutoRowsDirective } from './auto-rows';
import { CoreBackButtonDirective } from './back-button';
import { CoreFabDirective } from './fab';
import { CoreKeepKeyboardDirective } from './keep-keyboard';
import { CoreLongPressDirective } from './long-press';
import { CoreSupressEventsDirective } from './suppress-events';

// The compiler imports the members from where it finds the list.
export * from './auto-focus';
export * from './auto-rows';
export * from './back-button';
export * from './fab';
export * from './keep-keyboard';
export * from './long-press';
export * from './suppress-events';

/** The directives that every screen, and every template of a site, may use. */
export const CoreDirectivesModule = [
    CoreAutoFocusDirective,
    CoreFabDirective,
    CoreKeepKeyboardDirective,
    CoreAutoRowsDirective,
    CoreLongPressDirective,
    CoreBackButtonDirective,
    CoreSupressEventsDirective,
] as const;
