import { DestroyRef, effect, inject, signal } from '@angular/core';

import type { CoreOutboxDraft } from '@providers/sync/outbox';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreEditorDrafts } from '../providers/drafts';
import { CoreEditorOfflineProvider } from '../providers/editor-offline';

/** How long the user rests before what they have written is stored, in milliseconds. */
const REST_TIME = 1000;

type DraftAddress = readonly [contextLevel: string, contextInstanceId: number, elementId: string, extraParams: undefined];

/** What is being written in a conversation. It is still there when the user comes back. To be made in a field of the screen. */
export class CoreEditorMessageDraft {
    readonly text = signal<string | undefined>('');

    private readonly destroyRef = inject(DestroyRef);
    private readonly drafts = inject(CoreEditorDrafts);
    private readonly store = inject(CoreEditorOfflineProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly pageInstance = `messages_${Date.now()}`;
    private isRestoring = false;
    /** Known once what was stored there is on screen: nothing may take its place before. */
    private address?: DraftAddress;
    /** What stood here when another page covered the screen. */
    private left?: string;
    private saving: Promise<unknown> = Promise.resolve();
    /** Messages that may not be stored elsewhere yet. */
    private leaving = 0;
    /** A message that is stored nowhere else until it has arrived. */
    private underWay = '';

    constructor(private readonly siteId: string) {
        effect((onCleanup) => {
            this.text();
            const timer = setTimeout(this.save, REST_TIME);
            onCleanup(() => clearTimeout(timer));
        });
        document.addEventListener('visibilitychange', this.save);
        const arrivals = this.drafts.arrived.subscribe(({ sender, address, text }) => {
            // It was still on its way when the user left, and waited here when they came back. What follows it was written since.
            const lines = `${this.text() ?? ''}\n`;
            if (sender !== this && address === this.address?.join() && lines.startsWith(`${text}\n`)) {
                this.text.set(lines.slice(text.length + 1, -1));
            }
        });
        this.destroyRef.onDestroy(() => {
            arrivals.unsubscribe();
            document.removeEventListener('visibilitychange', this.save);
            void this.save();
        });
    }

    /** Brings back what was written before, once it is known to whom. */
    async restore(contextLevel: string, contextInstanceId?: number): Promise<void> {
        if (this.isRestoring || this.address || !contextInstanceId) {
            return;
        }
        if (this.destroyRef.destroyed && !this.text()) {
            // The draft may be open again elsewhere by now, and would be taken from there.
            return;
        }
        const address: DraftAddress = [contextLevel, contextInstanceId, 'message', undefined];
        this.isRestoring = true;
        const draft = await this.utils.ignoreErrors(
            this.store.resumeDraft(...address, this.pageInstance, undefined, this.siteId),
        );
        this.text.update((text) => text || draft?.drafttext);
        this.address = address;
        this.isRestoring = false;
        if (this.destroyRef.destroyed) {
            // Who wrote and left meanwhile finds it here again.
            await this.save();
        }
    }

    /** Keeps what is written while another page covers the screen, in which the same conversation may be open too. */
    leave(): void {
        this.left = this.text();
        void this.save();
    }

    /** Goes on with what was written there. A draft belongs to the screen that had it last: nothing would be stored any more. */
    async takeBack(): Promise<void> {
        if (!this.address || this.leaving) {
            return;
        }
        const resuming = this.store.resumeDraft(...this.address, this.pageInstance, undefined, this.siteId);
        const draft = await this.utils.ignoreErrors(resuming, null);
        const stored = draft?.drafttext ?? '';
        if (draft !== null && stored !== this.text()?.trim()) {
            // A message that was refused meanwhile came back here.
            this.text.update((text) => (text === this.left ? stored : joinTexts(text, stored)));
        }
    }

    /** Has a message sent that stood here. If it is refused it comes back, before what was written since. */
    async send<T>(html: string, send: (draft: CoreOutboxDraft) => Promise<T>): Promise<T> {
        const message = this.toText(html);
        let isBack = false;
        const restore = async () => {
            if (this.destroyRef.destroyed) {
                // What is refused now is kept beside the conversation.
                return;
            }
            if (!isBack) {
                isBack = true;
                this.text.update((newer) => joinTexts(message, newer));
            }
            await this.save();
        };
        this.leaving++;
        let answer: T;
        try {
            // Who is quick sends words that were not stored yet.
            void this.keep(joinTexts(message, this.text()));
            await this.saving;
            const removal = this.address ? [this.store.getRemoval(...this.address)] : [];
            answer = await this.drafts.send([{ removal, restore }], send);
        } finally {
            this.leaving--;
        }
        // It may have been sent without being stored.
        void this.save();

        return answer;
    }

    /** The same for a message that no outbox holds. It stays here until it has arrived, also when the user has left meanwhile. */
    async sendUnstored(html: string, send: () => Promise<void>): Promise<void> {
        const text = this.toText(html);
        this.underWay = text;
        void this.save();
        try {
            await send();
            this.underWay = '';
            this.drafts.arrived.next({ sender: this, address: this.address?.join(), text });
        } catch (error) {
            this.underWay = '';
            this.text.update((newer) => joinTexts(text, newer));
            throw error;
        } finally {
            void this.save();
        }
    }

    readonly save = async (): Promise<void> => {
        const text = joinTexts(this.underWay, this.text());
        // An empty text must not take the place of a message before that is stored.
        if (text || !this.leaving) {
            await this.keep(text);
        }
    };

    private async keep(text: string): Promise<void> {
        if (this.address) {
            const saving = this.utils.ignoreErrors(
                this.store.saveDraft(...this.address, this.pageInstance, text, undefined, this.siteId),
            );
            this.saving = Promise.all([this.saving, saving]);
            await saving;
        }
    }

    /** What the user typed, from what the form made of it. */
    private toText(html: string): string {
        return this.textUtils.decodeHTML(html.replaceAll('<br>', '\n'));
    }
}

const joinTexts = (...texts: (string | undefined)[]): string => texts.filter(Boolean).join('\n');
