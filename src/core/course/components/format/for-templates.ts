/*
 * Wraps the live component in the plain object that site templates work with, and adds the
 * constants and section checks that they call.
 */
import { toPlain } from '@core/compile/classes/to-plain';

import { canViewSection } from '../../classes/section-view';
import { stealthModulesSectionId } from '../../constants';
import { CoreCourseProvider } from '../../providers/course';
import type { CoreCourseSection } from '../../providers/records';
import type { CoreCourseFormatComponent } from './format';

/** What templates of sites know as the component that shows a course. */
export const toFormatForTemplates = (format: CoreCourseFormatComponent): object =>
    toPlain(format, {
        allSectionsId: CoreCourseProvider.ALL_SECTIONS_ID,
        stealthModulesSectionId,
        canViewSection,
        // Compares ids, since a reload replaces section objects: a copy still counts as the same
        // section.
        compareSections: (a: CoreCourseSection, b: CoreCourseSection) => a.id === b.id,
    });
