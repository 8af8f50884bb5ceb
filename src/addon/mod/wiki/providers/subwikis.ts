import type { AddonModWikiSubwiki } from './records';
import { getPlaceId } from './wiki';

/** What is known of who asks, to choose a subwiki or to name the others. */
export interface AddonModWikiSubwikiWanted {
    subwikiId?: number;
    userId?: number;
    groupId?: number;
}

/** An entry of the list from which people choose. */
export interface AddonModWikiSubwikiEntry {
    subwiki: AddonModWikiSubwiki;
    name: string;
    /** Whether there is nothing to read, and nothing that the user may write. */
    isClosed: boolean;
}

export interface AddonModWikiSubwikiGrouping {
    /** May be empty. */
    label: string;
    entries: AddonModWikiSubwikiEntry[];
}

/** Names for the list. */
export interface AddonModWikiSubwikiNames {
    /** By id. */
    groups: ReadonlyMap<number, string>;
    users: ReadonlyMap<number, string>;
    all: string;
    noGroup: string;
    myGroups: string;
    otherGroups: string;
}

/** Everybody's first, then by group. */
function sort(subwikis: AddonModWikiSubwiki[]): AddonModWikiSubwiki[] {
    const unique = new Map(subwikis.toReversed().map((subwiki) => [getPlaceId(subwiki), subwiki]));

    return [...unique.values()].reverse().sort((a, b) => a.groupid - b.groupid || Number(!!a.userid) - Number(!!b.userid));
}

/** The one that is asked for, or else the one that concerns the user most: their own, or that of their group. */
export function chooseSubwiki(
    subwikis: AddonModWikiSubwiki[],
    { subwikiId = 0, userId, groupId }: AddonModWikiSubwikiWanted,
    currentUserId: number,
): AddonModWikiSubwiki | undefined {
    if (subwikiId > 0) {
        return subwikis.find(({ id }) => id === subwikiId);
    }
    // That of all participants is asked for by 0.
    if (userId !== undefined || groupId !== undefined) {
        return subwikis.find(({ userid, groupid }) => userid === (userId ?? 0) && groupid === (groupId ?? 0));
    }
    const sorted = sort(subwikis);
    const editable = sorted.filter(({ canedit }) => canedit);
    const own = editable.filter(({ id, userid, groupid }) => (userid ? userid === currentUserId : groupid > 0 || id > 0));

    return own.find(({ id }) => id > 0) ?? own[0] ?? editable[0] ?? sorted[0];
}

/** Sorts them into groups for people to choose from. */
export function groupSubwikis(subwikis: AddonModWikiSubwiki[], names: AddonModWikiSubwikiNames): AddonModWikiSubwikiGrouping[] {
    const hasGroups = subwikis.some(({ userid, groupid }) => !userid && groupid);
    const isOfUsersInGroups = subwikis.some(({ userid, groupid }) => userid && groupid);
    const getGroup = (id: number) => names.groups.get(id) ?? (names.groups.size ? '' : names.noGroup);
    const getName = ({ userid, groupid }: AddonModWikiSubwiki) =>
        userid ? (names.users.get(userid) ?? '') : groupid ? getGroup(groupid) : names.all;
    const hasShared = subwikis.some(({ userid, groupid }) => !userid && !groupid);
    const getLabel = ({ groupid, canedit }: AddonModWikiSubwiki): string => {
        if (isOfUsersInGroups) {
            return groupid ? getGroup(groupid) : hasShared ? '' : names.noGroup;
        }

        return !hasGroups || canedit === undefined ? '' : canedit ? names.myGroups : names.otherGroups;
    };
    const entries = sort(subwikis).map((subwiki) => ({
        subwiki,
        name: getName(subwiki),
        isClosed: !subwiki.canedit && subwiki.id <= 0,
    }));
    const groupings = Map.groupBy(entries, ({ subwiki }) => (isOfUsersInGroups ? subwiki.groupid : getLabel(subwiki)));
    const order = [names.myGroups, names.otherGroups];

    return [...groupings.values()]
        .map((grouped) => ({
            label: getLabel(grouped[0].subwiki),
            entries: grouped.toSorted(
                (a, b) =>
                    Number(!!a.subwiki.userid || !!a.subwiki.groupid) - Number(!!b.subwiki.userid || !!b.subwiki.groupid) ||
                    a.name.localeCompare(b.name),
            ),
        }))
        .sort((a, b) => (isOfUsersInGroups ? 0 : order.indexOf(a.label) - order.indexOf(b.label)));
}
