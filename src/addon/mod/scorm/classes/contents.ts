import type { AddonModScormAttemptData, AddonModScormScoRecord } from '../providers/records';
import { evalPrerequisites } from './prerequisites';

/** An object of a package with how it stands in one attempt. */
export interface AddonModScormTocEntry extends AddonModScormScoRecord {
    isvisible: boolean;
    /** Whether those are done that must come first. */
    prereq: boolean;
    status: string;
    /** How it was left, such as "suspend". */
    exitvalue: string;
    score_raw: string;
    /** How deep it lies in the table of contents. */
    level: number;
}

export interface AddonModScormOrganization {
    identifier: string;
    title: string;
}

/** The courses that a package holds; most hold one. */
export const getOrganizations = (scoes: readonly AddonModScormScoRecord[]): AddonModScormOrganization[] =>
    scoes.filter(({ organization, parent, scormtype }) => !organization && parent === '/' && !scormtype);

/** Whether somebody still has to work on it. What was looked at in a preview is not begun. */
export const isStatusIncomplete = (status: string): boolean => !['completed', 'passed', 'failed'].includes(status);

/** Whether an object can be opened now. */
export const isPlayable = ({ isvisible, launch, prereq }: AddonModScormTocEntry): boolean => isvisible && !!launch && prereq;

/** Whether something is left to do in an attempt. Chapters and pages that report nothing do not count. */
export const isAttemptIncomplete = (entries: readonly AddonModScormTocEntry[]): boolean =>
    entries.some(({ isvisible, launch, status }) => isvisible && launch && isStatusIncomplete(status));

/** Joins the objects of a package with what is known of them in one attempt, in the order of the site. */
export function getScosWithData(
    scoes: readonly AddonModScormScoRecord[],
    data: AddonModScormAttemptData,
    organization?: string,
): AddonModScormTocEntry[] {
    const listed = organization ? scoes.filter((sco) => sco.organization === organization) : scoes;
    const statuses = new Map(
        listed.flatMap(({ id, identifier }) => (data[id] ? [[identifier, data[id].userdata['status'] || 'notattempted']] : [])),
    );

    return listed.map((sco) => {
        const values = data[sco.id]?.userdata;
        const { isvisible, prerequisites, status, exitvar = 'cmi.core.exit', score_raw: score } = values ?? {};

        return {
            ...sco,
            isvisible: !!values && (isvisible === undefined || !!isvisible) && isvisible !== 'false',
            prereq: !!values && (typeof prerequisites !== 'string' || isOpenTo(prerequisites, statuses)),
            status: status || 'notattempted',
            exitvalue: values?.[exitvar] ?? '',
            score_raw: String(score ?? ''),
            level: 0,
        };
    });
}

/** What makes no sense locks one object, not the whole package. */
function isOpenTo(prerequisites: string, statuses: ReadonlyMap<string, string>): boolean {
    try {
        return evalPrerequisites(prerequisites, statuses);
    } catch {
        return false;
    }
}

/** The table of contents of one organisation, depth first, each entry with its `level`. */
export function toContents(entries: readonly AddonModScormTocEntry[], organization = ''): AddonModScormTocEntry[] {
    const known = new Set(entries.map(({ identifier }) => identifier));
    const items = entries.filter(({ parent }) => parent !== '/');
    const isTop = ({ parent }: AddonModScormTocEntry) => parent === organization || !known.has(parent);
    const tops = organization ? items.filter(isTop) : items.filter(({ organization: own, parent }) => parent === own);
    const listed = new Set<AddonModScormTocEntry>();
    const list = (entry: AddonModScormTocEntry, level: number): AddonModScormTocEntry[] => {
        if (listed.has(entry)) {
            return [];
        }
        listed.add(entry);

        return [
            { ...entry, level },
            ...items.filter(({ parent }) => parent === entry.identifier).flatMap((child) => list(child, level + 1)),
        ];
    };

    return tops.flatMap((entry) => list(entry, 0));
}

/** What the status of an object looks like, and the key of its name. */
export interface AddonModScormScoIcon {
    icon: string;
    description: string;
    isSuspended: boolean;
}

const ICONS: Record<string, string> = {
    asset: 'document-outline',
    browsed: 'eye-outline',
    completed: 'checkmark-circle-outline',
    failed: 'close-circle-outline',
    incomplete: 'ellipsis-horizontal-circle-outline',
    notattempted: 'ellipse-outline',
    passed: 'checkmark-circle',
    suspend: 'pause-circle-outline',
};

export function getScoStatusIcon({ status, exitvalue, isvisible, scormtype }: AddonModScormTocEntry): AddonModScormScoIcon {
    const isKnown = isvisible && status in ICONS && status !== 'asset';
    const isSuspended = isKnown && exitvalue === 'suspend' && isStatusIncomplete(status);
    const image = !isvisible ? 'notattempted' : scormtype !== 'sco' ? 'asset' : isKnown ? status : 'notattempted';
    const isSeen = image === 'asset' && isKnown && status !== 'notattempted';

    return {
        icon: ICONS[isSuspended ? 'suspend' : image],
        description: `addon.mod_scorm.${isSeen ? 'assetlaunched' : image}`,
        isSuspended,
    };
}

/** The object to begin with: the first that is not done, or the first that can be opened at all. */
export function getFirstSco(contents: readonly AddonModScormTocEntry[], mode: string): AddonModScormTocEntry | undefined {
    const playable = contents.filter(isPlayable);

    return (mode === 'normal' && playable.find(({ status }) => isStatusIncomplete(status))) || playable[0];
}

/** The next object that can be opened, or with `step` -1 the one before. */
export function getScoAround(
    contents: readonly AddonModScormTocEntry[],
    scoId: number | undefined,
    step: 1 | -1,
): AddonModScormTocEntry | undefined {
    const place = contents.findIndex(({ id }) => id === scoId);
    if (place < 0) {
        return undefined;
    }

    return step > 0 ? contents.slice(place + 1).find(isPlayable) : contents.slice(0, place).findLast(isPlayable);
}
