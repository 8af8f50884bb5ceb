import { inject, Service } from '@angular/core';

import { CoreConfigConstants } from '@configconstants';
import { CoreFeatures } from '@providers/features';
import { CoreInitDelegate } from '@providers/init';

import { CoreStoreAccess } from '../providers/store-access';

declare global {
    interface Window {
        /** Where URLs of the app's own scheme arrive, from wherever they come. */
        handleOpenURL?: (url: string) => void;
    }
}

const NAME = 'quenlark-launch';

function readAnswer(): string | null {
    try {
        return sessionStorage.getItem(NAME);
    } catch {
        // Not every browser lets every page store something.
        return null;
    }
}

/** Receives the answers of sign-ons from `assets/sign-on/return.html`, in place of the system, which hands phones theirs. */
@Service()
export class BrowserLaunches {
    private readonly features = inject(CoreFeatures);
    private readonly init = inject(CoreInitDelegate);
    private readonly store = inject(CoreStoreAccess);

    async listen(): Promise<void> {
        new BroadcastChannel(NAME).addEventListener('message', ({ data, target }) => {
            // In a tab that waits for another one, nobody could act on an answer. The window with it waits for no app that is starting.
            if (this.store.state() === 'here' && this.launch((data as { answer?: unknown }).answer)) {
                (target as BroadcastChannel).postMessage('taken');
            }
        });

        const answer = readAnswer();
        if (answer) {
            // Whoever has just logged in to a first account is no new user, who would be left in peace for a while.
            void this.features.load();
            await this.init.ready();
            sessionStorage.removeItem(NAME);
            this.launch(answer);
        }
    }

    private launch(answer: unknown): boolean {
        const isAnswer = typeof answer === 'string' && answer.startsWith('://token=') && !!window.handleOpenURL;
        if (isAnswer) {
            window.handleOpenURL!(CoreConfigConstants.customurlscheme + answer);
        }

        return isAnswer;
    }
}
