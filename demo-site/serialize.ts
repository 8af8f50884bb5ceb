/** Settings that the site hands out as it stores them: `a:1:{s:10:"printintro";s:1:"1";}`. */
export function serialize(values: Record<string, unknown>): string {
    const text = (value: string) => `s:${Buffer.byteLength(value)}:"${value}";`;
    const entries = Object.entries(values);

    return `a:${entries.length}:{${entries.map(([name, value]) => text(name) + text(String(value))).join('')}}`;
}
