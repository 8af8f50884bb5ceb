import { TestStack } from '@testing/stack';

import { NavController, NavPage } from './nav-controller';

describe('NavController', () => {
    let stack: TestStack;
    let nav: NavController;

    beforeEach(async () => {
        stack = new TestStack();
        nav = stack.controller;
        await nav.setPages(['Wiki', 'Page', 'Wiki', 'Page', 'Form'].map((name, place) => ({ name, params: { place } })));
    });

    it.each<[string, (nav: NavController) => Promise<boolean>, string[]]>([
        ['push', () => nav.push('New'), ['Wiki', 'Page', 'Wiki', 'Page', 'Form', 'New']],
        ['pop', () => nav.pop(), ['Wiki', 'Page', 'Wiki', 'Page']],
        ['leave', () => nav.leave(nav.active()!), ['Wiki', 'Page', 'Wiki', 'Page']],
        ['popTo a name', () => nav.popTo('Wiki'), ['Wiki', 'Page', 'Wiki']],
        ['popTo a page', () => nav.popTo(nav.pages()[1]), ['Wiki', 'Page']],
        ['popToRoot', () => nav.popToRoot(), ['Wiki']],
        ['setRoot', () => nav.setRoot('New'), ['New']],
        ['remove', () => nav.remove(3, 2), ['Wiki', 'Page', 'Wiki']],
        ['insert on top', () => nav.insert(5, 'New'), ['Wiki', 'Page', 'Wiki', 'Page', 'Form', 'New']],
    ])('leaves a page by %s only if the page agrees', async (_way, leave, names) => {
        const before = nav.pages();
        const answers = [async () => false, () => Promise.reject(new Error('Cancelled'))];
        for (const ionViewCanLeave of answers) {
            stack.hooks['Form'] = { ionViewCanLeave };
            await expect(leave(nav)).resolves.toBe(false);
            expect(nav.pages()).toEqual(before);
        }

        stack.hooks['Form'] = { ionViewCanLeave: () => undefined };
        await expect(leave(nav)).resolves.toBe(true);
        expect(stack.names).toEqual(names);
    });

    it('changes what lies below without asking, but never takes the last page away', async () => {
        stack.hooks['Form'] = { ionViewCanLeave: () => false };
        await nav.remove('Wiki');
        await nav.insert(0, 'New');
        expect(stack.names).toEqual(['New', 'Wiki', 'Page', 'Page', 'Form']);

        stack.hooks = {};
        await nav.setRoot('Form');
        await expect(Promise.all([nav.pop(), nav.remove(0), nav.popTo('Missing')])).resolves.toEqual([false, false, false]);
        expect(stack.names).toEqual(['Form']);
    });

    it('asks what a page holds as a part of itself, and only while that is there', async () => {
        const details = new TestStack(nav);
        const item = { ionViewCanLeave: () => false };
        details.hooks = { Item: item };
        await details.controller.setRoot('Item');
        nav.hold(nav.active()!, details.controller);

        expect(nav.mayRefuse()).toBe(true);
        await expect(Promise.all([nav.pop(), nav.push('New'), details.controller.setRoot('Next')])).resolves.not.toContain(true);

        details.hooks = {};
        await expect(nav.pop()).resolves.toBe(true);
        details.hooks = { Item: item };
        await expect(nav.push('New')).resolves.toBe(true);
    });

    it('takes two taps for one', async () => {
        const course = {};
        await Promise.all([nav.push('Course', { course }), nav.push('Course', { course }), nav.push('Course', { course: {} })]);
        expect(stack.names.slice(4)).toEqual(['Form', 'Course', 'Course']);
        await nav.push('Course', { course });
        expect(stack.names).toHaveLength(8);
        await expect(nav.push('Course', { course })).resolves.toBe(true);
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
