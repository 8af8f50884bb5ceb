/**
 * Texts as people wrote them are stored beside those that are shown of them. Whoever names a key means both, so only the code that
 * stores them has to know this one.
 */
export const getWrittenKey = (cacheKey: string): string => `written:${cacheKey}`;

export const isWrittenKey = (cacheKey: string): boolean => cacheKey.startsWith(getWrittenKey(''));

/** The key by which everybody knows an answer. */
export const getPlainKey = (cacheKey: string): string =>
    isWrittenKey(cacheKey) ? cacheKey.slice(getWrittenKey('').length) : cacheKey;

/** Whether a cache key is among those that are meant. */
export const isAmong = (cacheKey: string, meant: readonly string[]): boolean =>
    meant.some((key) => (key.endsWith(':') ? cacheKey.startsWith(key) : cacheKey === key));
