import { CoreSitesReadingStrategy } from '@providers/sites';

/**
 * Reads what a view shows: at once what the device has of it, then what the site says. What comes for something that the view does not
 * show any more is dropped.
 */
export class AddonCalendarReading {
    private last = 0;

    /** @param ask Reads, in the way given. Fails only if there is nothing to show. */
    async read<T>(ask: (readingStrategy?: CoreSitesReadingStrategy) => Promise<T>, show: (answer: T) => void): Promise<void> {
        const reading = ++this.last;
        let isFresh = false;
        let stored: string | undefined;
        const showStored = ask(CoreSitesReadingStrategy.OnlyCache).then(
            (answer) => {
                if (reading === this.last && !isFresh) {
                    stored = JSON.stringify(answer);
                    show(answer);
                }
            },
            () => undefined,
        );
        try {
            const answer = await ask();
            isFresh = true;
            // Mostly nothing has changed, and drawing a full month again takes time.
            if (reading === this.last && JSON.stringify(answer) !== stored) {
                show(answer);
            }
        } catch (error) {
            await showStored;
            if (reading === this.last) {
                throw error;
            }
        }
    }
}
