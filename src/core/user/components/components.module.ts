import { CoreUserProfileFieldComponent } from './profile-field/profile-field';

// The compiler imports the members from where it finds the list.
export * from './profile-field/profile-field';

/** What other features and templates of sites may show of users. */
export const CoreUserComponentsModule = [CoreUserProfileFieldComponent] as const;
