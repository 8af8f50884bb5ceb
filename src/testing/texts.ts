import { TestBed } from '@angular/core/testing';
import { TranslateService } from '@ngx-translate/core';

import type { CorePluralForms } from '@providers/lang-plurals';

import coreTexts from '../lang/en.json';

/** Gives a test the app's own texts (those of `core.*`), and further ones or others in their place. */
export function useTexts(texts: Record<string, string | CorePluralForms> = {}): void {
    const translate = TestBed.inject(TranslateService);
    const table = Object.fromEntries(Object.entries(coreTexts).map(([key, text]) => [`core.${key}`, text]));
    translate.setTranslation('en', { ...table, ...texts });
    translate.use('en');
}
