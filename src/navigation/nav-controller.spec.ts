import { TestStack } from '@testing/stack';

import { NavController, NavPage } from './nav-controller';

describe('NavController', () => {
    let stack: TestStack;
    let nav: NavController;

    beforeEach(async () => {
        stack = new TestStack();
        nav = stack.controller;
        await nav.setPages(
            (['TestWiki', 'TestPage', 'TestWiki', 'TestPage', 'TestForm'] as const).map((name, place) => ({
                name,
                params: { place },
            })),
        );
    });

    it.each<[string, (nav: NavController) => Promise<boolean>, string[]]>([
        ['push', () => nav.push('TestNew'), ['TestWiki', 'TestPage', 'TestWiki', 'TestPage', 'TestForm', 'TestNew']],
        ['pop', () => nav.pop(), ['TestWiki', 'TestPage', 'TestWiki', 'TestPage']],
        ['leave', () => nav.leave(nav.active()!), ['TestWiki', 'TestPage', 'TestWiki', 'TestPage']],
        ['popTo a name', () => nav.popTo('TestWiki'), ['TestWiki', 'TestPage', 'TestWiki']],
        ['popTo a page', () => nav.popTo(nav.pages()[1]), ['TestWiki', 'TestPage']],
        ['popToRoot', () => nav.popToRoot(), ['TestWiki']],
        ['setRoot', () => nav.setRoot('TestNew'), ['TestNew']],
        ['remove', () => nav.remove(3, 2), ['TestWiki', 'TestPage', 'TestWiki']],
        [
            'insert on top',
            () => nav.insert(5, 'TestNew'),
            ['TestWiki', 'TestPage', 'TestWiki', 'TestPage', 'TestForm', 'TestNew'],
        ],
    ])('leaves a page by %s only if the page agrees', async (_way, leave, names) => {
        const before = nav.pages();
        const answers = [async () => false, () => Promise.reject(new Error('Cancelled'))];
        for (const ionViewCanLeave of answers) {
            stack.hooks['TestForm'] = { ionViewCanLeave };
            await expect(leave(nav)).resolves.toBe(false);
            expect(nav.pages()).toEqual(before);
        }

        stack.hooks['TestForm'] = { ionViewCanLeave: () => undefined };
        await expect(leave(nav)).resolves.toBe(true);
        expect(stack.names).toEqual(names);
    });

    it('changes what lies below without asking, but never takes the last page away', async () => {
        stack.hooks['TestForm'] = { ionViewCanLeave: () => false };
        await nav.remove('TestWiki');
        await nav.insert(0, 'TestNew');
        expect(stack.names).toEqual(['TestNew', 'TestWiki', 'TestPage', 'TestPage', 'TestForm']);

        stack.hooks = {};
        await nav.setRoot('TestForm');
        await expect(Promise.all([nav.pop(), nav.remove(0), nav.popTo('Missing')])).resolves.toEqual([false, false, false]);
        expect(stack.names).toEqual(['TestForm']);
    });

    it('has a page go that is done with, and leaves people where they have gone on to', async () => {
        const [, , , below, form] = nav.pages();
        await expect(nav.close(below)).resolves.toBe(true);
        expect(stack.names).toEqual(['TestWiki', 'TestPage', 'TestWiki', 'TestForm']);
        await expect(nav.close(below)).resolves.toBe(false);
        await expect(nav.close(form)).resolves.toBe(true);
        expect(stack.names).toEqual(['TestWiki', 'TestPage', 'TestWiki']);

        // Beside a list, also while they come back to it.
        await nav.setPages([{ name: 'TestForm' }, { name: 'TestPage' }]);
        const [done] = nav.pages();
        await expect(Promise.all([nav.pop(), nav.close(done)])).resolves.toEqual([true, true]);
        expect(stack.names).toEqual(['CoreSplitViewPlaceholderPage']);
    });

    it('asks what a page holds as a part of itself, and only while that is there', async () => {
        const details = new TestStack(nav);
        const item = { ionViewCanLeave: () => false };
        details.hooks = { TestItem: item };
        await details.controller.setRoot('TestItem');
        nav.hold(nav.active()!, details.controller);

        expect(nav.mayRefuse()).toBe(true);
        await expect(
            Promise.all([nav.pop(), nav.push('TestNew'), details.controller.setRoot('TestNext')]),
        ).resolves.not.toContain(true);

        details.hooks = {};
        await expect(nav.pop()).resolves.toBe(true);
        details.hooks = { TestItem: item };
        await expect(nav.push('TestNew')).resolves.toBe(true);
    });

    it('takes two taps for one', async () => {
        const course = {};
        await Promise.all([
            nav.push('TestCourse', { course }),
            nav.push('TestCourse', { course }),
            nav.push('TestCourse', { course: {} }),
        ]);
        expect(stack.names.slice(4)).toEqual(['TestForm', 'TestCourse', 'TestCourse']);
        await nav.push('TestCourse', { course });
        expect(stack.names).toHaveLength(8);
        await expect(nav.push('TestCourse', { course })).resolves.toBe(true);
        expect(stack.names).toHaveLength(8);

        const top = nav.active() as NavPage;
        await expect(Promise.all([nav.leave(top), nav.leave(top)])).resolves.toEqual([true, false]);
        expect(stack.names).toHaveLength(7);
    });

    it('finds the innermost stack on screen', () => {
        const hidden = new TestStack(nav);
        vi.spyOn(hidden, 'isVisible').mockReturnValue(false);
        const tab = new TestStack(nav).controller;
        const details = new TestStack(tab).controller;
        expect(nav.getActiveChild()).toBe(details);

        details.destroy();
        expect(nav.getActiveChild()).toBe(tab);
    });
});
