/** Whether a cache key is among those that are meant. */
export const isAmong = (cacheKey: string, meant: readonly string[]): boolean =>
    meant.some((key) => (key.endsWith(':') ? cacheKey.startsWith(key) : cacheKey === key));
