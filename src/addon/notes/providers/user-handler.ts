import { inject, Service } from '@angular/core';

import { CoreUserProfileAnswers } from '@core/user/classes/profile-answers';
import { CoreUserProfile } from '@core/user/providers/records';
import { CoreUserProvider } from '@core/user/providers/user';
import { CoreUserDelegate, CoreUserProfileHandler, CoreUserProfileHandlerData } from '@core/user/providers/user-delegate';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';

import { AddonNotesProvider } from './notes';

/** The entry of somebody else's profile for the notes about them in a course. */
@Service()
export class AddonNotesUserHandler implements CoreUserProfileHandler {
    readonly name = 'AddonNotes:notes';
    readonly priority = 100;
    readonly type = CoreUserDelegate.TYPE_NEW_PAGE;

    /** Whether the user may read notes, by course. */
    private readonly noteEnabledCache = new CoreUserProfileAnswers<number>();
    private readonly notes = inject(AddonNotesProvider);
    private readonly sites = inject(CoreSitesProvider);

    constructor() {
        const events = inject(CoreEventsProvider);
        events.on(CoreEventsProvider.LOGOUT, () => this.clearNoteCache());
        events.on(CoreUserProvider.PROFILE_REFRESHED, ({ courseId }) => this.clearNoteCache(courseId));
    }

    /** Forgets what the site said of a course, or of all. */
    clearNoteCache(courseId?: number): void {
        this.noteEnabledCache.forget(courseId);
    }

    isEnabled(): boolean {
        return this.notes.isPluginEnabled();
    }

    async isEnabledForUser({ id }: CoreUserProfile, courseId?: number): Promise<boolean> {
        if (!courseId || Number(id) === this.sites.getCurrentSiteUserId()) {
            return false;
        }

        return this.noteEnabledCache.find(courseId, () => this.notes.isPluginViewNotesEnabledForCourse(courseId));
    }

    getDisplayData(): CoreUserProfileHandlerData {
        return {
            icon: 'list',
            title: 'addon.notes.notes',
            class: 'addon-notes-handler',
            action: (event, navCtrl, { id }, courseId) => {
                event.preventDefault();
                event.stopPropagation();
                void navCtrl.push('AddonNotesListPage', { courseId: courseId!, userId: id });
            },
        };
    }
}
