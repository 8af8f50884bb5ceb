/**
 * What a text may cost to be read. Browsers take time for every tag by the number of elements that are open around it: a text
 * nested 60,000 deep keeps them busy for 8 seconds, the longest pages of a course come to a tenth of this.
 */
const MAX_COST = 2_000_000;

/** Shorter ones cannot cost so much. */
const ALWAYS_CHEAP = 5000;

/** Elements that never stay open, or end by themselves where the next one begins. */
const ENDS_BY_ITSELF =
    /^(?:area|base|br|col|dd|dt|embed|hr|img|input|li|link|meta|option|p|param|source|tbody|td|th|thead|tr|track|wbr)$/i;

export function isCheapToRead(html: string): boolean {
    if (html.length < ALWAYS_CHEAP) {
        return true;
    }
    let open = 0;
    let cost = 0;
    for (const [, end, name] of html.matchAll(/<(\/?)([a-z][^\s/>]*)/gi)) {
        if (!ENDS_BY_ITSELF.test(name)) {
            open = Math.max(0, open + (end ? -1 : 1));
        }
        cost += open;
        if (cost > MAX_COST) {
            return false;
        }
    }

    return true;
}

/** What people read of a text that is too dear to be shown as its author meant it. */
export function stripTags(html: string): string {
    return html.replace(/<[^>]*>/g, ' ');
}
