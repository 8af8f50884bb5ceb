import { inject, Service } from '@angular/core';

import { CoreConfigConstants } from '@configconstants';

import { CoreStoreAccess } from '../providers/store-access';

declare global {
    interface Window {
        /** Where URLs of the app's own scheme arrive, from wherever they come. */
        handleOpenURL?: (url: string) => void;
    }
}

/** Receives the answers of sign-ons from `assets/sign-on/return.html`, in place of the system, which hands phones theirs. */
@Service()
export class BrowserLaunches {
    private readonly store = inject(CoreStoreAccess);

    listen(): void {
        new BroadcastChannel('quenlark-launch').addEventListener('message', ({ data, target }) => {
            // In a tab that waits for another one, nobody could act on an answer. The window with it waits for no app that is starting.
            if (this.store.state() === 'here' && this.launch((data as { answer?: unknown }).answer)) {
                (target as BroadcastChannel).postMessage('taken');
            }
        });
    }

    private launch(answer: unknown): boolean {
        const isAnswer = typeof answer === 'string' && answer.startsWith('://token=') && !!window.handleOpenURL;
        if (isAnswer) {
            window.handleOpenURL!(CoreConfigConstants.customurlscheme + answer);
        }

        return isAnswer;
    }
}
