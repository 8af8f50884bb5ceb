import { inject, Service } from '@angular/core';

import { CoreConfigConstants } from '@configconstants';
import { CoreInitDelegate } from '@providers/init';

declare global {
    interface Window {
        /** Where URLs of the app's own scheme arrive, from wherever they come. */
        handleOpenURL?: (url: string) => void;
    }
}

const NAME = 'quenlark-launch';

/** Receives the answers of sign-ons from `assets/sign-on/return.html`, in place of the system, which hands phones theirs. */
@Service()
export class BrowserLaunches {
    private readonly init = inject(CoreInitDelegate);

    /** Begins once the app is ready: before that, and in a tab that waits for another one, nobody could act on an answer. */
    async listen(): Promise<void> {
        await this.init.ready();

        new BroadcastChannel(NAME).addEventListener('message', ({ data, target }) => {
            if (this.launch((data as { answer?: unknown }).answer)) {
                (target as BroadcastChannel).postMessage('taken');
            }
        });

        const answer = sessionStorage.getItem(NAME);
        sessionStorage.removeItem(NAME);
        this.launch(answer);
    }

    private launch(answer: unknown): boolean {
        const isAnswer = typeof answer === 'string' && answer.startsWith('://token=') && !!window.handleOpenURL;
        if (isAnswer) {
            window.handleOpenURL!(CoreConfigConstants.customurlscheme + answer);
        }

        return isAnswer;
    }
}
