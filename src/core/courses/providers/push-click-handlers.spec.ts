import { TestBed } from '@angular/core/testing';

import { CoreCourseOpening } from '@core/course/opening/opening';
import { CoreRouter } from '@core/mainmenu/providers/router';
import { CorePushNotificationsDelegate, CorePushNotificationsNotificationData } from '@core/pushnotifications/providers/delegate';
import { provideTesting } from '@testing/providers';

import { CoreCoursesProvider } from './courses';
import { CoreCoursesEnrolPushClickHandler } from './enrol-push-click-handler';
import { CoreCoursesRequestPushClickHandler } from './request-push-click-handler';

describe('Taps on notifications about courses', () => {
    const goTo = vi.fn().mockResolvedValue(undefined);
    const invalidateUserCourses = vi.fn().mockRejectedValue(new Error());
    let enrolled = true;

    beforeEach(() => {
        goTo.mockClear();
        TestBed.configureTestingModule({
            providers: [
                provideTesting(),
                { provide: CoreRouter, useValue: { goTo } },
                { provide: CoreCoursesProvider, useValue: { invalidateUserCourses } },
                {
                    provide: CoreCourseOpening,
                    useValue: { getCourse: async (id: number) => ({ enrolled, course: { id } }) },
                },
            ],
        });
        const delegate = TestBed.inject(CorePushNotificationsDelegate);
        delegate.registerClickHandler(TestBed.inject(CoreCoursesEnrolPushClickHandler));
        delegate.registerClickHandler(TestBed.inject(CoreCoursesRequestPushClickHandler));
    });

    const expiry = { notif: '1', brelvocomponent: 'enrol_manual', name: 'expiry_notification', courseid: '7', site: 's' };
    const approved = { notif: 1, brelvocomponent: 'brelvo', name: 'courserequestapproved', courseid: 7, site: 's' };
    const course = { id: 7 };

    it.each<[string, CorePushNotificationsNotificationData, boolean, object | undefined]>([
        ['a course of the user', expiry, true, { siteId: 's', page: 'CoreCourseSectionPage', params: { course } }],
        [
            'a course that the user has left',
            expiry,
            false,
            { siteId: 's', page: 'CoreCoursesCoursePreviewPage', params: { course } },
        ],
        [
            'the participants, for a teacher',
            { ...expiry, contexturl: 'https://a.example/user/index.php?id=7' },
            false,
            { siteId: 's', page: 'CoreCourseSectionPage', params: { course, selectedTab: 'CoreUserParticipants' } },
        ],
        ['a course that was asked for', approved, true, { siteId: 's', page: 'CoreCourseSectionPage', params: { course } }],
        ['nothing for a message', { ...expiry, notif: 0 }, true, undefined],
        ['nothing for a course that was refused', { ...approved, name: 'courserequestrejected' }, true, undefined],
    ])('open %s', async (_, notification, isEnrolled, expected) => {
        enrolled = isEnrolled;
        await TestBed.inject(CorePushNotificationsDelegate).clicked(notification);
        if (expected) {
            await vi.waitUntil(() => goTo.mock.calls.length);
            expect(goTo.mock.lastCall).toEqual([expected]);
        } else {
            expect(goTo).not.toHaveBeenCalled();
        }
    });
});
