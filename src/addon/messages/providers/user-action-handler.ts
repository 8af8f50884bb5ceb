import { inject } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import type { CoreUserProfile } from '@core/user/providers/records';
import { CoreUserDelegate, CoreUserProfileHandler, CoreUserProfileHandlerData } from '@core/user/providers/user-delegate';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

import { AddonMessagesProvider } from './messages';

/** The user whose relation to the current one has changed with an action. */
export interface AddonMessagesUserUpdate {
    userId: number;
}

/** An entry of profiles that changes what the user and another person are to each other, and shows what they are now. */
export abstract class AddonMessagesUserActionHandler implements CoreUserProfileHandler {
    abstract readonly name: string;
    abstract readonly priority: number;
    readonly type = CoreUserDelegate.TYPE_ACTION;

    protected readonly domUtils = inject(CoreDomUtilsProvider);
    protected readonly events = inject(CoreEventsProvider);
    protected readonly messages = inject(AddonMessagesProvider);
    protected readonly sites = inject(CoreSitesProvider);
    private readonly translate = inject(TranslateService);
    /** The users for whom an action is under way. */
    private readonly busy = new Set<number>();

    isEnabled(): Promise<boolean> {
        return this.messages.isPluginEnabled();
    }

    isEnabledForUser({ id }: CoreUserProfile): boolean {
        return Number(id) !== this.sites.getCurrentSiteUserId();
    }

    getDisplayData({ id }: CoreUserProfile): CoreUserProfileHandlerData {
        void this.checkButton(Number(id));

        return {
            icon: '',
            title: '',
            class: '',
            spinner: true,
            action: (event, _navCtrl, user) => {
                event.preventDefault();
                event.stopPropagation();
                void this.act(user);
            },
        };
    }

    /** Shows the entry as things are now, or hides it while that is not known. */
    async checkButton(userId: number): Promise<void> {
        this.updateButton(userId, { spinner: true });
        try {
            this.updateButton(userId, { ...(await this.getState(userId)), hidden: false, spinner: false });
        } catch {
            this.updateButton(userId, { hidden: true });
        }
    }

    updateButton(userId: number, data: CoreUserProfileHandlerData): void {
        this.events.trigger(CoreUserDelegate.UPDATE_HANDLER_EVENT, { handler: this.name, data, userId });
    }

    /** The text, icon and class of the entry. */
    protected abstract getState(userId: number): Promise<CoreUserProfileHandlerData>;

    /** Does what the entry offers, or fails. */
    protected abstract change(user: CoreUserProfile, siteId: string): Promise<void>;

    /** Tells the other entries of the profile. */
    protected abstract announce(update: AddonMessagesUserUpdate): void;

    /** @param okKey Key of the button that goes on. */
    protected async confirm(questionKey: string, { fullname }: CoreUserProfile, okKey: string, siteId: string): Promise<void> {
        this.sites.stopIfLeft(siteId);
        await this.domUtils.showConfirm(this.getText(questionKey, fullname), undefined, this.getText(okKey));
    }

    protected getText(key: string, name?: string): string {
        return this.translate.instant(key, { $a: name });
    }

    private async act(user: CoreUserProfile): Promise<void> {
        const userId = Number(user.id);
        if (this.busy.has(userId)) {
            return;
        }
        this.busy.add(userId);
        this.updateButton(userId, { spinner: true });
        try {
            await this.change(user, this.sites.getCurrentSiteId());
        } catch (error) {
            void this.domUtils.showErrorModalDefault(error, 'core.error', true);
        }
        this.announce({ userId });
        await this.checkButton(userId);
        this.busy.delete(userId);
    }
}
