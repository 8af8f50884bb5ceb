import { Service } from '@angular/core';

import type { CoreUserProfile } from '@core/user/providers/records';
import type { CoreUserProfileHandlerData } from '@core/user/providers/user-delegate';

import { hasAsked } from '../classes/footer';
import { AddonMessagesUserActionHandler, AddonMessagesUserUpdate } from './user-action-handler';

declare module '@providers/events' {
    interface CoreEventsData {
        [AddonMessagesAddContactUserHandler.UPDATED_EVENT]: AddonMessagesUserUpdate;
        [AddonMessagesBlockContactUserHandler.UPDATED_EVENT]: AddonMessagesUserUpdate;
    }
}

/** Makes a person a contact, asks them to become one, or ends that. */
@Service()
export class AddonMessagesAddContactUserHandler extends AddonMessagesUserActionHandler {
    static readonly UPDATED_EVENT = 'AddonMessagesAddContactUserHandler_updated_event';

    readonly name = 'AddonMessages:addContact';
    readonly priority = 800;

    constructor() {
        super();
        this.events.on(AddonMessagesBlockContactUserHandler.UPDATED_EVENT, ({ userId }) => void this.checkButton(userId));
    }

    protected async getState(userId: number): Promise<CoreUserProfileHandlerData> {
        const isAsked = this.messages.isGroupMessagingEnabled();
        if (await this.messages.isContact(userId)) {
            return {
                title: isAsked ? 'addon.messages.removefromyourcontacts' : 'addon.messages.removecontact',
                class: 'addon-messages-removecontact-handler',
                icon: 'remove',
            };
        }

        return {
            title: isAsked ? 'addon.messages.addtoyourcontacts' : 'addon.messages.addcontact',
            class: 'addon-messages-addcontact-handler',
            icon: 'add',
        };
    }

    protected async change(user: CoreUserProfile, siteId: string): Promise<void> {
        const userId = Number(user.id);
        if (await this.messages.isContact(userId, siteId)) {
            await this.confirm('addon.messages.removecontactconfirm', user, 'core.remove', siteId);
            await this.domUtils.explainSilence(this.messages.removeContact(userId, siteId));
        } else {
            await this.addContact(user, siteId);
        }
    }

    /** With conversations the person is asked first. */
    async addContact(user: CoreUserProfile, siteId = this.sites.getCurrentSiteId()): Promise<void> {
        const userId = Number(user.id);
        const site = await this.sites.getSite(siteId);
        if (!this.messages.isGroupMessagingEnabled(site)) {
            return this.domUtils.explainSilence(this.messages.addContact(userId, siteId));
        }
        const member = await this.messages.getMemberInfo(userId, siteId);
        const ownId = site.getUserId();
        if (hasAsked(member, userId, ownId)) {
            await this.confirm('addon.messages.wantstobecontact', user, 'core.add', siteId);

            return this.domUtils.explainSilence(this.messages.confirmContactRequest(userId, siteId));
        }
        const isPending = hasAsked(member, ownId, userId);
        if (!isPending) {
            await this.confirm('addon.messages.addcontactconfirm', user, 'core.add', siteId);
            await this.domUtils.explainSilence(this.messages.createContactRequest(userId, siteId));
        }
        // Not all who ask have to wait before they can write.
        const key = isPending || member.canmessage ? 'yourcontactrequestpending' : 'contactrequestsent';
        await this.domUtils.showAlert(undefined, this.getText(`addon.messages.${key}`, user.fullname));
    }

    protected announce(update: AddonMessagesUserUpdate): void {
        this.events.trigger(AddonMessagesAddContactUserHandler.UPDATED_EVENT, update);
    }
}

/** Keeps a person from writing to the user, or lets them again. */
@Service()
export class AddonMessagesBlockContactUserHandler extends AddonMessagesUserActionHandler {
    static readonly UPDATED_EVENT = 'AddonMessagesBlockContactUserHandler_updated_event';

    readonly name = 'AddonMessages:blockContact';
    readonly priority = 600;

    constructor() {
        super();
        this.events.on(AddonMessagesAddContactUserHandler.UPDATED_EVENT, ({ userId }) => void this.checkButton(userId));
    }

    protected async getState(userId: number): Promise<CoreUserProfileHandlerData> {
        return (await this.messages.isBlocked(userId))
            ? {
                  title: 'addon.messages.unblockuser',
                  class: 'addon-messages-unblockcontact-handler',
                  icon: 'checkmark-circle',
              }
            : { title: 'addon.messages.blockuser', class: 'addon-messages-blockcontact-handler', icon: 'close-circle' };
    }

    protected async change(user: CoreUserProfile, siteId: string): Promise<void> {
        const userId = Number(user.id);
        if (await this.messages.isBlocked(userId, siteId)) {
            await this.confirm('addon.messages.unblockuserconfirm', user, 'addon.messages.unblockuser', siteId);
            await this.domUtils.explainSilence(this.messages.unblockContact(userId, siteId));
        } else {
            await this.confirm('addon.messages.blockuserconfirm', user, 'addon.messages.blockuser', siteId);
            await this.domUtils.explainSilence(this.messages.blockContact(userId, siteId));
        }
    }

    protected announce(update: AddonMessagesUserUpdate): void {
        this.events.trigger(AddonMessagesBlockContactUserHandler.UPDATED_EVENT, update);
    }
}
