/** Pictures drawn by code, so that the site needs no files. */

const svg = (width: number, height: number, inner: string): Buffer =>
    Buffer.from(
        `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}" width="${width}" height="${height}">${inner}</svg>`,
    );

/** Always the same numbers for the same start, so that pictures do not change between starts. */
export function numbers(seed: number): () => number {
    let state = (seed * 2654435761) >>> 0 || 1;

    return () => {
        state ^= state << 13;
        state >>>= 0;
        state ^= state >>> 17;
        state ^= state << 5;
        state >>>= 0;

        return state / 4294967296;
    };
}

/** A portrait: initials on a calm ground. */
export function portrait(name: string, seed: number): Buffer {
    const initials = name
        .split(/\s+/)
        .map((part) => [...part][0])
        .filter((_, index, all) => index === 0 || index === all.length - 1)
        .join('');
    const hue = Math.round(numbers(seed)() * 360);

    return svg(
        128,
        128,
        `<rect width="128" height="128" fill="hsl(${hue} 42% 82%)"/>` +
            `<circle cx="104" cy="24" r="46" fill="hsl(${(hue + 30) % 360} 50% 74%)"/>` +
            `<text x="64" y="68" fill="hsl(${hue} 45% 24%)" font-family="system-ui,sans-serif" font-size="50" font-weight="600" ` +
            `text-anchor="middle" dominant-baseline="middle">${initials}</text>`,
    );
}
