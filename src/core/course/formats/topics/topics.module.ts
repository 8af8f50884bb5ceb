import { inject, NgModule } from '@angular/core';

import { CoreCourseFormatDelegate } from '../../providers/format-delegate';
import { CoreCourseFormatTopicsHandler } from './providers/handler';

@NgModule()
export class CoreCourseFormatTopicsModule {
    constructor() {
        inject(CoreCourseFormatDelegate).registerHandler(inject(CoreCourseFormatTopicsHandler));
    }
}
