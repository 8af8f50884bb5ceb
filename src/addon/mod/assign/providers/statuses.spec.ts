import { TestBed } from '@angular/core/testing';

import { CoreSiteClockProvider } from '@providers/site-clock';
import { provideTesting } from '@testing/providers';

import type { AddonModAssignAssign, AddonModAssignSubmissionAttempt } from './records';
import { canSubmitOffline, isSubmissionOpen } from './statuses';

const now = Math.floor(Date.now() / 1000);
const [past, soon, later] = [now - 100, now + 100, now + 1000];

beforeEach(() => {
    TestBed.configureTestingModule({ providers: [provideTesting()] });
    TestBed.inject(CoreSiteClockProvider);
});

const draft = { id: 1, attemptnumber: 0, timemodified: past, status: 'draft' };
const submitted = { ...draft, status: 'submitted' };

it.each<[string, Partial<AddonModAssignAssign>, Partial<AddonModAssignSubmissionAttempt>, boolean]>([
    ['without dates', {}, {}, true],
    ['before it opens', { allowsubmissionsfromdate: soon }, {}, false],
    ['after the due date', { duedate: past }, {}, true],
    ['after the last moment', { cutoffdate: past }, {}, false],
    ['after the last moment, with an extension', { cutoffdate: past }, { extensionduedate: soon }, true],
    ['with an extension that is shorter', { cutoffdate: soon }, { extensionduedate: past }, true],
    ['with an extension of nothing', { allowsubmissionsfromdate: soon }, { extensionduedate: later }, false],
    ['when it is locked', { cutoffdate: later }, { locked: true }, false],
    ['when it was submitted, and could have been a draft', { submissiondrafts: 1 }, { submission: submitted }, false],
    ['when it was submitted, and may be again', { submissiondrafts: 0 }, { submission: submitted }, true],
])('work is taken or not %s', (_case, assign, attempt, isOpen) => {
    expect(isSubmissionOpen(assign as AddonModAssignAssign, { lastattempt: attempt as AddonModAssignSubmissionAttempt })).toBe(
        isOpen,
    );
});

it.each<[string, Partial<AddonModAssignAssign>, Partial<AddonModAssignSubmissionAttempt>, boolean]>([
    ['a draft', {}, { submission: draft }, true],
    ['nothing', {}, {}, false],
    ['what needs no such step', { submissiondrafts: 0 }, { submission: draft }, false],
    ['what a group has submitted', { teamsubmission: 1 }, { submission: draft, teamsubmission: submitted }, false],
    ['for a group, after one’s own word', { teamsubmission: 1 }, { submission: submitted, teamsubmission: draft }, false],
    ['for no group', { teamsubmission: 1, preventsubmissionnotingroup: 1 }, { submission: draft, teamsubmission: draft }, false],
])('without a connection one can submit for grading, or not: %s', (_case, assign, attempt, canSubmit) => {
    const lastattempt = attempt as AddonModAssignSubmissionAttempt;
    expect(canSubmitOffline({ submissiondrafts: 1, ...assign } as AddonModAssignAssign, { lastattempt })).toBe(canSubmit);
});
