/** The slots on each page of an attempt. The site writes them one after another, and a 0 after each page. */
export function getPages(layout = ''): number[][] {
    const pages: number[][] = [[]];
    for (const slot of layout.split(',').map(Number)) {
        if (slot) {
            pages.at(-1)!.push(slot);
        } else {
            pages.push([]);
        }
    }

    return pages.at(-1)!.length ? pages : pages.slice(0, -1);
}
