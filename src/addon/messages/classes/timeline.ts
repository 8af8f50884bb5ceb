import { computed, linkedSignal, signal } from '@angular/core';

import { compareMessages, sortMessages } from '../providers/orders';
import type { AddonMessagesDiscussionMessage, AddonMessagesMessagesPage } from '../providers/records';

/** A message of an open conversation. */
export interface AddonMessagesShownMessage extends AddonMessagesDiscussionMessage {
    /** Stays the same from the moment in which the message was written until it is on the site. */
    key: string;
    /** Local midnight that began its day. */
    day: number;
    /** Whether it is on its way right now. */
    sending?: boolean;
}

/** A message with what its neighbours make of it. */
export interface AddonMessagesRow {
    message: AddonMessagesShownMessage;
    /** Whether it is the first of its day. */
    showDate: boolean;
    /** Whether it is the first of several that somebody wrote in a row. */
    showUserData: boolean;
    /** Whether it is the last of them. */
    showTail: boolean;
}

const getDay = (time: number): number => new Date(time).setHours(0, 0, 0, 0);

/** The messages of an open conversation: those of the pages read so far, what waits to be sent, and what is on its way. */
export class AddonMessagesTimeline {
    private readonly onSite = signal<readonly AddonMessagesShownMessage[]>([]);
    private readonly waiting = signal<readonly AddonMessagesShownMessage[]>([]);
    private readonly underWay = signal<readonly AddonMessagesShownMessage[]>([]);
    /** What a message is known by since it was written, by what it would be known by otherwise. */
    private readonly firstKeys = new Map<string, string>();
    private count = 0;

    readonly messages = computed((): readonly AddonMessagesShownMessage[] => [
        ...this.onSite(),
        ...sortMessages([...this.getOthersWaiting(), ...this.underWay()]),
    ]);

    /** Rows that did not change stay the same objects, so that nothing is drawn anew. */
    readonly rows = linkedSignal<readonly AddonMessagesShownMessage[], readonly AddonMessagesRow[]>({
        source: this.messages,
        computation: (messages, previous) => {
            const known = new Map(previous?.value.map((row) => [row.message, row]));

            return messages.map((message, index) => {
                const [before, after] = [messages[index - 1], messages[index + 1]];
                const showDate = before?.day !== message.day;
                const showUserData = showDate || Number(before.useridfrom) !== Number(message.useridfrom);
                const showTail = after?.day !== message.day || Number(after.useridfrom) !== Number(message.useridfrom);
                const old = known.get(message);
                const isSame = old?.showDate === showDate && old.showUserData === showUserData && old.showTail === showTail;

                return isSame ? old : { message, showDate, showUserData, showTail };
            });
        },
    });

    /** How many messages of the site are here, which are the newest ones. */
    get siteCount(): number {
        return this.onSite().length;
    }

    has(id: number): boolean {
        return this.onSite().some((message) => Number(message.id) === Number(id));
    }

    /**
     * Takes over the newest messages as the site gives them now. Of those here only what it should have given, and did not, goes.
     *
     * @return Whether older messages than those went too, since newer ones that nobody has read lie between.
     */
    showNewest({ messages, canLoadMore }: AddonMessagesMessagesPage): boolean {
        const found = this.toShown(messages);
        const [oldest] = found;
        const ids = new Set(found.map(({ id }) => Number(id)));
        const known = this.onSite();
        const knownIds = new Set(known.map(({ id }) => Number(id)));
        const isApart = canLoadMore && known.length > 0 && !found.some(({ id }) => knownIds.has(Number(id)));
        const isBefore = (message: AddonMessagesShownMessage) => canLoadMore && compareMessages(message, oldest) < 0;
        const kept = known.filter((message) => ids.has(Number(message.id)) || (!isApart && isBefore(message)));
        const added = found.filter(({ id }) => !knownIds.has(Number(id)));
        if (added.length || kept.length < known.length) {
            this.onSite.set(sortMessages([...kept, ...added]));
        }

        return isApart;
    }

    /** Adds what was read at the other end. */
    showOlder(messages: readonly AddonMessagesDiscussionMessage[]): void {
        const known = new Set(this.onSite().map(({ id }) => Number(id)));
        const added = this.toShown(messages).filter(({ id }) => !known.has(Number(id)));
        if (added.length) {
            this.onSite.update((all) => sortMessages([...added, ...all]));
        }
    }

    /** Takes over what waits to be sent. */
    showWaiting(messages: readonly AddonMessagesDiscussionMessage[]): void {
        const known = new Map(this.waiting().map((message) => [message.key, message]));
        const waiting = this.toShown(messages).map((message) => known.get(message.key) ?? message);
        if (waiting.length !== known.size || waiting.some(({ key }) => !known.has(key))) {
            this.waiting.set(waiting);
        }
    }

    /** Shows what the user has written in this moment. */
    startSending(text: string, userId: number): AddonMessagesShownMessage {
        const time = Date.now();
        const message: AddonMessagesShownMessage = {
            key: `written-${++this.count}`,
            useridfrom: userId,
            text,
            timecreated: time,
            day: getDay(time),
            pending: true,
            sending: true,
        };
        this.underWay.update((messages) => [...messages, message]);

        return message;
    }

    /**
     * Puts what became of a message in its place.
     *
     * @param outcome As the site has it, or as it waits; nothing if it is no more.
     */
    endSending(message: AddonMessagesShownMessage, outcome?: AddonMessagesDiscussionMessage): void {
        if (outcome) {
            this.firstKeys.set(this.getKey(outcome), message.key);
            if (outcome.id) {
                this.showOlder([outcome]);
            } else {
                this.waiting.update((waiting) =>
                    waiting.some(({ timecreated }) => timecreated === outcome.timecreated)
                        ? waiting.map((other) => (other.timecreated === outcome.timecreated ? this.toShown([outcome])[0] : other))
                        : [...waiting, ...this.toShown([outcome])],
                );
            }
        }
        this.underWay.update((messages) => messages.filter((other) => other !== message));
    }

    remove({ key }: AddonMessagesShownMessage): void {
        for (const list of [this.onSite, this.waiting]) {
            list.update((messages) => messages.filter((message) => message.key !== key));
        }
    }

    clear(): void {
        this.onSite.set([]);
        this.waiting.set([]);
    }

    /** What is on its way is stored as well, and must not show twice. */
    private getOthersWaiting(): AddonMessagesShownMessage[] {
        const others = [...this.waiting()];
        for (const { text, timecreated } of this.underWay()) {
            const index = others.findIndex((row) => row.text === text && row.timecreated >= timecreated);
            if (index >= 0) {
                others.splice(index, 1);
            }
        }

        return others;
    }

    /** Oldest first. */
    private toShown(messages: readonly AddonMessagesDiscussionMessage[]): AddonMessagesShownMessage[] {
        return sortMessages(
            messages.map((message) => {
                const key = this.getKey(message);

                return { ...message, key: this.firstKeys.get(key) ?? key, day: getDay(message.timecreated) };
            }),
        );
    }

    private getKey({ id, touserid, conversationid, timecreated }: AddonMessagesDiscussionMessage): string {
        return id ? `site-${id}` : `waiting-${touserid ? `user-${touserid}` : conversationid}-${timecreated}`;
    }
}
