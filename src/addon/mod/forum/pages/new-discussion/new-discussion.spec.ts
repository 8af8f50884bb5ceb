import { TestBed } from '@angular/core/testing';

import { CoreGroup, CoreGroupsProvider } from '@core/course/providers/groups';
import { GroupMode } from '@core/course/providers/groups-constants';
import type { CorePageState } from '@navigation/page-content';
import { useActivities } from '@testing/activities';
import { setOnline } from '@testing/network';
import { TestOverlays } from '@testing/overlays';
import { TestStack, TestStackModule } from '@testing/stack';

import { AddonModForumModule } from '../../forum.module';
import { AddonModForumProvider } from '../../providers/forum';
import { AddonModForumSyncProvider } from '../../providers/forum-sync';
import { AddonModForumNewDiscussionPage } from './new-discussion';

describe('A discussion that was begun for a group', () => {
    const tests = useActivities(AddonModForumModule, TestStackModule);

    it('comes back for that group, and goes to no other when that is gone', async () => {
        const { id, course } = await tests.getModule('What did you find?');
        const open = async (...names: string[]) => {
            const groups = names.map((name) => ({ id: name.length, name }));
            const allowed = { groups } as Awaited<ReturnType<CoreGroupsProvider['getActivityAllowedGroupsIfEnabled']>>;
            vi.spyOn(TestBed.inject(CoreGroupsProvider), 'getActivityAllowedGroupsIfEnabled').mockResolvedValue(allowed);
            vi.spyOn(TestBed.inject(AddonModForumProvider), 'canAddDiscussion').mockResolvedValue({
                status: true,
                canpindiscussions: false,
                cancreateattachment: false,
            });
            const forum = await TestBed.inject(AddonModForumProvider).getForum(course!, id);
            const fixture = TestBed.createComponent(AddonModForumNewDiscussionPage);
            Object.entries({ courseId: course, cmId: id, forumId: forum.id }).forEach(([name, value]) =>
                fixture.componentRef.setInput(name, value),
            );
            fixture.autoDetectChanges();
            const screen: HTMLElement = fixture.nativeElement;
            await vi.waitUntil(() => screen.querySelector('[role=textbox][contenteditable=true]'));
            await fixture.componentInstance['writing']()!.allBack();

            return { fixture, screen, select: screen.querySelector('select')! };
        };
        const enter = (field: HTMLInputElement | HTMLSelectElement, value: string) => {
            field.value = value;
            field.dispatchEvent(new Event('input', { bubbles: true }));
            field.dispatchEvent(new Event('change', { bubbles: true }));
        };
        const first = await open('Divers', 'Walkers');
        enter(first.select, '7');
        enter(first.screen.querySelector('input')!, 'Only for us');
        first.fixture.destroy();

        const second = await open('Divers', 'Walkers');
        await vi.waitFor(() => expect(second.select.value).toBe('7'));
        second.fixture.destroy();

        const third = await open('Divers', 'Climbers');
        await vi.waitFor(() => expect(third.select.selectedOptions[0].textContent).toBe('Choose a group.'));
        third.fixture.componentInstance['writing']()!['form'].setValue({ subject: 'Only for us', message: '<p>Psst</p>' });
        const sending = third.fixture.componentInstance['send']();
        expect((await TestBed.inject(TestOverlays).nextAlert()).textContent).toContain('Choose a group.');
        await sending;
        expect(tests.site.control.calls().filter((name) => name.startsWith('mod_forum_add'))).toEqual([]);
    });

    it('closes when it turns out to be on the site, though it was to be deleted', async () => {
        const { id, course, instance } = await tests.getModule('What did you find?');
        const timeCreated = 1_760_000_000_000;
        const row = {
            ...{ forumid: Number(instance), courseid: Number(course), name: 'F', subject: 'A find', message: '<p>Here</p>' },
            ...{ options: { discussionsubscribe: true }, groupid: 0, userid: 2, timecreated: timeCreated },
        };
        // Both are known since the forum was opened.
        await TestBed.inject(AddonModForumProvider).getForum(row.courseid, id);
        await TestBed.inject(CoreGroupsProvider).getActivityAllowedGroupsIfEnabled(id);
        tests.site.control.fail('truncated', 'mod_forum_add_discussion', 1);
        await TestBed.inject(AddonModForumSyncProvider).discussions.submit(row, tests.siteId);
        setOnline(false);
        const { componentInstance: page, componentRef } = TestBed.createComponent(AddonModForumNewDiscussionPage);
        const params = { courseId: course, cmId: id, forumId: row.forumid, timeCreated };
        Object.entries(params).forEach(([name, value]) => componentRef.setInput(name, value));
        await (page as unknown as { content: CorePageState }).content.load();
        setOnline(true);

        const discarding = page['discard']();
        await (await TestBed.inject(TestOverlays).nextAlert()).press('Delete');
        await discarding;
        expect((await TestBed.inject(TestOverlays).nextAlert()).textContent).toContain('on the site already');
        expect(TestBed.inject(TestStack).names).toEqual(['AddonModForumIndexPage']);
    });

    it('can be for the groups that the user is in by now, once the form or the forum was pulled down', async () => {
        const { id, course, instance } = await tests.getModule('Ask about homework');
        const form = TestBed.createComponent(AddonModForumNewDiscussionPage);
        Object.entries({ courseId: course, cmId: id, forumId: Number(instance) }).forEach(([name, value]) =>
            form.componentRef.setInput(name, value),
        );
        const { content, groups } = form.componentInstance as unknown as {
            content: CorePageState;
            groups(): CoreGroup[];
        };
        await content.load();
        expect(groups().map(({ name }) => name)).toEqual(['Morning group']);
        tests.site.control.limitToGroups('student', [32]);
        await content.refresh?.();
        expect(groups().map(({ name }) => name)).toEqual(expect.arrayContaining(['Morning group', 'Afternoon group']));

        const { screen } = await tests.open('Ask about homework');
        tests.site.control.changeModule(id, { groupmode: GroupMode.none });
        await screen.doRefresh();
        await content.load();
        expect(groups()).toEqual([]);
    });
});
