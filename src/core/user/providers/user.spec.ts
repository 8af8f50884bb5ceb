import { TestBed } from '@angular/core/testing';

import { CoreFilepoolFiles } from '@providers/filepool/files';
import { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { countAtOnce } from '@testing/count-at-once';
import { logIn, RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { provideTesting } from '@testing/providers';

import { CoreUserProvider } from './user';
import { CoreUserProviderForScripts } from './user-for-scripts';

describe('CoreUserProvider', () => {
    let demo: RunningDemoSite;
    let users: CoreUserProvider;
    let site: CoreSite;

    beforeAll(async () => void (demo = await startDemoSite({ port: 0, quiet: true })));
    afterAll(() => demo.close());

    beforeEach(async () => {
        demo.control.reset();
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        users = TestBed.inject(CoreUserProvider);
        site = await TestBed.inject(CoreSitesProvider).getSite(await logIn(demo.url));
    });

    afterEach(() => vi.restoreAllMocks());

    it('knows people again without the site', async () => {
        const { participants, canLoadMore } = await users.getParticipants(2, 0, 3);
        expect(participants).toHaveLength(3);
        expect(canLoadMore).toBe(true);
        const [{ id, fullname }] = participants;
        await vi.waitUntil(() => users.getUserFromLocalDb(id).catch(() => false));

        const read = vi.spyOn(site, 'read');
        await expect(users.getProfile(id, 2, true)).resolves.toMatchObject({ id, fullname });
        expect(read).not.toHaveBeenCalled();

        // The site home is a course for the site only.
        await expect(users.getProfile(id, site.getSiteHomeId())).resolves.toMatchObject({ id, fullname });
        expect(read.mock.lastCall![0]).toBe('core_user_get_users_by_field');
        await users.getProfile(id, 2);
        expect(read.mock.lastCall![0]).toBe('core_user_get_course_user_profiles');

        read.mockResolvedValue([]);
        await expect(users.getProfile(id)).resolves.toMatchObject({ id, fullname });
        await users.deleteStoredUser(id);
        await expect(users.getProfile(id)).rejects.toBeDefined();
    });

    it('shows a profile that was read in another course, but not the role there', async () => {
        const [{ id, fullname }] = (await users.getParticipants(2, 0, 3)).participants;
        const there = await users.getProfile(id, 2);
        expect(there.roles?.length).toBeGreaterThan(0);
        // A site that refuses may have taken away the right to see it.
        await expect(users.getUserFromWS(id, 999)).rejects.toBeDefined();

        demo.control.fail('cut');
        const here = await users.getProfile(id, 3);
        expect(here).toMatchObject({ id, fullname, email: there.email });
        expect(here.roles).toBeUndefined();
    });

    it('learns the names and pictures of many together, though one has left the course', async () => {
        const ids = Array.from({ length: 12 }, (_, index) => 11 + index);
        demo.control.setMember('member1', 2);
        demo.control.forgetRequests();
        const people = await users.getNamesAndPictures([...ids, 999, site.getUserId()], 2);
        expect([...people.keys()].sort((a, b) => a - b)).toEqual([site.getUserId(), ...ids]);
        expect(people.get(11)).toMatchObject({ fullname: 'Mateo Quispe' });
        expect(demo.control.calls().length).toBeLessThan(3);

        await vi.waitUntil(() => users.getUserFromLocalDb(22).catch(() => false));
        demo.control.fail('cut');
        const asText = '11' as unknown as number;
        expect([...(await users.getNamesAndPictures([asText, 999], 2)).keys()]).toEqual([asText]);
    });

    it('learns the names also of those whom a site leaves out of a course', async () => {
        vi.spyOn(site, 'read')
            .mockResolvedValueOnce([{ id: 11, fullname: 'Here' }])
            .mockResolvedValueOnce([{ id: 12, fullname: 'Gone' }]);
        const people = await users.getNamesAndPictures([11, 12], 2);
        expect([...people.values()].map(({ fullname }) => fullname)).toEqual(['Here', 'Gone']);
    });

    it('learns the names of hundreds in few requests that do not wait for each other', async () => {
        const ids = Array.from({ length: 903 }, (_, index) => 50_000 + index);
        const answer = countAtOnce((_name: string, data: unknown) =>
            (data as { userlist: { userid: number }[] }).userlist.map(({ userid }) => ({
                id: userid,
                fullname: `Number ${userid}`,
            })),
        );
        const read = vi.spyOn(site, 'read').mockImplementation(answer);
        const people = await users.getNamesAndPictures(ids, 2);
        expect(ids.every((id) => people.get(id)?.fullname === `Number ${id}`)).toBe(true);
        expect([read.mock.calls.length, answer.most]).toEqual([10, 4]);
    });

    it('stores only users with an id, and fetches each once', async () => {
        await users.storeUsers([{ id: '12', fullname: 'Twelve' }, { fullname: 'Nobody' }, { id: 'abc', fullname: 'No number' }]);
        await expect(users.getUserFromLocalDb(12)).resolves.toMatchObject({ fullname: 'Twelve' });

        const getProfile = vi.spyOn(users, 'getProfile').mockResolvedValue({ id: 3, fullname: '', profileimageurl: 'a' });
        const queue = vi.spyOn(TestBed.inject(CoreFilepoolFiles), 'addToQueueByUrl').mockResolvedValue();
        await users.prefetchProfiles([null, '3', 3, 0, -2, 'x']);
        expect(getProfile.mock.calls.map(([id]) => id)).toEqual([3]);
        await users.prefetchUserAvatars([{ picture: 'b' }, { picture: 'b' }, { picture: '' }], 'picture');
        expect(queue.mock.calls.map(([{ url }]) => url)).toEqual(['a', 'b']);
    });

    it('saves preferences, and unsets them', async () => {
        const name = 'block_myoverview_hidden_course_2';
        const value = async () => {
            await users.invalidateUserPreference(name);

            return TestBed.inject(CoreUserProviderForScripts).getUserPreferenceOnline(name);
        };
        await users.updateUserPreference(name, 1);
        await expect(value()).resolves.toBe('1');
        await users.updateUserPreference(name, null);
        await expect(value()).resolves.toBeNull();
    });
});
