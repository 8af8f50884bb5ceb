import { TestBed } from '@angular/core/testing';

import { CoreSiteClockProvider } from '@providers/site-clock';
import { provideTesting } from '@testing/providers';

import type { AddonModAssignAssign, AddonModAssignSubmissionAttempt } from '../../providers/records';
import { describeStanding } from './standing';

const past = Math.floor(Date.now() / 1000) - 100;

it.each<[string, Partial<AddonModAssignAssign>, Partial<AddonModAssignSubmissionAttempt>, string]>([
    ['can be submitted', {}, { cansubmit: true }, 'statedraftinfo'],
    ['waits for others', { teamsubmission: 1 }, { submissiongroupmemberswhoneedtosubmit: [5] }, 'statedraftteaminfo'],
    ['is locked', {}, { locked: true }, 'nomoresubmissionsaccepted'],
    ['is too late', { cutoffdate: past }, {}, 'nomoresubmissionsaccepted'],
    [
        'is too late, and waits for others',
        { cutoffdate: past, teamsubmission: 1 },
        { submissiongroupmemberswhoneedtosubmit: [5] },
        'nomoresubmissionsaccepted',
    ],
])('tells a student what becomes of a draft that %s', (_what, assign, attempt, info) => {
    TestBed.configureTestingModule({ providers: [provideTesting()] });
    TestBed.inject(CoreSiteClockProvider);
    const draft = { id: 1, attemptnumber: 0, timemodified: past, status: 'draft' };
    const lastattempt = { submission: draft, teamsubmission: draft, ...attempt } as AddonModAssignSubmissionAttempt;
    const standing = describeStanding({ submissiondrafts: 1, ...assign } as AddonModAssignAssign, { lastattempt });
    expect(standing.info).toBe(`addon.mod_assign.${info}`);
});
