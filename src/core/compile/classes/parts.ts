import {
    AsyncPipe,
    CurrencyPipe,
    DatePipe,
    DecimalPipe,
    JsonPipe,
    KeyValuePipe,
    LowerCasePipe,
    NgClass,
    NgForOf,
    NgIf,
    NgStyle,
    NgSwitch,
    NgSwitchCase,
    NgSwitchDefault,
    NgTemplateOutlet,
    PercentPipe,
    SlicePipe,
    TitleCasePipe,
    UpperCasePipe,
} from '@angular/common';
import type { Type } from '@angular/core';
import {
    CheckboxControlValueAccessor,
    CheckboxRequiredValidator,
    DefaultValueAccessor,
    EmailValidator,
    FormArrayName,
    FormControlDirective,
    FormControlName,
    FormGroupDirective,
    FormGroupName,
    MaxLengthValidator,
    MaxValidator,
    MinLengthValidator,
    MinValidator,
    NgControlStatus,
    NgControlStatusGroup,
    NgForm,
    NgModel,
    NgModelGroup,
    NgSelectOption,
    NumberValueAccessor,
    PatternValidator,
    RadioControlValueAccessor,
    RangeValueAccessor,
    RequiredValidator,
    SelectControlValueAccessor,
    SelectMultipleControlValueAccessor,
    ɵNgNoValidate,
    ɵNgSelectMultipleOption,
} from '@angular/forms';
import { TranslateDirective, TranslatePipe } from '@ngx-translate/core';

import { CoreComponentsModule } from '@components/components.module';
import { CoreBlockComponentsModule } from '@core/block/components/components.module';
import { CoreCourseComponentsModule } from '@core/course/components/components.module';
import { CoreCourseDirectivesModule } from '@core/course/directives/directives.module';
import { CoreCoursesComponentsModule } from '@core/courses/components/components.module';
import { CoreEditorComponentsModule } from '@core/editor/components/components.module';
import { CoreSearchComponentsModule } from '@core/search/components/components.module';
import { CoreSiteHomeComponentsModule } from '@core/sitehome/components/components.module';
import { CoreUserComponentsModule } from '@core/user/components/components.module';
import { CoreDirectivesModule } from '@directives/directives.module';
import { CorePipesModule } from '@pipes/pipes.module';

import * as toolkit from './toolkit.generated';

const FRAMEWORK = [
    AsyncPipe,
    CurrencyPipe,
    DatePipe,
    DecimalPipe,
    JsonPipe,
    KeyValuePipe,
    LowerCasePipe,
    NgClass,
    NgForOf,
    NgIf,
    NgStyle,
    NgSwitch,
    NgSwitchCase,
    NgSwitchDefault,
    NgTemplateOutlet,
    PercentPipe,
    SlicePipe,
    TitleCasePipe,
    UpperCasePipe,
];

const FORMS = [
    CheckboxControlValueAccessor,
    CheckboxRequiredValidator,
    DefaultValueAccessor,
    EmailValidator,
    FormArrayName,
    FormControlDirective,
    FormControlName,
    FormGroupDirective,
    FormGroupName,
    MaxLengthValidator,
    MaxValidator,
    MinLengthValidator,
    MinValidator,
    NgControlStatus,
    NgControlStatusGroup,
    NgForm,
    NgModel,
    NgModelGroup,
    NgSelectOption,
    NumberValueAccessor,
    PatternValidator,
    RadioControlValueAccessor,
    RangeValueAccessor,
    RequiredValidator,
    SelectControlValueAccessor,
    SelectMultipleControlValueAccessor,
    ɵNgNoValidate,
    ɵNgSelectMultipleOption,
];

/** The elements, attributes and pipes that every template of a site may use. */
export const PARTS: readonly Type<unknown>[] = [
    ...Object.values<Type<unknown>>(toolkit),
    TranslatePipe,
    TranslateDirective,
    ...FRAMEWORK,
    ...FORMS,
    ...CoreComponentsModule,
    ...CoreDirectivesModule,
    ...CorePipesModule,
    ...CoreCourseComponentsModule,
    ...CoreCoursesComponentsModule,
    ...CoreSiteHomeComponentsModule,
    ...CoreUserComponentsModule,
    ...CoreCourseDirectivesModule,
    ...CoreBlockComponentsModule,
    ...CoreEditorComponentsModule,
    ...CoreSearchComponentsModule,
];
