import { inject, Service } from '@angular/core';

import { CoreCourseProvider } from '@core/course/providers/course';

import { CoreBlockDelegate } from './delegate';
import { CoreCourseBlock } from './records';

/** Reads the blocks that stand beside a course. */
@Service()
export class CoreBlockHelperProvider {
    private readonly blockDelegate = inject(CoreBlockDelegate);
    private readonly courseProvider = inject(CoreCourseProvider);

    canGetCourseBlocks(): boolean {
        return this.courseProvider.canGetCourseBlocks() && !this.blockDelegate.areBlocksDisabledInCourses();
    }

    /** The blocks of a course that are not hidden, if the app can show any of them. */
    async getCourseBlocks(courseId: number): Promise<CoreCourseBlock[]> {
        if (!this.canGetCourseBlocks()) {
            return [];
        }
        const blocks = (await this.courseProvider.getCourseBlocks(courseId)).filter(({ visible }) => visible);

        return this.blockDelegate.hasSupportedBlock(blocks) ? blocks : [];
    }
}
