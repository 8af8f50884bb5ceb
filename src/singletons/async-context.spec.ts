import { AsyncVariable } from './async-context';

describe('AsyncVariable', () => {
    it('can follow each await, since the build writes it in the older way', () => {
        const reason =
            'native async functions lose what holds at each await: "polyfills" in angular.json has to name a file ending in .ts';
        expect((async () => {}).constructor, reason).toBe(Function);
    });

    it('holds for all that a function does, also after it has waited, and for nothing else', async () => {
        const [outer, inner] = [new AsyncVariable<string>(), new AsyncVariable<string>()];
        const seen: unknown[] = [];
        const look = () => seen.push([outer.get(), inner.get()]);
        const work = async (name: string) => {
            await Promise.resolve();
            await inner.run(name, async () => {
                await new Promise((resolve) => setTimeout(resolve));
                await outer.run('changed', async () => {
                    await Promise.resolve();
                    look();
                });
                look();
            });
            look();
        };
        await outer.run('a', () => work('b'));
        look();
        expect(seen).toEqual([
            ['changed', 'b'],
            ['a', 'b'],
            ['a', undefined],
            [undefined, undefined],
        ]);
    });

    it('costs no more the longer work goes on that starts itself again', async () => {
        const [own, other] = [new AsyncVariable<number>(), new AsyncVariable<number>()];
        await new Promise<void>((resolve) => {
            const work = (count: number): void =>
                own.run(count, () =>
                    other.run(count, () => {
                        new AsyncVariable().get();
                        void Promise.resolve().then(() => (count ? work(count - 1) : resolve()));
                    }),
                );
            work(100_000);
        });
        expect(own.get()).toBeUndefined();
    }, 20_000);
});
