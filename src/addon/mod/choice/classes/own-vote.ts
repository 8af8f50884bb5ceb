import type { AddonModChoiceOption, AddonModChoiceResult } from '../providers/choice';
import type { AddonModChoiceOfflineResponse } from '../providers/choice-offline';

/** How an answer changes what its user has chosen: ids of options. */
export interface AddonModChoiceVoteChange {
    before: number[];
    after: number[];
}

/** What results say of somebody who answered. */
type Voter = AddonModChoiceResult['userresponses'][number];

/** Changes options to what they are with an answer that the site may not know yet. */
export function enterResponse(
    options: AddonModChoiceOption[],
    { responses, deleting }: Pick<AddonModChoiceOfflineResponse, 'responses' | 'deleting'>,
): AddonModChoiceVoteChange {
    const getChosen = () => options.filter(({ checked }) => checked).map(({ id }) => id);
    const before = getChosen();
    for (const option of options) {
        const isNamed = responses.includes(option.id);
        const isChecked = deleting ? option.checked && responses.length > 0 && !isNamed : isNamed;
        option.countanswers += Number(isChecked) - Number(!!option.checked);
        option.checked = isChecked;
    }

    return { before, after: getChosen() };
}

/** Makes the same change in the results, unless they name no votes: then they are not published yet, or nobody has voted. */
export function enterVote(results: AddonModChoiceResult[], { before, after }: AddonModChoiceVoteChange, voter: Voter): void {
    if (!results.some(({ numberofuser }) => numberofuser > 0)) {
        return;
    }
    const known = results.find(({ percentageamount }) => percentageamount > 0);
    const votersBefore = known ? Math.round((100 * known.numberofuser) / known.percentageamount) : 0;
    const voters = votersBefore + Number(after.length > 0) - Number(before.length > 0);
    const hasNames = results.some(({ userresponses }) => userresponses?.length);

    for (const result of results) {
        const isChosen = after.includes(result.id);
        result.numberofuser += Number(isChosen) - Number(before.includes(result.id));
        result.percentageamount = voters > 0 ? (100 * result.numberofuser) / voters : 0;
        if (hasNames) {
            const others = result.userresponses.filter(({ userid }) => userid !== voter.userid);
            result.userresponses = isChosen ? [...others, voter] : others;
        }
    }
}
