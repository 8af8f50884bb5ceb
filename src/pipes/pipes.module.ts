import { CoreBytesToSizePipe } from './bytes-to-size';
import { CoreCreateLinksPipe } from './create-links';
import { CoreDateDayOrTimePipe } from './date-day-or-time';
import { CoreDurationPipe } from './duration';
import { CoreFormatDatePipe } from './format-date';
import { CoreNoTagsPipe } from './no-tags';
import { CoreSecondsToHMSPipe } from './seconds-to-hms';
import { CoreTimeAgoPipe } from './time-ago';
import { CoreToLocaleStringPipe } from './to-locale-string';

// The compiler imports the members from where it finds the list.
export * from './bytes-to-size';
export * from './create-links';
export * from './date-day-or-time';
export * from './duration';
export * from './format-date';
export * from './no-tags';
export * from './seconds-to-hms';
export * from './time-ago';
export * from './to-locale-string';

/** The pipes that every screen, and every template of a site, may use. */
export const CorePipesModule = [
    CoreBytesToSizePipe,
    CoreCreateLinksPipe,
    CoreDateDayOrTimePipe,
    CoreDurationPipe,
    CoreFormatDatePipe,
    CoreNoTagsPipe,
    CoreSecondsToHMSPipe,
    CoreTimeAgoPipe,
    CoreToLocaleStringPipe,
] as const;
