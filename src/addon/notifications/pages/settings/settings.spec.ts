import { TestBed } from '@angular/core/testing';

import { AddonMessagesModule } from '@addon/messages/messages.module';
import { AddonMessagesSettingsPage } from '@addon/messages/pages/settings/settings';
import { useActivities } from '@testing/activities';
import { TestStackModule } from '@testing/stack';

import { AddonNotificationsModule } from '../../notifications.module';
import type { AddonNotificationsPreferences } from '../../providers/records';
import { AddonNotificationsSettingsPage } from './settings';

describe('Switches for notifications', () => {
    const tests = useActivities(AddonNotificationsModule, AddonMessagesModule, TestStackModule);

    const pages = [
        ['of all kinds', 'core_message_get_user_notification_preferences', AddonNotificationsSettingsPage],
        ['of messages', 'core_message_get_user_message_preferences', AddonMessagesSettingsPage],
    ] as const;

    it.each(pages)('%s leave the others in their place where a site no longer has them', async (_what, method, type) => {
        const states = ['loggedin', 'loggedoff'].map((state) => `preferences.components.notifications.processors.${state}`);
        tests.site.control.leaveOut(method, ...states);
        const fixture = TestBed.createComponent<AddonNotificationsSettingsPage | AddonMessagesSettingsPage>(type);
        fixture.autoDetectChanges();
        const { nativeElement } = fixture as { nativeElement: HTMLElement };
        await vi.waitUntil(() => (fixture.componentInstance as AddonNotificationsSettingsPage)['preferencesLoaded']());
        await fixture.whenStable();
        expect(nativeElement.querySelectorAll('ion-toggle, input')).not.toHaveLength(0);
        expect(nativeElement.querySelector('core-load-error, fieldset ion-toggle')).toBeNull();
        fixture.destroy();
        tests.site.control.leaveOut(method);
    });

    it.each(pages)('%s leave the ways that were changed elsewhere as they are', async (_what, method, type) => {
        const { control } = tests.site;
        const read = async () => {
            const { preferences } = (await control.act('student', method)) as { preferences: AddonNotificationsPreferences };
            const [kind] = preferences.components[0].notifications;

            return { kind, on: kind.processors.filter(({ loggedin }) => loggedin.checked).map(({ name }) => name) };
        };
        const fixture = TestBed.createComponent<AddonNotificationsSettingsPage | AddonMessagesSettingsPage>(type);
        const page = fixture.componentInstance;
        await vi.waitUntil(() => (page as AddonNotificationsSettingsPage)['preferencesLoaded']());
        const { kind, on } = await read();
        expect(on).toEqual(['popup', 'airnotifier']);

        const preferences = [{ type: `${kind.preferencekey}_loggedin`, value: 'email,airnotifier' }];
        await control.act('student', 'core_user_update_user_preferences', { preferences });
        const way = kind.processors.find(({ name }) => name === 'airnotifier')!;
        if (page instanceof AddonMessagesSettingsPage) {
            await page.changePreference(kind as never, way as never, false, 'loggedin');
        } else {
            page.loadProcessor(way.name);
            await page.changePreference(kind, 'loggedin', false);
        }
        expect((await read()).on).toEqual(['email']);
        fixture.destroy();
    });
});
