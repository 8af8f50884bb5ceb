export type CoreRecord = Record<string, unknown>;

/** A node of a tree that `formatTree` built. */
export type CoreTreeNode<T> = T & { children: CoreTreeNode<T>[] };

const MAX_CLONE_DEPTH = 20;

/** What is shared, not copied, besides file entries: values that a plain record cannot stand for. */
export const DONT_CLONE: readonly string[] = ['FileSystemFileHandle', 'FileSystemDirectoryHandle', 'File', 'Blob', 'Date'];

function isObject(value: unknown): value is object {
    return !!value && typeof value === 'object';
}

/** Whether the value is a record of named properties. */
function isRecord(value: unknown): value is CoreRecord {
    return isObject(value) && !Array.isArray(value);
}

function isShared(value: object): boolean {
    return (
        ('isFile' in value && 'isDirectory' in value) || DONT_CLONE.includes(Object.prototype.toString.call(value).slice(8, -1))
    );
}

export function clone<T>(source: T, logTooDeep: (value: unknown) => void, level = 0): T {
    if (!isObject(source) || isShared(source)) {
        return source;
    }
    if (level >= MAX_CLONE_DEPTH) {
        logTooDeep(source);

        return source;
    }

    const copy = (value: unknown) => clone(value, logTooDeep, level + 1);

    return (
        Array.isArray(source)
            ? source.map(copy)
            : Object.fromEntries(Object.entries(source).map(([name, value]) => [name, copy(value)]))
    ) as T;
}

export function basicLeftCompare(itemA: unknown, itemB: unknown, maxLevels: number, level = 0): boolean {
    if (typeof itemA === 'function' || typeof itemB === 'function') {
        return true;
    }
    if (isObject(itemA) && isObject(itemB)) {
        return (
            level >= maxLevels ||
            Object.entries(itemA).every(([name, value]) =>
                basicLeftCompare(value, (itemB as CoreRecord)[name], maxLevels, level + 1),
            )
        );
    }

    const numberA = parseFloat(String(itemA));
    const numberB = parseFloat(String(itemB));
    if (!Number.isNaN(numberA) && !Number.isNaN(numberB)) {
        return numberA === numberB;
    }

    return (itemA ?? undefined) === (itemB ?? undefined);
}

/** Names and values of all levels, nested ones as `outer[inner]`. */
export function flattenNames(value: unknown, name = ''): [name: string, value: unknown][] {
    if (value === undefined || value === null) {
        return [];
    }
    if (!isObject(value)) {
        return [[name, value]];
    }

    return Object.entries(value).flatMap(([inner, innerValue]) => flattenNames(innerValue, name ? `${name}[${inner}]` : inner));
}

/** Ascending, by code units for texts. */
export function compare(a: unknown, b: unknown): number {
    return (a as string) < (b as string) ? -1 : (a as string) > (b as string) ? 1 : 0;
}

export function objectToGetParams(object: CoreRecord): string {
    return Object.entries(object)
        .flatMap(([name, value]) =>
            isRecord(value)
                ? Object.entries(value).map(([inner, innerValue]) => [`${name}[${inner}]`, innerValue])
                : [[name, value]],
        )
        .filter(([, value]) => value !== null && value !== undefined)
        .map(([name, value]) => `${name}=${encodeURIComponent(String(typeof value === 'boolean' ? Number(value) : value))}`)
        .join('&');
}

export function sortProperties<T>(value: T): T {
    if (!isRecord(value)) {
        return value;
    }

    const sorted = Object.entries(value).sort(([nameA], [nameB]) => compare(nameA, nameB));

    return Object.fromEntries(sorted.map(([name, inner]) => [name, sortProperties(inner)])) as T;
}

interface TreeFields {
    parent: string;
    id: string;
    rootParentId: string | number;
    maxDepth: number;
}

/** Hangs each node under its parent. Those below the deepest level become siblings of their parents. */
export function formatTree<T extends object>(
    list: readonly T[],
    { parent: parentField, id: idField, rootParentId, maxDepth }: TreeFields,
    logMissing: (message: string) => void,
): CoreTreeNode<T>[] {
    const nodes = new Map<string, CoreTreeNode<T>>();
    const depths = new Map<string, number>();
    const tree: CoreTreeNode<T>[] = [];

    for (const item of list) {
        const node = Object.assign(item, { children: [] }) as CoreTreeNode<T>;
        const fields = node as CoreRecord;
        const id = String(fields[idField]);
        const parentId = String(fields[parentField]);
        nodes.set(id, node);

        if (parentId === String(rootParentId)) {
            tree.push(node);
            depths.set(id, 1);
            continue;
        }

        const parent = nodes.get(parentId);
        // A node that was left out has no depth, and takes those below it along.
        const parentDepth = depths.get(parentId) ?? 0;
        if (!parent || parent === node) {
            logMissing(`Node parent:${parentId} not found on formatTree`);
        } else if (parentDepth < maxDepth) {
            parent.children.push(node);
            depths.set(id, parentDepth && parentDepth + 1);
        } else {
            const grandparentId = (parent as CoreRecord)[parentField];
            const grandparent = nodes.get(String(grandparentId));
            if (grandparent) {
                grandparent.children.push(node);
                fields[parentField] = grandparentId;
                depths.set(id, maxDepth);
            } else {
                logMissing(`Node parent of parent:${grandparentId} not found on formatTree`);
            }
        }
    }

    return tree;
}
