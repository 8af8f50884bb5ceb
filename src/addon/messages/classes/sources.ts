import type { CoreSitesReadingStrategy } from '@providers/sites/records';

import { AddonMessagesProvider } from '../providers/messages';
import type { AddonMessagesDiscussionMessage, AddonMessagesMember, AddonMessagesMessagesPage } from '../providers/records';

export interface AddonMessagesSourcePage extends AddonMessagesMessagesPage<AddonMessagesDiscussionMessage> {
    members?: AddonMessagesMember[];
}

/** Where an open conversation gets its messages from. */
export interface AddonMessagesSource {
    /** The newest pages. What is stored will do for the first one if the strategy says so. */
    readNewest(pages: number, strategy?: CoreSitesReadingStrategy): Promise<AddonMessagesSourcePage>;
    /**
     * The page before what is known.
     *
     * @param count How many messages are known; they are the newest.
     */
    readOlder(count: number, isKnown: (id: number) => boolean): Promise<AddonMessagesSourcePage>;
}

const PAGE = AddonMessagesProvider.LIMIT_MESSAGES;
/** How many known messages are read again with older ones, to see that none between them is left out. */
const OVERLAP = 5;

/** The messages of a conversation. */
export class AddonMessagesConversationSource implements AddonMessagesSource {
    constructor(
        private readonly messages: AddonMessagesProvider,
        readonly conversationId: number,
        private readonly siteId: string,
    ) {}

    async readNewest(pages: number, readingStrategy?: CoreSitesReadingStrategy): Promise<AddonMessagesSourcePage> {
        const [first, rest] = await Promise.all([
            this.read({ readingStrategy }),
            pages > 1 ? this.read({ limitFrom: PAGE, limitTo: PAGE * (pages - 1) }) : undefined,
        ]);

        return rest ? join(first, rest) : first;
    }

    async readOlder(count: number, isKnown: (id: number) => boolean): Promise<AddonMessagesSourcePage> {
        // Where messages were deleted meanwhile, the older ones have moved up.
        for (let limitFrom = count; ;) {
            const limitTo = PAGE + count - limitFrom + OVERLAP;
            limitFrom = Math.max(0, limitFrom - OVERLAP);
            const page = await this.read({ limitFrom, limitTo });
            if (!limitFrom || isKnown(page.messages[0]?.id ?? 0)) {
                return page;
            }
        }
    }

    private read(options: {
        limitFrom?: number;
        limitTo?: number;
        readingStrategy?: CoreSitesReadingStrategy;
    }): Promise<AddonMessagesSourcePage> {
        const { siteId } = this;

        return this.messages.getConversationMessages(this.conversationId, { ...options, excludePending: true, siteId });
    }
}

/** What the user and another one wrote to each other, on a site without conversations. */
export class AddonMessagesDiscussionSource implements AddonMessagesSource {
    /** How many messages are on the pages read so far: received and unread, received and read, sent and unread, sent and read. */
    private counts: [number, number, number, number] = [0, 0, 0, 0];

    constructor(
        private readonly messages: AddonMessagesProvider,
        private readonly userId: number,
        private readonly siteId: string,
    ) {}

    async readNewest(pages: number, strategy?: CoreSitesReadingStrategy): Promise<AddonMessagesSourcePage> {
        const known = this.counts;
        this.counts = [0, 0, 0, 0];
        let found = await this.readNext(strategy);
        for (let page = 1; page < pages && found.canLoadMore; page++) {
            found = join(found, await this.readNext());
        }
        const count = (counts: readonly number[]) => counts.reduce((sum, number) => sum + number);
        // Older pages than these may be known as well.
        this.counts = count(known) > count(this.counts) ? known : this.counts;

        return found;
    }

    async readOlder(_count: number, isKnown: (id: number) => boolean): Promise<AddonMessagesSourcePage> {
        // Messages that were read meanwhile are among others now, and come once more.
        let page = await this.readNext();
        while (page.canLoadMore && page.messages.every(({ id }) => isKnown(id!))) {
            page = await this.readNext();
        }

        return page;
    }

    private async readNext(strategy?: CoreSitesReadingStrategy): Promise<AddonMessagesSourcePage> {
        const page = await this.messages.getDiscussion(this.userId, true, ...this.counts, true, this.siteId, strategy);
        for (const { useridfrom, read } of page.messages) {
            const isSent = Number(useridfrom) !== this.userId;
            this.counts[(isSent ? 2 : 0) + (read ? 1 : 0)]++;
        }

        const name = page.messages
            .map((message) => (Number(message.useridfrom) === this.userId ? message.userfromfullname : message.usertofullname))
            .find(Boolean);

        // The profile may be withheld, or come later.
        return { ...page, members: name ? [{ id: this.userId, fullname: name }] : [] };
    }
}

function join(newer: AddonMessagesSourcePage, older: AddonMessagesSourcePage): AddonMessagesSourcePage {
    return {
        messages: [...newer.messages, ...older.messages],
        members: [...(older.members ?? []), ...(newer.members ?? [])],
        canLoadMore: older.canLoadMore,
    };
}
