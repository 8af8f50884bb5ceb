import { TestBed } from '@angular/core/testing';

import { useActivities } from '@testing/activities';
import { setOnline } from '@testing/network';
import { provideTesting } from '@testing/providers';

import { CoreGroupsProvider } from './groups';
import { CoreSitesProvider } from '@providers/sites';

const all = { id: 0, name: 'core.allparticipants' };
const red = { id: 7, name: 'Red' };
const blue = { id: 8, name: 'Blue' };

describe('CoreGroupsProvider', () => {
    const answers: Record<string, unknown> = {};
    const site = {
        version: '3.9',
        getId: () => 'site',
        getUserId: () => 3,
        getSiteHomeId: () => 1,
        isVersionGreaterEqualThan: (version: string) => site.version >= version,
        read: vi.fn(async (method: string, _data: object) => answers[method]),
    };
    let groups: CoreGroupsProvider;

    beforeEach(() => {
        vi.clearAllMocks();
        TestBed.configureTestingModule({
            providers: [
                provideTesting(),
                { provide: CoreSitesProvider, useValue: { getCurrentSiteId: () => 'site', getSite: async () => site } },
            ],
        });
        groups = TestBed.inject(CoreGroupsProvider);
    });

    it.each([
        ['no groups', 0, undefined, [], 0],
        ['visible groups on an old site', 2, { groups: [red, blue] }, [all, red, blue], 0],
        ['visible groups, not all', 2, { groups: [red], canaccessallgroups: false }, [red], 7],
        ['separate groups on an old site', 1, { groups: [red, blue] }, [red, blue], 7],
        ['separate groups for a teacher', 1, { groups: [red], canaccessallgroups: true }, [all, red], 0],
        ['separate groups without any', 1, { groups: [], canaccessallgroups: true }, [], 0],
    ])('offers, for %s, the right choice', async (_, groupmode, allowed, offered, defaultGroupId) => {
        answers['core_group_get_activity_groupmode'] = { groupmode };
        answers['core_group_get_activity_allowed_groups'] = allowed;

        expect(await groups.getActivityGroupInfo(5)).toEqual({
            groups: offered,
            separateGroups: groupmode === 1 && offered.length > 0,
            visibleGroups: groupmode === 2 && offered.length > 0,
            defaultGroupId,
        });
        expect(site.read).toHaveBeenCalledTimes(groupmode ? 2 : 1);
    });

    it('keeps the group that was shown only while it is offered', () => {
        const info = { groups: [all, red], separateGroups: false, visibleGroups: true, defaultGroupId: 0 };

        expect([7, '7' as unknown as number, 8, 0].map((id) => groups.validateGroupId(id, info))).toEqual([7, '7', 0, 0]);
    });

    it('asks an old site for the groups of each course', async () => {
        answers['core_group_get_course_user_groups'] = { groups: [red] };
        answers['core_enrol_get_users_courses'] = [{ id: 10 }, { id: 11 }];

        expect(await groups.getAllUserGroups()).toEqual([red]);
        site.version = '3.5';
        expect(await groups.getAllUserGroups()).toEqual([red, red, red]);
        expect(site.read.mock.calls.slice(-3).map(([, data]) => data)).toEqual(
            [10, 11, 1].map((courseid) => ({ userid: 3, courseid })),
        );
    });
});

describe('Without a connection', () => {
    const tests = useActivities();

    it('the groups of a course are known from the list of all', async () => {
        const groups = TestBed.inject(CoreGroupsProvider);
        await groups.getAllUserGroups(tests.siteId);
        setOnline(false);
        expect(await groups.getUserGroupsInCourse(3, tests.siteId)).toMatchObject([{ id: 31, name: 'Morning group' }]);
        // Nobody knows whether the user has joined one since.
        await expect(groups.getUserGroupsInCourse(2, tests.siteId)).rejects.toBeTruthy();
    });
});
