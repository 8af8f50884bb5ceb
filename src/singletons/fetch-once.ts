/**
 * Gives what is fetched when somebody first asks for it, and keeps it if it came. What failed is forgotten: a connection may be gone for
 * a second, and whoever asks next tries again.
 *
 * ```ts
 * private readonly categories = fetchOnce(() => this.fetchCategories());
 * ...
 * await this.categories();
 * ```
 */
export function fetchOnce<T>(fetch: () => Promise<T>): () => Promise<T> {
    let kept: Promise<T> | undefined;

    return () =>
        (kept ??= fetch().catch((error) => {
            kept = undefined;
            throw error;
        }));
}
