import { CoreCourseFormatComponent } from './format/format';
import { CoreCourseModuleCompletionComponent } from './module-completion/module-completion';
import { CoreCourseModuleDescriptionComponent } from './module-description/module-description';
import { CoreCourseModuleComponent } from './module/module';
import { CoreCourseTagAreaComponent } from './tag-area/tag-area';
import { CoreCourseUnsupportedModuleComponent } from './unsupported-module/unsupported-module';

// The compiler imports the members from where it finds the list.
export * from './format/format';
export * from './module-completion/module-completion';
export * from './module-description/module-description';
export * from './module/module';
export * from './tag-area/tag-area';
export * from './unsupported-module/unsupported-module';

/** What shows courses and their activities on other screens, and in the templates of sites. */
export const CoreCourseComponentsModule = [
    CoreCourseFormatComponent,
    CoreCourseModuleComponent,
    CoreCourseModuleCompletionComponent,
    CoreCourseModuleDescriptionComponent,
    CoreCourseTagAreaComponent,
    CoreCourseUnsupportedModuleComponent,
] as const;
