import { TestStack } from '@testing/stack';

import { CorePageHooks } from './page-host';

/** A stack whose pages refuse to be left while the name is among these. */
class RefusingStack extends TestStack {
    readonly refusing = new Set<string>();

    override instanceOf({ name }: { name: string }): CorePageHooks {
        return this.refusing.has(name) ? { ionViewCanLeave: () => false } : {};
    }
}

describe('NavController', () => {
    it('asks the page of an inner stack before the page around it is left, and only while that is there', async () => {
        const [outer, inner] = [new RefusingStack(), new RefusingStack()];
        await outer.controller.setPages([{ name: 'start' }, { name: 'list' }]);
        await inner.controller.setRoot('item');
        outer.controller.hold(outer.top!, inner.controller);

        inner.refusing.add('item');
        expect(outer.controller.mayRefuse()).toBe(true);
        await expect(outer.controller.pop()).resolves.toBe(false);
        await expect(outer.controller.push('other')).resolves.toBe(false);
        await expect(inner.controller.setRoot('next')).resolves.toBe(false);

        inner.refusing.clear();
        await expect(outer.controller.pop()).resolves.toBe(true);
        inner.refusing.add('item');
        await expect(outer.controller.push('other')).resolves.toBe(true);
        expect(outer.names).toEqual(['start', 'other']);
    });
});
