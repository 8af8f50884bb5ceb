import { CoreUserParticipantsComponent } from './participants/participants';
import { CoreUserProfileFieldComponent } from './profile-field/profile-field';
import { CoreUserTagAreaComponent } from './tag-area/tag-area';

// The compiler imports the members from where it finds the list.
export * from './participants/participants';
export * from './profile-field/profile-field';
export * from './tag-area/tag-area';

/** What other features and templates of sites may show of users. */
export const CoreUserComponentsModule = [
    CoreUserParticipantsComponent,
    CoreUserProfileFieldComponent,
    CoreUserTagAreaComponent,
] as const;
