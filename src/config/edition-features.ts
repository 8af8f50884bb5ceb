import type { Type } from '@angular/core';

/** Features that only this edition has. */
export const editionFeatures: Type<unknown>[] = [];
