/** What can mean more than itself: tags, entities, language marks of filters, formulas. */
const MARKUP = /[<&{}[\]$\\]/;

/**
 * Whether a name of the site can be shown as it is. Most can, and lists of a thousand activities owe their speed to that: the
 * others are filtered and cleaned first, each by itself.
 */
export const isPlainName = (name: string): boolean => !MARKUP.test(name);
