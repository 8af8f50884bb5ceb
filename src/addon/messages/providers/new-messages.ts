import { inject, Service } from '@angular/core';

import type { CorePlatformItem, CorePlatformItemTexts } from '@core/platform/providers/new-items';
import { CoreFilterHelperProvider } from '@providers/filter/filter-helper';
import { CoreSitesProvider } from '@providers/sites';
import { CoreTextUtilsProvider } from '@providers/utils/text';

import { AddonMessagesProvider } from './messages';

/** A message that the user may be told of, with the fields of a push about it. */
export interface AddonMessagesNewMessage extends CorePlatformItem {
    text: string;
    useridfrom: number;
    userfromid: number;
    userfromfullname?: string;
    convid?: number;
}

/** What sites call "Web" and "Mobile". */
const WAYS_TO_DEVICES = ['popup', 'airnotifier'];

/** Finds the newest message of an account, for the desktop app, which gets no pushes. */
@Service()
export class AddonMessagesNewMessages {
    private readonly filters = inject(CoreFilterHelperProvider);
    private readonly messages = inject(AddonMessagesProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly texts = inject(CoreTextUtilsProvider);

    readonly fetchMessages = async (siteId: string): Promise<AddonMessagesNewMessage[]> => {
        const site = await this.sites.getSite(siteId);
        if (!site.isVersionGreaterEqualThan('3.7')) {
            const { messages } = await this.messages.getUnreadReceivedMessages(true, false, true, siteId);
            if (!messages.length || !(await this.isWanted(siteId))) {
                return [];
            }

            return messages.map((message) => ({
                ...message,
                id: message.id!,
                timecreated: message.timecreated / 1000,
                userfromid: message.useridfrom,
            }));
        }

        const read = this.messages.getConversations(undefined, undefined, 0, siteId, undefined, false, true);
        const newest = (await read).conversations.find(({ ismuted }) => !ismuted);
        const message = newest?.messages?.[0];
        if (!newest || newest.isread || !message || Number(message.useridfrom) === site.getUserId()) {
            return [];
        }
        if (!(await this.isWanted(siteId))) {
            return [];
        }
        const writer = newest.members?.find(({ id }) => Number(id) === Number(message.useridfrom));

        return [{ ...message, userfromid: message.useridfrom, userfromfullname: writer?.fullname, convid: newest.id }];
    };

    readonly getTitleAndText = async (message: AddonMessagesNewMessage): Promise<CorePlatformItemTexts> => {
        const options = { clean: true, singleLine: true };
        const formatted = await this.filters
            .getFiltersAndFormatText(message.text, 'system', 0, options)
            .catch(() => ({ text: message.text }));

        return { title: this.texts.readName(message.name) || message.userfromfullname || '', text: formatted.text };
    };

    /** Who has told the site not to announce messages on any device hears of none here either. */
    private async isWanted(siteId: string): Promise<boolean> {
        const preferences = await this.messages.getMessagePreferences(siteId).catch(() => undefined);
        const ways = (preferences?.components ?? [])
            .flatMap(({ notifications }) => notifications)
            .flatMap(({ processors }) =>
                // Newer sites may know no such states any more.
                processors.filter(({ name, loggedin, loggedoff }) => WAYS_TO_DEVICES.includes(name) && loggedin && loggedoff),
            );

        return (
            !preferences?.disableall &&
            (!ways.length || ways.some(({ loggedin, loggedoff }) => loggedin.checked || loggedoff.checked))
        );
    }
}
