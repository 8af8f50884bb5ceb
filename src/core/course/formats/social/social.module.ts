import { inject, NgModule } from '@angular/core';

import { CoreCourseFormatDelegate } from '../../providers/format-delegate';
import { CoreCourseFormatSocialHandler } from './providers/handler';

@NgModule()
export class CoreCourseFormatSocialModule {
    constructor() {
        inject(CoreCourseFormatDelegate).registerHandler(inject(CoreCourseFormatSocialHandler));
    }
}
