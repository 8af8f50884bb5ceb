import { AddonModDataIndexComponent } from './components/index/index';
import { AddonModDataModule } from './data.module';
import { useActivities } from '@testing/activities';

describe('Databases', () => {
    const tests = useActivities(AddonModDataModule);

    beforeEach(() => {
        // Everything is on screen.
        class Observer {
            constructor(private readonly tell: (entries: { isIntersecting: boolean; target: Element }[]) => void) {}
            observe = (target: Element) => queueMicrotask(() => this.tell([{ isIntersecting: true, target }]));
            unobserve = () => undefined;
            disconnect = () => undefined;
        }
        vi.stubGlobal('IntersectionObserver', Observer);
    });
    afterEach(() => vi.unstubAllGlobals());

    it('look as their teacher designed them', async () => {
        const { element } = await tests.open<AddonModDataIndexComponent>('Plants of the shore');
        await vi.waitUntil(() => element.querySelector('tbody tr addon-mod-data-action'));
        // One waits for approval.
        expect(element.querySelectorAll('tbody tr')).toHaveLength(5);
        expect(element.textContent).toContain('54.2713°N 8.8402°E');
    });
});
