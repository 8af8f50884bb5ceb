/** What may bring a colour, a ground or lines of its own. Apart from what is done about it, which most texts never need. */
export const COLOURED = '[style*="color" i], [style*="background" i], [style*="border" i], [color], [bgcolor]';
