import { AddonNotesListComponent } from './list/list';

// The compiler imports the members from where it finds the list.
export * from './list/list';

/** What other features may show of notes. */
export const AddonNotesComponentsModule = [AddonNotesListComponent] as const;
