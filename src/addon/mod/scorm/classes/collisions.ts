import type { AddonModScormAttemptData } from '../providers/records';
import { AddonModScormOfflineAttemptRecord, AddonModScormTrackRecord, isReported } from '../providers/scorm-offline';

/**
 * Whether the site has of an attempt what this device knows, and nothing that was done elsewhere. What was sent without an answer may
 * have arrived or not.
 *
 * @param unnoted What was sent besides, by object and element.
 */
export function isAsKnown(
    data: AddonModScormAttemptData,
    tracks: readonly AddonModScormTrackRecord[],
    unnoted?: ReadonlyMap<string, string>,
): boolean {
    const key = (scoid: number, element: string) => `${scoid}/${element}`;
    const onSite = new Map(
        Object.values(data).flatMap(({ scoid, userdata }) =>
            Object.entries(userdata)
                .filter(([element, value]) => isReported(element) && value)
                .map(([element, value]) => [key(scoid, element), String(value)]),
        ),
    );
    const known = new Map(tracks.map((track) => [key(track.scoid, track.element), track]));

    return [...new Set([...onSite.keys(), ...known.keys()])].every((name) => {
        const { snapshot, sending, value: own } = known.get(name) ?? {};
        const value = onSite.get(name) ?? '';

        // A full device sends without taking note of it.
        return value === (snapshot ?? '') || value === sending || value === own || value === unnoted?.get(name);
    });
}

/**
 * Which numbers attempts get that cannot keep theirs, since the site has others under them. They come behind those of the site, in the
 * order in which they were made here; those that wait with higher numbers make place.
 *
 * @param waiting All attempts on this device, by their numbers.
 * @param taken The numbers that the site has given to others.
 * @param isLastOpen Whether the user is in the middle of the last one. It stays the last: the site lets nobody go on with another.
 */
export function renumberAttempts(
    waiting: readonly AddonModScormOfflineAttemptRecord[],
    taken: readonly number[],
    lastOnline: number,
    isLastOpen: boolean,
): Map<number, number> {
    if (!taken.length) {
        return new Map();
    }
    const moving = waiting.filter(({ attempt }) => attempt > lastOnline || taken.includes(attempt));
    const last = moving.at(-1)!;
    const isLater = ({ timecreated }: AddonModScormOfflineAttemptRecord) => !isLastOpen && timecreated > last.timecreated;
    const inOrder = [
        ...moving.filter((attempt) => !isLater(attempt)),
        ...moving.filter(isLater).sort((one, other) => one.timecreated - other.timecreated),
    ];

    return new Map(inOrder.map(({ attempt }, index) => [attempt, lastOnline + index + 1]));
}
