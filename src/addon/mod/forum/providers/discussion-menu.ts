import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import type { CoreChoice } from '@components/choices/choices';
import { CoreEventsProvider } from '@providers/events';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

import { AddonModForumDiscussionChange, AddonModForumEvents } from './events';
import { AddonModForumProvider } from './forum';
import { AddonModForumDiscussion } from './records';

type State = 'locked' | 'pinned' | 'starred';

/** Texts and icons for setting a state, and for taking it back. */
const ENTRIES: Record<State, { set: string; unset: string; icon: string; unsetIcon?: string; done: string }> = {
    locked: {
        set: 'lockdiscussion',
        unset: 'unlockdiscussion',
        icon: 'lock-closed-outline',
        unsetIcon: 'lock-open-outline',
        done: 'lockupdated',
    },
    pinned: { set: 'pindiscussion', unset: 'unpindiscussion', icon: 'pin-outline', done: 'pinupdated' },
    starred: { set: 'addtofavourites', unset: 'removefromfavourites', icon: 'star-outline', done: 'favouriteupdated' },
};

/** The menu with which a discussion is locked, pinned and starred, in the list and on its own page. */
@Service()
export class AddonModForumDiscussionMenu {
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly forums = inject(AddonModForumProvider);
    private readonly translate = inject(TranslateService);

    /** Whether there is anything in it. */
    hasEntries({ canlock, canfavourite }: AddonModForumDiscussion, canPin: boolean): boolean {
        return !!canlock || !!canfavourite || canPin;
    }

    /** What the user may do with a discussion. Each entry does it when its value is called; screens hear of it by the event. */
    getEntries(
        discussion: AddonModForumDiscussion,
        forumId: number,
        canPin: boolean,
        siteId: string,
    ): CoreChoice<() => Promise<void>>[] {
        const states: State[] = [];
        if (discussion.canlock) {
            states.push('locked');
        }
        if (canPin) {
            states.push('pinned');
        }
        if (discussion.canfavourite) {
            states.push('starred');
        }

        return states.map((state) => {
            const isSet = !!discussion[state];
            const { set, unset, icon, unsetIcon } = ENTRIES[state];

            return {
                value: () => this.run(state, !isSet, forumId, discussion.discussion, siteId),
                text: this.translate.instant(`addon.mod_forum.${isSet ? unset : set}`),
                icon: isSet ? (unsetIcon ?? icon) : icon,
                iconSlash: isSet && !unsetIcon,
            };
        });
    }

    private async run(state: State, isSet: boolean, forumId: number, discussionId: number, siteId: string): Promise<void> {
        const loading = this.domUtils.showModalLoading('core.sending', true);
        try {
            const change = await this.change(state, isSet, forumId, discussionId, siteId);
            await this.forums.invalidateDiscussionsList(forumId, siteId);
            this.events.trigger(AddonModForumEvents.CHANGE_DISCUSSION, { forumId, discussionId, ...change }, siteId);
            this.domUtils.showToast(`addon.mod_forum.${ENTRIES[state].done}`, true);
        } catch (error) {
            void this.domUtils.showErrorModal(error);
        } finally {
            loading.dismiss();
        }
    }

    private async change(
        state: State,
        isSet: boolean,
        forumId: number,
        discussionId: number,
        siteId: string,
    ): Promise<AddonModForumDiscussionChange> {
        switch (state) {
            case 'locked': {
                const { locked = isSet } = await this.forums.setLockState(forumId, discussionId, isSet, siteId);

                return { locked };
            }
            case 'pinned':
                await this.forums.setPinState(discussionId, isSet, siteId);
                break;
            case 'starred':
                await this.forums.toggleFavouriteState(discussionId, isSet, siteId);
        }

        return { [state]: isSet };
    }
}
