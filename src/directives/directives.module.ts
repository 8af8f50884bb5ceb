import { CoreAutoFocusDirective } from './auto-focus';
import { CoreAutoRowsDirective } from './auto-rows';
import { CoreBackButtonDirective } from './back-button';
import { CoreFabDirective } from './fab';
import { CoreKeepKeyboardDirective } from './keep-keyboard';
import { CoreLongPressDirective } from './long-press';
import { CoreSupressEventsDirective } from './suppress-events';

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
