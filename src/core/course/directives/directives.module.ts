import { CoreCourseDownloadModuleMainFileDirective } from './download-module-main-file';

// The compiler imports the members from where it finds the list.
export * from './download-module-main-file';

/** What templates of sites may use of courses. */
export const CoreCourseDirectivesModule = [CoreCourseDownloadModuleMainFileDirective] as const;
