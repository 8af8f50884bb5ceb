import { CoreSearchBoxComponent } from './search-box/search-box';

// The compiler imports the members from where it finds the list.
export * from './search-box/search-box';

/** What searches. */
export const CoreSearchComponentsModule = [CoreSearchBoxComponent] as const;
