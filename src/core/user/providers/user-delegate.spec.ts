import { TestBed } from '@angular/core/testing';

import { CoreCoursesProvider } from '@core/courses/providers/courses';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { logIn, RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { provideTesting } from '@testing/providers';

import type { CoreUserProfile } from './records';
import { CoreUserDelegate, CoreUserProfileHandler } from './user-delegate';

describe('CoreUserDelegate', () => {
    let demo: RunningDemoSite;
    let delegate: CoreUserDelegate;
    const user = { id: 5, fullname: 'Five' } as CoreUserProfile;

    const handler = (name: string, more: Partial<CoreUserProfileHandler> = {}): CoreUserProfileHandler => ({
        name,
        isEnabled: () => true,
        isEnabledForUser: () => true,
        getDisplayData: (_user, courseId) => ({ title: `${name} ${courseId}` }),
        ...more,
    });

    beforeAll(async () => void (demo = await startDemoSite({ port: 0, quiet: true })));
    afterAll(() => demo.close());

    beforeEach(async () => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        delegate = TestBed.inject(CoreUserDelegate);
        delegate.registerHandler(handler('notes', { priority: 100 }));
        delegate.registerHandler(handler('message', { priority: 1000, type: 'communication' }));
        delegate.registerHandler(handler('plain'));
        delegate.registerHandler(handler('never', { isEnabledForUser: () => false }));
        delegate.registerHandler(handler('broken', { isEnabledForUser: () => Promise.reject(new Error('No')) }));
        await logIn(demo.url);
        await delegate.updateHandlers();
    });

    it('lists the entries of a user by priority, and follows what they change', async () => {
        const entries = delegate.getProfileHandlersFor(user, 2);
        expect(delegate.areHandlersLoaded(5)).toBe(false);
        await vi.waitUntil(() => delegate.areHandlersLoaded(5));
        expect(entries().map(({ name, type }) => [name, type])).toEqual([
            ['message', 'communication'],
            ['notes', 'newpage'],
            ['plain', 'newpage'],
        ]);

        const events = TestBed.inject(CoreEventsProvider);
        events.trigger(CoreUserDelegate.UPDATE_HANDLER_EVENT, { handler: 'notes', userId: 5, data: { spinner: true } });
        events.trigger(CoreUserDelegate.UPDATE_HANDLER_EVENT, { handler: 'notes', userId: 6, data: { hidden: true } });
        expect(entries()[1].data).toEqual({ title: 'notes 2', spinner: true });
    });

    it('shows only what was asked for last', async () => {
        const first = delegate.getProfileHandlersFor(user, 2);
        const second = delegate.getProfileHandlersFor(user, 3);
        await vi.waitUntil(() => delegate.areHandlersLoaded(5));
        expect(second().map(({ data }) => data.title)).toEqual(['message 3', 'notes 3', 'plain 3']);
        expect(first()).toEqual(second());
    });

    it('keeps no entry back for one that waits for a silent site, nor loses any while they are read anew', async () => {
        vi.spyOn(TestBed.inject(CoreSitesProvider).getCurrentSite()!, 'outlasts').mockResolvedValue(true);
        const answer = Promise.withResolvers<boolean>();
        delegate.registerHandler(handler('slow', { priority: 500, isEnabledForUser: () => answer.promise }));
        await delegate.updateHandlers();
        const entries = delegate.getProfileHandlersFor(user);
        const getNames = () => entries().map(({ name }) => name);
        await vi.waitUntil(() => delegate.areHandlersLoaded(5));
        expect(getNames()).toEqual(['message', 'notes', 'plain']);

        answer.resolve(true);
        await vi.waitUntil(() => getNames().length === 4);
        expect(getNames()).toEqual(['message', 'slow', 'notes', 'plain']);

        delegate.getProfileHandlersFor(user);
        const data = { handler: 'notes', userId: 5, data: { spinner: true } };
        TestBed.inject(CoreEventsProvider).trigger(CoreUserDelegate.UPDATE_HANDLER_EVENT, data);
        expect(getNames()).toHaveLength(4);
        expect(entries()[2].data.spinner).toBe(true);
    });

    it('ends loading when the courses cannot be read, and forgets users with the account', async () => {
        vi.spyOn(TestBed.inject(CoreCoursesProvider), 'getUserCourses').mockRejectedValue(new Error('Offline'));
        const entries = delegate.getProfileHandlersFor(user);
        await vi.waitUntil(() => delegate.areHandlersLoaded(5));
        expect(entries()).toEqual([]);

        TestBed.inject(CoreEventsProvider).trigger(CoreEventsProvider.LOGOUT, {}, 'any');
        expect(delegate.areHandlersLoaded(5)).toBe(false);
    });
});
