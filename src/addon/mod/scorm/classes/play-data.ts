import { AddonModScormMode, MODENORMAL } from '../constants';
import type { AddonModScormUserData } from '../providers/records';
import { AddonModScormTrack, isReported } from '../providers/scorm-offline';

/** What a package is told when one of its objects begins: see `src/player/scorm-12.ts`. */
export function makePlayData(
    attempt: number,
    { scoid, userdata, defaultdata }: AddonModScormUserData,
    mode: AddonModScormMode,
    changed: number,
): Record<string, string> {
    const object = `${attempt}/${scoid}/`;
    const values = {
        ...defaultdata,
        ...userdata,
        'cmi.core.lesson_mode': mode,
        'cmi.core.credit': mode === MODENORMAL ? 'credit' : 'no-credit',
    };

    return {
        object,
        changed: String(changed),
        ...Object.fromEntries(
            Object.entries(values)
                .filter(([element]) => isReported(element))
                .map(([element, value]) => [object + element, value]),
        ),
    };
}

/** An object that ended, and asks for what comes next. */
export interface AddonModScormEnd {
    attempt: number;
    scoid: number;
    /** Milliseconds. */
    time: number;
    /** "continue" or "previous", if it says so. */
    event: string;
}

/**
 * Sorts what a package has changed. It may send anything, so only what can be meant is taken.
 *
 * @param scos All objects of the package. Sites know objects by their number alone, so others may be of another activity.
 */
export function readChanges(
    changes: Record<string, unknown>,
    scos: readonly { id: number }[],
): {
    tracks: (AddonModScormTrack & { attempt: number })[];
    ends: AddonModScormEnd[];
    /** What objects came to in a preview. */
    browsed: AddonModScormTrack[];
    /** When the last of it was changed. */
    changed: number;
} {
    const read = Object.entries(changes).flatMap(([name, value]) => {
        const [, attempt, scoid, element] = /^(\d{1,9})\/(\d{1,15})\/(finished|browsed|cmi\.[\w.]{1,250})$/.exec(name) ?? [];

        return element && scos.some(({ id }) => Number(id) === Number(scoid))
            ? [{ attempt: Number(attempt), scoid: Number(scoid), element, value: String(value) }]
            : [];
    });

    return {
        changed: Number(changes['changed']) || 0,
        tracks: read.filter(({ element }) => isReported(element)),
        browsed: read
            .filter(({ element }) => element === 'browsed')
            .map(({ scoid, value }) => ({ scoid, element: 'cmi.core.lesson_status', value })),
        ends: read
            .filter(({ element }) => element === 'finished')
            .map(({ attempt, scoid, value }) => {
                const [time, event = ''] = value.split(' ');

                return { attempt, scoid, time: Number(time), event };
            }),
    };
}
