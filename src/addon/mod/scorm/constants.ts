// The codes of the site, which the demo site answers with too.

/** `grademethod`: what an attempt is worth. */
export const GRADESCOES = 0;
export const GRADEHIGHEST = 1;
export const GRADEAVERAGE = 2;
export const GRADESUM = 3;

/** `whatgrade`: which attempts count. */
export const HIGHESTATTEMPT = 0;
export const AVERAGEATTEMPT = 1;
export const FIRSTATTEMPT = 2;
export const LASTATTEMPT = 3;

/** `forcenewattempt`: each opening begins a new attempt. Other values than 0 do so once the last one is complete. */
export const SCORM_FORCEATTEMPT_ALWAYS = 2;

/** `skipview`: the package opens at once, as long as the user has no attempt, or always. */
export const SKIPVIEW_FIRST = 1;
export const SKIPVIEW_ALWAYS = 2;

/** How a package is played, in the words that it reads. */
export type AddonModScormMode = 'browse' | 'normal' | 'review';
export const MODEBROWSE = 'browse';
export const MODENORMAL = 'normal';
export const MODEREVIEW = 'review';
