import { booleanAttribute } from '@angular/core';

/** For inputs that say yes or no. Templates write them like attributes, where any value is a yes, but sites write 0 for no. */
export const readFlag = (value: unknown): boolean => value !== 0 && value !== '0' && booleanAttribute(value);
