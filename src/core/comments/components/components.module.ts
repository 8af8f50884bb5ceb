import { CoreCommentsCommentsComponent } from './comments/comments';

// The compiler imports the members from where it finds the list.
export * from './comments/comments';

/** What other features show of comments. */
export const CoreCommentsComponentsModule = [CoreCommentsCommentsComponent] as const;
