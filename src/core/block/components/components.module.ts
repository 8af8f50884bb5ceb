import { CoreBlockComponent } from './block/block';
import { CoreBlockCourseBlocksComponent } from './course-blocks/course-blocks';
import { CoreBlockOnlyTitleComponent } from './only-title-block/only-title-block';
import { CoreBlockPreRenderedComponent } from './pre-rendered-block/pre-rendered-block';

// The compiler imports the members from where it finds the list.
export * from './block/block';
export * from './course-blocks/course-blocks';
export * from './only-title-block/only-title-block';
export * from './pre-rendered-block/pre-rendered-block';

/** What shows blocks on a page. */
export const CoreBlockComponentsModule = [
    CoreBlockComponent,
    CoreBlockOnlyTitleComponent,
    CoreBlockPreRenderedComponent,
    CoreBlockCourseBlocksComponent,
] as const;
