import { InjectionToken } from '@angular/core';

/** Provided only by a build that brings the features of Vantor sites; the general app has none. */
export const VANTOR_PROVIDER = new InjectionToken<unknown>('VANTOR_PROVIDER');
