// What the oldest browsers that the app is built for do not have yet: iPhones got it with iOS 17.4 and 18. It runs before all else, but
// only in the page, so workers must do without.
//
// It stays when no browser needs it any more: that `polyfills` in `angular.json` names a file ending in `.ts` is what makes the build write
// each `await` so that `singletons/async-context.ts` can follow it.

function groupBy<Key, Value>(items: Iterable<Value>, getKey: (item: Value, index: number) => Key): Map<Key, Value[]> {
    const groups = new Map<Key, Value[]>();
    let index = 0;
    for (const item of items) {
        const key = getKey(item, index++);
        const group = groups.get(key);
        if (group) {
            group.push(item);
        } else {
            groups.set(key, [item]);
        }
    }

    return groups;
}

function parse(url: string | URL, base?: string | URL): URL | null {
    try {
        return new URL(url, base);
    } catch {
        return null;
    }
}

/** Gives each owner the functions that it lacks. Loops over its members must not meet them. */
function add<T extends object>(owner: T, functions: Partial<T>): void {
    for (const [name, value] of Object.entries(functions)) {
        if (!(name in owner)) {
            Object.defineProperty(owner, name, { value, writable: true, configurable: true });
        }
    }
}

function withResolvers<T>(this: PromiseConstructor): PromiseWithResolvers<T> {
    let resolve!: PromiseWithResolvers<T>['resolve'];
    let reject!: PromiseWithResolvers<T>['reject'];
    const promise = new this<T>((...functions) => ([resolve, reject] = functions));

    return { promise, resolve, reject };
}

/** Every browser has it, but not for pages that come without encryption, as from a school's own server. */
function randomUUID(): ReturnType<Crypto['randomUUID']> {
    const bytes = crypto.getRandomValues(new Uint8Array(16));
    bytes[6] = (bytes[6] & 0x0f) | 0x40;
    bytes[8] = (bytes[8] & 0x3f) | 0x80;
    const digits = Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');

    return digits.replace(/(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-') as ReturnType<Crypto['randomUUID']>;
}

add(Map, { groupBy });
add(crypto, { randomUUID });
add(Promise, { withResolvers });
add(URL, { parse, canParse: (url, base) => !!parse(url, base) });
add(Element.prototype, {
    checkVisibility(this: Element) {
        return this.getClientRects().length > 0;
    },
});

export {};
