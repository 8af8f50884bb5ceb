import { ChangeDetectionStrategy, Component, signal, viewChild } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { NavController } from '@navigation/nav-controller';
import { CoreUserProvider } from '@core/user/providers/user';
import { CoreAppProvider } from '@providers/app';
import { CoreEventsProvider } from '@providers/events';
import { provideTesting } from '@testing/providers';
import { useTexts } from '@testing/texts';

import { CoreUserAvatarComponent } from './user-avatar';

@Component({
    selector: 'core-test-host',
    template: `
        <button (click)="taps.set(taps() + 1)">
            <ion-avatar
                core-user-avatar
                [user]="user()"
                [userId]="userId()"
                [linkProfile]="linksProfile()"
                [checkOnline]="checksOnline()"
            />
        </button>
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreUserAvatarComponent],
})
class HostComponent {
    readonly user = signal<object>({});
    readonly userId = signal<number | undefined>(undefined);
    readonly linksProfile = signal(true);
    /** As records of sites say it. */
    readonly checksOnline = signal(1);
    readonly taps = signal(0);
    readonly avatar = viewChild.required(CoreUserAvatarComponent);
}

describe('CoreUserAvatarComponent', () => {
    const push = vi.fn();
    const setUp = async () => {
        TestBed.configureTestingModule({ providers: [provideTesting(), { provide: NavController, useValue: { push } }] });
        useTexts();
        const fixture = TestBed.createComponent(HostComponent);
        fixture.autoDetectChanges();
        await fixture.whenStable();

        return { fixture, host: fixture.componentInstance, avatar: fixture.componentInstance.avatar() };
    };

    it('finds the person in whatever record there is, and forgets the one before', async () => {
        const { fixture, host, avatar } = await setUp();
        const seen = [];
        for (const user of [
            { userid: 5, id: 99, userfullname: 'Ann', profileimageurl: 'a.png', profileimageurlsmall: 'b.png' },
            { id: 7, fullname: 'Bob', urls: { profileimage: 'c.png' } },
            { id: 8 },
        ]) {
            host.user.set(user);
            await fixture.whenStable();
            seen.push([avatar.profileId(), avatar.name(), avatar.avatarUrl()]);
        }
        expect(seen).toEqual([
            [5, 'Ann', 'a.png'],
            [7, 'Bob', 'c.png'],
            [8, '', undefined],
        ]);
        expect(fixture.nativeElement.querySelector('img').src).toContain('assets/img/user-avatar.png');

        const events = TestBed.inject(CoreEventsProvider);
        events.trigger(CoreUserProvider.PROFILE_PICTURE_UPDATED, { userId: 9, picture: 'other.png' });
        events.trigger(CoreUserProvider.PROFILE_PICTURE_UPDATED, { userId: '8' as unknown as number, picture: 'new.png' });
        expect(avatar.avatarUrl()).toBe('new.png');
    });

    it('opens the profile, or leaves the tap to the row around it', async () => {
        const { fixture, host } = await setUp();
        const tap = async () => {
            fixture.detectChanges();
            await fixture.whenStable();
            fixture.nativeElement.querySelector('img').click();

            return [push.mock.calls.splice(0), host.taps()];
        };
        expect(await tap()).toEqual([[], 1]);
        host.user.set({ id: 3, courseid: 4 });
        expect(await tap()).toEqual([[['CoreUserProfilePage', { userId: 3, courseId: 4 }]], 1]);
        host.linksProfile.set(false);
        expect(await tap()).toEqual([[], 2]);
    });

    it('tells who is online', async () => {
        const { host, avatar } = await setUp();
        vi.useFakeTimers({ now: 1_000_000_000 });
        const app = TestBed.inject(CoreAppProvider);
        const isOnline = (user: object) => {
            host.user.set(user);
            TestBed.tick();

            return avatar.isOnline();
        };
        expect(isOnline({ isonline: false, lastaccess: 999_990 })).toBe(false);
        expect(isOnline({ lastaccess: 999_700 })).toBe(true);
        expect(isOnline({ lastaccess: 999_699 })).toBe(false);
        expect(isOnline({ isonline: true })).toBe(true);
        app.forceOffline = true;
        expect(isOnline({ isonline: true })).toBe(false);
        expect(isOnline({})).toBe(false);
        host.checksOnline.set(0);
        expect(isOnline({ lastaccess: 1_000_000 })).toBe(false);
        vi.useRealTimers();
    });
});
