interface PageOptions {
    page: number;
    perPage: number;
}

/** Adds the rows of all pages from one on to a list. Scripts see in their options how far it has come. */
export async function appendPages<Row>(
    rows: Row[],
    options: PageOptions,
    read: () => Promise<{ rows: readonly Row[]; totalcount: number }>,
): Promise<Row[]> {
    const answer = await read();
    rows.push(...answer.rows);
    if (!(options.perPage > 0) || (options.page + 1) * options.perPage >= answer.totalcount) {
        return rows;
    }
    options.page++;

    return appendPages(rows, options, read);
}
