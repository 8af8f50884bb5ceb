/** The most words that a text may have, by the settings of the plug-in; nothing if there is no limit. */
export function getWordLimit({ wordlimitenabled, wordlimit }: Record<string, string>): number | undefined {
    const limit = parseInt(wordlimit, 10);

    return parseInt(wordlimitenabled, 10) && !isNaN(limit) ? limit : undefined;
}
