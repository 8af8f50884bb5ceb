import { isSignal, isWritableSignal } from '@angular/core';

import { canViewSection } from '../../classes/section-view';
import { stealthModulesSectionId } from '../../constants';
import { CoreCourseProvider } from '../../providers/course';
import type { CoreCourseSection } from '../../providers/records';
import type { CoreCourseFormatComponent } from './format';

/** What templates of sites know as the component that shows a course: plain values in place of its signals, and what only they call. */
export function toFormatForTemplates(format: CoreCourseFormatComponent): object {
    const own: Record<string | symbol, unknown> = {
        allSectionsId: CoreCourseProvider.ALL_SECTIONS_ID,
        stealthModulesSectionId,
        canViewSection,
        compareSections: (a: CoreCourseSection, b: CoreCourseSection) => a.id === b.id,
    };

    return new Proxy(own, {
        get: (_, name) => {
            const value: unknown = name in own ? own[name] : Reflect.get(format, name);
            if (isSignal(value)) {
                return value();
            }
            if (typeof value !== 'function' || name in own) {
                return value;
            }

            // A new one each time would count as a change wherever a template hands it on.
            return (own[name] = value.bind(format));
        },
        set: (_, name, value) => {
            const member: unknown = Reflect.get(format, name);
            if (isWritableSignal(member)) {
                member.set(value);
            } else {
                own[name] = value;
            }

            return true;
        },
    });
}
