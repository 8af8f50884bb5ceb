import { CoreAutoFocusDirective } from './auto-focus';
import { CoreAutoRowsDirective } from './auto-rows';
import { CoreBackButtonDirective } from './back-button';
import { CoreDownloadFileDirective } from './download-file';
import { CoreExternalContentDirective } from './external-content';
import { CoreFabDirective } from './fab';
import { CoreFormatTextDirective } from './format-text';
import { CoreKeepKeyboardDirective } from './keep-keyboard';
import { CoreLinkDirective } from './link';
import { CoreLongPressDirective } from './long-press';
import { CoreSupressEventsDirective } from './suppress-events';
import { CoreUserLinkDirective } from './user-link';

// The compiler imports the members from where it finds the list.
export * from './auto-focus';
export * from './auto-rows';
export * from './back-button';
export * from './download-file';
export * from './external-content';
export * from './fab';
export * from './format-text';
export * from './keep-keyboard';
export * from './link';
export * from './long-press';
export * from './suppress-events';
export * from './user-link';

/** The directives that every screen, and every template of a site, may use. */
export const CoreDirectivesModule = [
    CoreAutoFocusDirective,
    CoreDownloadFileDirective,
    CoreExternalContentDirective,
    CoreFabDirective,
    CoreFormatTextDirective,
    CoreKeepKeyboardDirective,
    CoreLinkDirective,
    CoreUserLinkDirective,
    CoreAutoRowsDirective,
    CoreLongPressDirective,
    CoreBackButtonDirective,
    CoreSupressEventsDirective,
] as const;
