// Decides which scripts of a build come in one file.

/** What one more file costs a browser that loads it, as bytes of script that take as long. */
const FILE_COST = 15_000;

/** A device that works offline keeps every file, whatever is opened there: a file costs it as much as so many that load it. */
const KEEPING = 12;

export interface BuiltScript {
    name: string;
    size: number;
    /** All that comes with it, directly or not. */
    needs: string[];
    /** Where what the app asks for by this script belongs, such as a feature; nothing if it is only imported by others. */
    area?: string;
}

interface Part {
    scripts: string[];
    size: number;
    /** The scripts that the app asks for and that bring this part with them. */
    users: Set<string>;
    areas: Set<string>;
    needs: Set<Part>;
}

/**
 * Puts small scripts together that are mostly loaded together, or that belong to the same area, as long as whoever needs only one of them
 * does not load much in vain. No part needs another one that needs it, since scripts could not run then.
 *
 * @returns the names of each part's scripts; a part comes after those that it needs.
 */
export function divideIntoParts(scripts: BuiltScript[]): string[][] {
    const partOf = new Map(
        scripts.map(({ name, size }): [string, Part] => [
            name,
            { scripts: [name], size, users: new Set(), areas: new Set(), needs: new Set() },
        ]),
    );
    for (const { name, needs, area } of scripts) {
        const part = partOf.get(name)!;
        needs.forEach((other) => part.needs.add(partOf.get(other)!));
        if (area !== undefined) {
            for (const loaded of [part, ...part.needs]) {
                loaded.users.add(name);
                loaded.areas.add(area);
            }
        }
    }

    const parts = new Set(partOf.values());
    const queue = [...parts];
    while (queue.length) {
        queue.sort((one, other) => other.size - one.size);
        const part = queue.pop()!;
        if (!parts.has(part)) {
            continue;
        }
        let best: Part | undefined;
        let saved = 0;
        for (const other of parts) {
            const saving = other === part ? 0 : savingOf(part, other);
            if (saving > saved) {
                [best, saved] = [other, saving];
            }
        }
        if (best) {
            queue.push(join(part, best, parts));
        }
    }

    return [...parts].sort((one, other) => one.needs.size - other.needs.size).map((part) => part.scripts);
}

/** What it saves to have two parts in one file, in bytes of script that somebody loads. */
function savingOf(one: Part, other: Part): number {
    const common = one.users.size - countOthers(one.users, other.users);
    const isSameArea = new Set([...one.areas, ...other.areas]).size === 1;
    if ((!common && !isSameArea) || standsBetween(one, other) || standsBetween(other, one)) {
        return 0;
    }

    return FILE_COST * (common + KEEPING) - costOfMore(one, other) - costOfMore(other, one);
}

/** Whether one needs the other by way of a third. */
const standsBetween = (one: Part, other: Part): boolean =>
    one.needs.has(other) && [...one.needs].some((third) => third.needs.has(other));

/** What those who need only the one load in vain when the other comes with it. */
function costOfMore({ users, needs }: Part, other: Part): number {
    let cost = other.size * countOthers(users, other.users);
    for (const third of other.needs) {
        if (!needs.has(third)) {
            cost += (third.size + FILE_COST) * countOthers(users, third.users);
        }
    }

    return cost;
}

/** How many are in the one and not in the other. */
function countOthers(one: Set<string>, other: Set<string>): number {
    let count = 0;
    one.forEach((name) => (count += Number(!other.has(name))));

    return count;
}

function join(one: Part, other: Part, parts: Set<Part>): Part {
    const joined: Part = {
        scripts: [...one.scripts, ...other.scripts],
        size: one.size + other.size,
        users: new Set([...one.users, ...other.users]),
        areas: new Set([...one.areas, ...other.areas]),
        needs: new Set([...one.needs, ...other.needs]),
    };
    for (const old of [one, other]) {
        parts.delete(old);
        joined.needs.delete(old);
    }
    for (const part of parts) {
        const neededOne = part.needs.delete(one);
        if (part.needs.delete(other) || neededOne) {
            [joined, ...joined.needs].forEach((needed) => part.needs.add(needed));
        }
    }
    for (const needed of joined.needs) {
        joined.users.forEach((user) => needed.users.add(user));
        joined.areas.forEach((area) => needed.areas.add(area));
    }
    parts.add(joined);

    return joined;
}
