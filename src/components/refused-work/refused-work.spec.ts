import { TestBed } from '@angular/core/testing';

import { outboxSchema, REFUSED_WORK_TABLE } from '@providers/sync/tables';
import { CoreDbProvider } from '@providers/db';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { CoreSyncProvider } from '@providers/sync';
import { TestOverlays } from '@testing/overlays';
import { provideTesting } from '@testing/providers';

import { CoreRefusedWorkComponent } from './refused-work';

describe('CoreRefusedWorkComponent', () => {
    it('shows what was refused of its activity, as text, until the user dismisses it', async () => {
        TestBed.configureTestingModule({
            providers: [
                provideTesting(),
                {
                    provide: CoreSitesProvider,
                    useFactory: (databases: CoreDbProvider) => ({
                        getCurrentSiteId: () => 'a',
                        getSiteDb: async () => databases.getDB('Site-a'),
                        registerSiteSchema: async () => undefined,
                    }),
                    deps: [CoreDbProvider],
                },
            ],
        });
        const db = TestBed.inject(CoreDbProvider).getDB('Site-a');
        await db.createTablesFromSchema(outboxSchema.tables ?? []);
        const refuse = (activityid: string, text: string) =>
            db.insertRecord(REFUSED_WORK_TABLE, {
                component: 'forum',
                itemid: 'x',
                activityid,
                warning: 'Refused',
                text,
                time: 1,
            });
        await refuse('5', '<p>One &lt;two&gt;</p><p>Three<img src="x" onerror="alert()"></p>');
        await refuse('6', 'Elsewhere');

        const fixture = TestBed.createComponent(CoreRefusedWorkComponent);
        const element: HTMLElement = fixture.nativeElement;
        fixture.componentRef.setInput('component', 'forum');
        fixture.componentRef.setInput('activityId', 5);
        fixture.autoDetectChanges();
        await vi.waitFor(() => expect(element.querySelector('blockquote')?.textContent).toBe('One <two>\nThree'));
        expect(element.querySelectorAll('section')).toHaveLength(1);

        await refuse('5', 'Another');
        TestBed.inject(CoreEventsProvider).trigger(CoreSyncProvider.REFUSED_WORK, { component: 'forum' }, 'a');
        await vi.waitFor(() => expect(element.querySelectorAll('section')).toHaveLength(2));

        const overlays = TestBed.inject(TestOverlays);
        const dismiss = () => element.querySelector<HTMLElement>('ion-button:last-child')?.click();
        dismiss();
        await (await overlays.nextAlert()).press('core.cancel');
        dismiss();
        const question = await overlays.nextAlert();
        expect(element.querySelectorAll('section')).toHaveLength(2);
        await question.press('core.delete');
        await vi.waitFor(() => expect(element.querySelector('blockquote')?.textContent).toBe('Another'));

        // What is only told holds nothing of the user's.
        await refuse('5', '');
        dismiss();
        await (await overlays.nextAlert()).press('core.delete');
        await vi.waitUntil(() => element.querySelector('section') && !element.querySelector('blockquote'));
        dismiss();
        await vi.waitUntil(() => !element.querySelector('section'));

        // What keeps two replies waiting is said once for their forum.
        const place = { component: 'forum', activityId: 5, warning: 'Waits', isHeld: true };
        await Promise.all([1, 2].map((itemId) => TestBed.inject(CoreSyncProvider).addNotice({ ...place, itemId })));
        await vi.waitUntil(() => element.querySelector('section'));
        expect(element.querySelectorAll('section')).toHaveLength(1);
        dismiss();
        await vi.waitUntil(() => !element.querySelector('section'));
        expect(await TestBed.inject(CoreSyncProvider).getRefusedWork('forum', { activityId: 5 })).toEqual([]);
    });
});
