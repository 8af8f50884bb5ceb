import { CoreSitesReadingStrategy } from '@providers/sites';

/**
 * Reads what a view shows: at once what the device has of it, then what the site says. What comes for something that the view does not
 * show any more is dropped.
 */
export class AddonCalendarReading {
    private last?: Promise<void>;

    /**
     * Completes once the view shows what was asked for last, so that nobody takes it for loaded before.
     *
     * @param ask Reads, in the way given. Fails only if there is nothing to show.
     */
    async read<T>(ask: (readingStrategy?: CoreSitesReadingStrategy) => Promise<T>, show: (answer: T) => void): Promise<void> {
        const reading: Promise<void> = this.readTwice(ask, (answer) => {
            if (reading === this.last) {
                show(answer);
            }
        });
        this.last = reading;
        await this.settle(reading);

        return reading === this.last ? reading : undefined;
    }

    private async readTwice<T>(
        ask: (readingStrategy?: CoreSitesReadingStrategy) => Promise<T>,
        show: (answer: T) => void,
    ): Promise<void> {
        let isFresh = false;
        let stored: string | undefined;
        const showStored = ask(CoreSitesReadingStrategy.OnlyCache).then(
            (answer) => {
                if (!isFresh) {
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
            if (JSON.stringify(answer) !== stored) {
                show(answer);
            }
        } catch (error) {
            await showStored;
            throw error;
        }
    }

    private async settle(reading?: Promise<void>): Promise<void> {
        await reading?.catch(() => undefined);
        if (reading !== this.last) {
            await this.settle(this.last);
        }
    }
}
