import { DestroyRef, effect, inject, signal } from '@angular/core';

import { CoreEditorOfflineProvider } from '@core/editor/providers/editor-offline';
import { CoreUtilsProvider } from '@providers/utils/utils';

/** How long the user rests before what they have written is stored, in milliseconds. */
const REST_TIME = 1000;

/** What tells a draft from others: who or what it is for. */
interface Addressee {
    userId?: number;
    conversationId?: number;
}

type DraftAddress = readonly [contextLevel: string, contextInstanceId: number, elementId: string, extraParams: undefined];

/** What is being written in a conversation. It is still there when the user comes back. To be made in a field of the screen. */
export class AddonMessagesDraft {
    readonly text = signal<string | undefined>('');

    private readonly store = inject(CoreEditorOfflineProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly pageInstance = `messages_${Date.now()}`;
    private isRestoring = false;
    /** Known once what was stored there is on screen: nothing may take its place before. */
    private address?: DraftAddress;

    constructor(private readonly siteId: string) {
        effect((onCleanup) => {
            this.text();
            const timer = setTimeout(this.save, REST_TIME);
            onCleanup(() => clearTimeout(timer));
        });
        document.addEventListener('visibilitychange', this.save);
        inject(DestroyRef).onDestroy(() => {
            document.removeEventListener('visibilitychange', this.save);
            this.save();
        });
    }

    /** Brings back what was written before, once it is known to whom. */
    async restore({ userId, conversationId }: Addressee): Promise<void> {
        if (this.isRestoring || this.address || !(userId || conversationId)) {
            return;
        }
        const address: DraftAddress = userId
            ? ['user', userId, 'message', undefined]
            : ['conversation', conversationId!, 'message', undefined];
        this.isRestoring = true;
        const draft = await this.utils.ignoreErrors(
            this.store.resumeDraft(...address, this.pageInstance, undefined, this.siteId),
        );
        this.text.update((text) => text || draft?.drafttext);
        this.address = address;
        this.isRestoring = false;
    }

    readonly save = (): void => {
        if (this.address) {
            void this.utils.ignoreErrors(
                this.store.saveDraft(...this.address, this.pageInstance, this.text(), undefined, this.siteId),
            );
        }
    };
}
