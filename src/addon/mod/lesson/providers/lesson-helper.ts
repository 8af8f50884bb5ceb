import { Service } from '@angular/core';

/** Reads the pages that sites draw, for scripts of sites. */
@Service()
export class AddonModLessonHelperProvider {}
