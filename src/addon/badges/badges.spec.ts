import { TestBed } from '@angular/core/testing';

import { CoreRouter } from '@core/mainmenu/providers/router';
import type { CorePageContent } from '@navigation/page-content';
import { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { logIn, RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { provideTesting } from '@testing/providers';
import { TestStackModule } from '@testing/stack';

import { AddonBadgesModule } from './badges.module';
import { AddonBadgesIssuedBadgePage } from './pages/issued-badge/issued-badge';
import { AddonBadgesUserBadgesPage } from './pages/user-badges/user-badges';
import { AddonBadgesBadgeLinkHandler } from './providers/badge-link-handler';
import { AddonBadgesBadge, AddonBadgesProvider } from './providers/badges';
import { AddonBadgesPushClickHandler } from './providers/push-click-handler';

describe('Badges', () => {
    let demo: RunningDemoSite;
    let site: CoreSite;
    let badges: AddonBadgesProvider;

    beforeAll(async () => void (demo = await startDemoSite({ port: 0, quiet: true })));
    afterAll(() => demo.close());

    beforeEach(async () => {
        TestBed.configureTestingModule({ providers: [provideTesting()], imports: [AddonBadgesModule, TestStackModule] });
        TestBed.overrideComponent(AddonBadgesIssuedBadgePage, { set: { template: '', imports: [] } });
        site = await TestBed.inject(CoreSitesProvider).getSite(await logIn(demo.url));
        badges = TestBed.inject(AddonBadgesProvider);
    });

    afterEach(() => vi.restoreAllMocks());

    it('are those of the site or of one course, with what they stand for', async () => {
        const getNames = async (courseId: number) =>
            (await badges.getUserBadges(courseId, site.getUserId())).map(({ name }) => name);
        await expect(getNames(0)).resolves.toEqual(['First week at Tidewater', 'First aid near water']);
        await expect(getNames(2)).resolves.toEqual(['Reader of tides']);

        const record = { uniquehash: 'a', name: 'A', badgeurl: '', dateissued: 1 };
        const skill = { targetname: 'Reads' };
        const cases = [
            [{ alignment: [skill] }, [skill]],
            [{ competencies: [skill] }, [skill]],
            [{ alignment: [] }, []],
            [{ alignment: [{}, skill] }, undefined],
            [{}, undefined],
        ] as const;
        vi.spyOn(site, 'read').mockResolvedValue({ badges: cases.map(([more]) => ({ ...record, ...more })) });
        const read = await badges.getUserBadges(0, 1);
        expect(read.map(({ alignment }) => alignment)).toEqual(cases.map(([, expected]) => expected));
    });

    it('open from a notice that is newer than what is stored of them', async () => {
        const open = async (badgeHash: string) => {
            const fixture = TestBed.createComponent(AddonBadgesIssuedBadgePage);
            fixture.componentRef.setInput('badgeHash', badgeHash);
            fixture.detectChanges();
            const { content } = fixture.componentInstance as unknown as { content: CorePageContent<AddonBadgesBadge | null> };
            await vi.waitUntil(() => content.isLoaded());

            return content.value();
        };
        const all = await badges.getUserBadges(0, site.getUserId());
        vi.spyOn(badges, 'getUserBadges').mockResolvedValueOnce(all.slice(1));
        await expect(open(all[0].uniquehash)).resolves.toMatchObject({ name: all[0].name });
        await expect(open('of somebody else')).resolves.toBeNull();
    });

    it('show to whoever has heard of a new one', async () => {
        await badges.getUserBadges(0, site.getUserId());
        // As it was before the first one.
        await site.getDb().updateRecords(CoreSite.WS_CACHE_TABLE, { data: '{"badges":[]}' });
        const fixture = TestBed.createComponent(AddonBadgesUserBadgesPage);
        fixture.autoDetectChanges();
        await vi.waitFor(() => expect((fixture.nativeElement as HTMLElement).textContent).toContain('First week'));
    });

    it('are opened from links and notices, where the site has badges', async () => {
        const links = TestBed.inject(AddonBadgesBadgeLinkHandler);
        expect(links.handles(`${demo.url}/badges/badge.php?hash=abc`)).toBe(true);
        expect(links.handles(`${demo.url}/badges/badge.php?id=3`)).toBe(false);

        const notices = TestBed.inject(AddonBadgesPushClickHandler);
        const notice = { site: site.getId(), notif: '1', brelvocomponent: 'brelvo', name: 'badgerecipientnotice', usertoid: 2 };
        const creatorNotice = { ...notice, name: 'badgecreatornotice' };
        expect(await notices.handles(notice)).toBe(true);
        expect(await notices.handles(creatorNotice)).toBe(false);
        expect(await notices.handles({ ...creatorNotice, customdata: { hash: 'abc' } })).toBe(true);
        expect(await notices.handles({ ...notice, notif: undefined })).toBe(false);

        const goTo = vi.spyOn(TestBed.inject(CoreRouter), 'goTo').mockResolvedValue();
        await notices.handleClick({ ...notice, customdata: { hash: 'abc' } });
        await notices.handleClick(notice);
        expect(goTo.mock.calls).toEqual([
            [{ siteId: site.getId(), page: 'AddonBadgesIssuedBadgePage', params: { courseId: 0, badgeHash: 'abc' } }],
            [{ siteId: site.getId(), page: 'AddonBadgesUserBadgesPage', params: {} }],
        ]);

        vi.spyOn(site, 'canUseAdvancedFeature').mockReturnValue(false);
        expect(await notices.handles(notice)).toBe(false);
    });
});
