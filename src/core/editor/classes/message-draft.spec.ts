import { createEnvironmentInjector, EnvironmentInjector, runInInjectionContext } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { SQLiteDB } from '@classes/sqlitedb';
import { DatabaseError } from '@device/databases';
import { CoreSitesProvider } from '@providers/sites';
import { useActivities } from '@testing/activities';

import { CoreEditorOfflineProvider } from '../providers/editor-offline';
import { CoreEditorMessageDraft } from './message-draft';

const MATEO = 11;

describe('A message', () => {
    const tests = useActivities();

    it('that was begun is kept, though its writer leaves before an earlier draft was found', async () => {
        const page = createEnvironmentInjector([], TestBed.inject(EnvironmentInjector));
        const draft = runInInjectionContext(page, () => new CoreEditorMessageDraft(tests.siteId));
        const restored = draft.restore('user', MATEO);
        draft.text.set('See you');
        page.destroy();
        await restored;

        const stored = await TestBed.inject(CoreEditorOfflineProvider).getDraft('user', MATEO, 'message');
        expect(stored.drafttext).toBe('See you');
    });

    it('that was begun is gone on with where the same conversation is open twice', async () => {
        const open = async () => {
            const draft = TestBed.runInInjectionContext(() => new CoreEditorMessageDraft(tests.siteId));
            await draft.restore('user', MATEO);

            return draft;
        };
        // Screens are told apart by when they opened.
        vi.spyOn(Date, 'now').mockReturnValueOnce(1);
        const below = await open();
        below.text.set('See you');
        below.leave();
        const above = await open();
        expect(above.text()).toBe('See you');
        above.text.set('See you at six');
        await above.save();

        await below.takeBack();
        expect(below.text()).toBe('See you at six');
        below.text.set('See you at seven');
        await below.save();
        const stored = await TestBed.inject(CoreEditorOfflineProvider).getDraft('user', MATEO, 'message');
        expect(stored.drafttext).toBe('See you at seven');
    });

    it('is there with its last words when the window closes before they are stored, and not after it was sent', async () => {
        const start = () => TestBed.runInInjectionContext(() => new CoreEditorOfflineProvider());
        const address = ['user', MATEO, 'message', undefined] as const;
        const type = async (store: CoreEditorOfflineProvider, text: string) => {
            await store.resumeDraft(...address, 'one');
            vi.spyOn(CoreSitesProvider.prototype, 'getSiteDb').mockReturnValueOnce(new Promise(() => {}));
            void store.saveDraft(...address, 'one', text);
        };
        const hide = vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('visible');

        await type(start(), 'See you');
        hide.mockReturnValue('hidden');
        document.dispatchEvent(new Event('visibilitychange'));
        expect((await start().resumeDraft(...address, 'two'))?.drafttext).toBe('See you');
        expect(localStorage.getItem('CoreEditorLastWords')).toBeNull();

        await type(start(), 'See you again');
        await start().deleteDraft(...address);
        expect(await start().resumeDraft(...address, 'two')).toBeUndefined();
        hide.mockRestore();
    });

    it('that could not be stored is held until it is', async () => {
        const store = TestBed.inject(CoreEditorOfflineProvider);
        const address = ['user', MATEO, 'message', undefined] as const;
        const failOnce = () =>
            vi.spyOn(SQLiteDB.prototype, 'insertRecord').mockRejectedValueOnce(new DatabaseError('disk I/O error'));
        await store.resumeDraft(...address, 'one');
        failOnce();
        await expect(store.saveDraft(...address, 'one', 'See you')).rejects.toThrow('disk I/O error');

        failOnce();
        expect((await store.resumeDraft(...address, 'two'))?.drafttext).toBe('See you');
        expect((await store.resumeDraft(...address, 'three'))?.drafttext).toBe('See you');
        expect((await store.getDraft(...address)).drafttext).toBe('See you');
        expect(localStorage.getItem('CoreEditorLastWords')).toBeNull();
    });

    it('that arrives takes nothing with it that was written since', async () => {
        const open = async () => {
            const draft = TestBed.runInInjectionContext(() => new CoreEditorMessageDraft(tests.siteId));
            await draft.restore('user', MATEO);

            return draft;
        };
        vi.spyOn(Date, 'now').mockReturnValueOnce(1);
        const below = await open();
        const arrival = Promise.withResolvers<void>();
        const sending = below.sendUnstored('Yes', () => arrival.promise);
        below.text.set('Yes');
        await below.save();
        const above = await open();
        expect(above.text()).toBe('Yes\nYes');
        above.text.set('Yes\nYes, at six');

        arrival.resolve();
        await sending;
        expect([below.text(), above.text()]).toEqual(['Yes', 'Yes, at six']);
    });
});
