/** Reads an id that may have come as a text, as links hand them on; none for anything else. */
export function toId(value: unknown): number | undefined {
    return parseInt(String(value), 10) || undefined;
}
