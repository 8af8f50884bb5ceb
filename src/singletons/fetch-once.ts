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

const FIRST_PAUSE = 500;
const LONGEST_PAUSE = 30_000;

/**
 * For what people cannot ask for again: tries until it has come, however long the connection is gone.
 *
 * @param givesUp Whether another try would be in vain, after so many that have failed.
 */
export async function keepTrying<T>(
    fetch: () => Promise<T>,
    givesUp: (error: unknown, tries: number) => boolean = () => false,
): Promise<T> {
    for (let tries = 1, pause = FIRST_PAUSE; ; tries++, pause = Math.min(2 * pause, LONGEST_PAUSE)) {
        try {
            return await fetch();
        } catch (error) {
            if (givesUp(error, tries)) {
                throw error;
            }
        }
        await new Promise((resolve) => setTimeout(resolve, pause));
    }
}
