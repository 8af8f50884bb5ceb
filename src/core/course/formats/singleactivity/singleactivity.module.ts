import { inject, NgModule } from '@angular/core';

import { CoreCourseFormatDelegate } from '../../providers/format-delegate';
import { CoreCourseFormatSingleActivityHandler } from './providers/handler';

@NgModule()
export class CoreCourseFormatSingleActivityModule {
    constructor() {
        inject(CoreCourseFormatDelegate).registerHandler(inject(CoreCourseFormatSingleActivityHandler));
    }
}
