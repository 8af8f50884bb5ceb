import { inject, NgModule } from '@angular/core';

import { CoreCourseFormatDelegate } from '../../providers/format-delegate';
import { CoreCourseFormatWeeksHandler } from './providers/handler';

@NgModule()
export class CoreCourseFormatWeeksModule {
    constructor() {
        inject(CoreCourseFormatDelegate).registerHandler(inject(CoreCourseFormatWeeksHandler));
    }
}
