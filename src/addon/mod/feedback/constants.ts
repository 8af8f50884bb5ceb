/** How sites write down what an item asks. */

/** Between the choices of an item, the two bounds of a number, and the choices that somebody ticked. */
export const LINE_SEP = '|';
/** After the letter that says how the choices are shown. */
export const MULTICHOICE_TYPE_SEP = '>>>>>';
/** Before the mark that the choices lie side by side. */
export const MULTICHOICE_ADJUST_SEP = '<<<<<';
/** Between the weight of a rated choice and its text. */
export const MULTICHOICERATED_VALUE_SEP = '####';
/** Stands in the options of an item that does not offer "Not selected". */
export const MULTICHOICE_HIDENOSELECT = 'h';

/** Sent as the answer to an item that notes when people answered: the site puts in the time. */
export const CURRENT_TIME = '__CURRENT__TIMESTAMP__';

/** What an item of the type `info` notes. */
export const InfoMode = { responseTime: 1, course: 2, category: 3 } as const;

/** The site tells by it that it keeps the answers of a small group to itself. */
export const TOO_FEW_RESPONSES = 'insufficientresponsesforthisgroup';
