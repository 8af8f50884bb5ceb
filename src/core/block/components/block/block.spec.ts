import { ChangeDetectionStrategy, Component, input, Type } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { TestOverlays } from '@testing/overlays';
import { provideTesting } from '@testing/providers';

import { CoreBlockBaseComponent } from '../../classes/base-block-component';
import { CoreBlockBaseHandler } from '../../classes/base-block-handler';
import { CoreBlockDelegate } from '../../providers/delegate';
import { CoreBlockHandlerData, CoreCourseBlock } from '../../providers/records';
import { CoreBlockComponent } from './block';

const loads: boolean[] = [];
let failure: Error | undefined;

@Component({
    selector: 'core-test-block',
    template: '{{ title() }} {{ instanceId() }} {{ downloadEnabled() }} {{ getConfig("count") }}',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
class TestBlockComponent extends CoreBlockBaseComponent {
    readonly downloadEnabled = input(false);

    constructor() {
        super('TestBlockComponent');
    }

    protected override async fetchContent(refresh = false): Promise<void> {
        loads.push(refresh);
        if (failure) {
            throw failure;
        }
    }
}

/** All that a block needs besides its component. */
class TestBlockHandler extends CoreBlockBaseHandler {
    override name = 'TestBlock';
    override blockName = 'test';

    override getDisplayData(): CoreBlockHandlerData {
        return {
            title: 'Hello',
            class: 'test-block',
            component: TestBlockComponent as unknown as Type<unknown>,
            componentData: { title: 'Mine' },
        };
    }
}

describe('CoreBlockComponent', () => {
    const disabled = new Set<string>();
    const site = { isFeatureDisabled: (name: string) => disabled.has(name) } as unknown as CoreSite;
    const newBlock = (values: Partial<CoreCourseBlock> = {}): CoreCourseBlock => ({
        instanceid: 1,
        name: 'test',
        visible: true,
        configs: [{ name: 'count', value: '3' }],
        ...values,
    });

    beforeEach(() => {
        loads.length = 0;
        failure = undefined;
        disabled.clear();
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        const sites = TestBed.inject(CoreSitesProvider);
        vi.spyOn(sites, 'getCurrentSite').mockReturnValue(site);
        vi.spyOn(sites, 'getCurrentSiteId').mockReturnValue('s');
    });

    async function show(block?: CoreCourseBlock) {
        const fixture = TestBed.createComponent(CoreBlockComponent);
        fixture.componentRef.setInput('block', block);
        fixture.componentRef.setInput('contextLevel', 'course');
        fixture.componentRef.setInput('instanceId', 5);
        fixture.componentRef.setInput('extraData', { title: 'Theirs', downloadEnabled: true });
        fixture.autoDetectChanges();
        await fixture.whenStable();

        return fixture;
    }

    it('shows a block as its handler says, as soon as there is one, and follows what changes', async () => {
        const delegate = TestBed.inject(CoreBlockDelegate);
        const fixture = await show(newBlock());
        const host: HTMLElement = fixture.nativeElement;
        expect(host.textContent).toBe('');
        expect(fixture.componentInstance.loaded()).toBe(true);

        expect(delegate.registerHandler(new TestBlockHandler())).toBe(true);
        expect(delegate.registerHandler(new TestBlockHandler())).toBe(false);
        await delegate.updateHandlers();
        await fixture.whenStable();
        expect(host.textContent).toBe('Mine 5 true 3');
        expect(host.classList).toContain('test-block');

        fixture.componentRef.setInput('extraData', { downloadEnabled: false });
        await fixture.whenStable();
        expect(host.textContent).toBe('Mine 5 false 3');

        // The same block, sent anew, stays on the screen while it loads.
        const element = host.querySelector('core-test-block');
        fixture.componentRef.setInput('block', newBlock({ configs: [{ name: 'count', value: '4' }] }));
        await fixture.whenStable();
        expect(host.querySelector('core-test-block')).toBe(element);
        expect(loads).toEqual([false, true]);
    });

    it('tells of a failure, but not of one that came of leaving the account', async () => {
        TestBed.inject(CoreBlockDelegate).registerHandler(new TestBlockHandler());
        await TestBed.inject(CoreBlockDelegate).updateHandlers();
        const overlays = TestBed.inject(TestOverlays);
        failure = new Error('The tide is out.');
        vi.mocked(TestBed.inject(CoreSitesProvider).getCurrentSiteId).mockReturnValue('');
        await show(newBlock());
        await vi.waitFor(() => expect(loads).toHaveLength(1));

        vi.mocked(TestBed.inject(CoreSitesProvider).getCurrentSiteId).mockReturnValue('s');
        await show(newBlock());
        expect((await overlays.nextAlert()).options.message).toContain('The tide is out.');
        expect(overlays.alerts).toHaveLength(1);
    });

    it('leaves hidden blocks out without asking, and knows what sites switch off', async () => {
        const delegate = TestBed.inject(CoreBlockDelegate);
        delegate.registerHandler(new TestBlockHandler());
        await delegate.updateHandlers();
        const ask = vi.spyOn(delegate, 'getBlockDisplayData');
        await show(newBlock({ visible: false }));
        await show();
        expect(ask).not.toHaveBeenCalled();

        expect(delegate.hasSupportedBlock([newBlock({ name: 'other' }), newBlock()])).toBe(true);
        expect(delegate.hasSupportedBlock()).toBe(false);
        for (const feature of ['CoreBlockDelegate_TestBlock', 'NoDelegate_SiteBlocks']) {
            disabled.add(feature);
            await delegate.updateHandlers();
            expect(delegate.hasSupportedBlock([newBlock()])).toBe(false);
            disabled.clear();
        }
    });
});
