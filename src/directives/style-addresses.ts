const ADDRESS = /url\("([^"\\]*)"\)/g;

/** What remains where the browser wrote the value as it was typed, such as one that depends on a variable. */
const UNREAD = /["'\\]|\/\*|url\(/i;

/** The whole addresses in an inline style. */
export interface StyledAddresses {
    addresses: Set<string>;
    /** Puts other addresses in place of those that the function gives one for. */
    replace(getReplacement: (address: string) => string | undefined): void;
}

/**
 * The addresses that an inline style loads, as the browser has read them. In the text of a style nobody can tell an address from a
 * part of one: "//other.example/?https://site.example/file" goes to another host, with whatever is added to its end.
 */
export function readStyleAddresses(element: Element): StyledAddresses {
    const { style } = element as HTMLElement;
    const properties = Array.from(style ?? [], (name) => ({ name, value: style.getPropertyValue(name) })).filter(
        ({ name, value }) => !name.startsWith('--') && !UNREAD.test(value.replace(ADDRESS, '')),
    );

    return {
        addresses: new Set(
            properties
                .flatMap(({ value }) => Array.from(value.matchAll(ADDRESS), ([, address]) => address))
                .filter((address) => /^https?:\/\//i.test(address)),
        ),
        replace: (getReplacement) => {
            for (const { name, value } of properties) {
                const replaced = value.replace(ADDRESS, (whole, address: string) => {
                    const replacement = getReplacement(address);

                    return replacement === undefined
                        ? whole
                        : `url("${replacement.replace(/["\\\n\r\f]/g, encodeURIComponent)}")`;
                });
                if (replaced !== value) {
                    style.setProperty(name, replaced, style.getPropertyPriority(name));
                }
            }
        },
    };
}
