import { CoreTagFeedComponent } from './feed/feed';
import { CoreTagListComponent } from './list/list';

// The compiler imports the members from where it finds the list.
export * from './feed/feed';
export * from './list/list';

/** What shows tags, and what carries them, on other screens and in the templates of sites. */
export const CoreTagComponentsModule = [CoreTagFeedComponent, CoreTagListComponent] as const;
