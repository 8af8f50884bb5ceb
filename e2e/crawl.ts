import type { Page } from '@playwright/test';

declare global {
    /** In the app: the page or dialog that people see. */
    const findFront: () => HTMLElement;
    /** In the app: what can be tapped there, by its name. */
    const findTaps: () => Map<string, HTMLElement>;
}

/** What people see: which page or dialog, what can be tapped on it, and what is wrong there. */
interface Sight {
    id: string;
    isDialog: boolean;
    taps: string[];
    faults: string[];
}

/** These ask the site, leave the app or change something, which is not what is looked for. */
const avoided =
    /^(back|cancel|close|delete.*|download.*|last downloaded.*|next|open in (the )?browser|options|previous|print|refresh|send|sync.*)( \d+)?$/i;

/** Taps whatever can be tapped in a list and on the pages behind it, as somebody who has time on a train. */
export class Crawl {
    /** What went wrong, with the way there. */
    readonly faults: string[] = [];
    taps = 0;
    private readonly app: Page;
    private readonly openList: () => Promise<void>;

    /** @param openList Loads the app anew and opens the list, for when there is no way back to it. */
    constructor(app: Page, openList: () => Promise<void>) {
        this.app = app;
        this.openList = openList;
    }

    /** @param tapsEach How many things are tapped on each page at most. */
    async run(isMeant: (name: string) => boolean, tapsEach = Infinity): Promise<void> {
        await this.app.addInitScript(offerSight);
        await this.openList();
        const list = await this.look();
        for (const name of list.taps.filter(isMeant)) {
            const page = await this.follow([name], list);
            for (const tap of page && page.id !== list.id && !page.isDialog ? page.taps.slice(0, tapsEach) : []) {
                await this.follow([name, tap], list, page);
            }
        }
    }

    /** Taps the last of the names; if need be, the others before. */
    private async follow(names: string[], list: Sight, from = list): Promise<Sight | undefined> {
        if (!(await this.goBack(from))) {
            if (!(await this.goBack(list))) {
                await this.openList();
            }
            for (const name of names.slice(0, -1)) {
                await this.tap(name);
            }
        }
        if (!(await this.tap(names.at(-1)!))) {
            // It was there only until something else was tapped.
            return undefined;
        }
        const sight = await this.look();
        this.faults.push(...sight.faults.map((fault) => `${names.join(' > ')}: ${fault}`));

        return sight;
    }

    private async goBack(to: Sight): Promise<boolean> {
        for (let tries = 0; tries < 4; tries++) {
            const sight = await this.look();
            if (sight.id === to.id) {
                return true;
            }
            const way = await this.app.evaluateHandle(() => {
                const names = ['Back', 'Close', 'Cancel', 'OK', 'Leave'];
                const taps = findTaps();

                return names.map((name) => taps.get(name)).find(Boolean);
            });
            const button = way.asElement();
            if (button) {
                await button.click({ timeout: 5000 }).catch(() => undefined);
            } else {
                await this.app.keyboard.press('Escape');
            }
            await this.rest();
        }

        return false;
    }

    private async tap(name: string): Promise<boolean> {
        const tap = (await this.app.evaluateHandle((wanted) => findTaps().get(wanted), name)).asElement();
        if (!tap) {
            return false;
        }
        this.taps++;
        // A floating button may lie above it.
        await tap.click({ timeout: 5000 }).catch(() => tap.dispatchEvent('click').catch(() => undefined));
        await this.rest();
        // Files open beside the app.
        await Promise.all(
            this.app
                .context()
                .pages()
                .filter((page) => page !== this.app)
                .map((page) => page.close()),
        );

        return true;
    }

    /** Until nothing is being loaded, and nothing changes or moves any more. */
    private async rest(): Promise<void> {
        await this.app.evaluate(async () => {
            const start = performance.now();
            let changed = start;
            const observer = new MutationObserver(() => (changed = performance.now()));
            observer.observe(document.body, { subtree: true, childList: true, attributes: true });
            const isLoading = () =>
                [...document.querySelectorAll('ion-spinner, ion-loading')].some((sign) => sign.checkVisibility());
            // Pages and dialogs on their way out are no places to tap.
            const isMoving = () =>
                document
                    .getAnimations()
                    .some(({ effect, playState }) => playState === 'running' && effect?.getComputedTiming().endTime !== Infinity);
            for (let now = start; now - start < 15_000; now = performance.now()) {
                if (isMoving()) {
                    changed = now;
                } else if (now - changed > 150 && !isLoading()) {
                    break;
                }
                await new Promise(requestAnimationFrame);
            }
            observer.disconnect();
        });
    }

    private look(): Promise<Sight> {
        return this.app.evaluate(
            ([source, flags]) => {
                const front = findFront();
                const isDialog = !front.tagName.startsWith('PAGE-');
                const text = front.innerText.replace(/\s+/g, ' ').trim();
                const isShown = (element: Element) => element.checkVisibility();
                const errors = [...front.querySelectorAll<HTMLElement>('core-load-error')].filter(isShown);
                const pictures = [...front.querySelectorAll('img')].filter(
                    (image) =>
                        isShown(image) && image.currentSrc && image.complete && !image.naturalWidth && image.loading !== 'lazy',
                );
                const avoid = new RegExp(source, flags);

                return {
                    id: `${front.tagName} ${front.querySelector('ion-title')?.textContent?.trim() ?? ''}`,
                    isDialog,
                    taps: [...findTaps().keys()].filter((name) => !avoid.test(name)),
                    faults: [
                        ...errors.map((error) => error.innerText),
                        ...(front.tagName === 'ION-ALERT' && /^Error|connection/.test(text) ? [text] : []),
                        ...pictures.map(({ src }) => `no picture at ${src.slice(0, 100)}`),
                    ],
                };
            },
            [avoided.source, avoided.flags] as const,
        );
    }
}

/** Runs in the app, before anything else does. */
function offerSight(): void {
    // Without a network, Chromium tells a page again that there is one as soon as a window opens beside it.
    Object.defineProperty(Navigator.prototype, 'onLine', { get: () => false });
    window.addEventListener('online', (event) => event.stopImmediatePropagation(), { capture: true });
    const isShown = (element: Element) => element.checkVisibility({ opacityProperty: true, visibilityProperty: true });
    const front = (): HTMLElement => {
        const dialogs = 'ion-alert, ion-popover, ion-action-sheet, ion-modal';
        const dialog = [...document.querySelectorAll<HTMLElement>(dialogs)].filter(isShown).at(-1);
        const pages = [...(dialog ?? document).querySelectorAll<HTMLElement>('.ion-page')].filter(
            (page) => page.tagName.startsWith('PAGE-') && isShown(page),
        );

        return dialog && !dialog.matches('ion-modal') ? dialog : (pages.at(-1) ?? dialog ?? document.body);
    };
    const taps = (): Map<string, HTMLElement> => {
        const found = new Map<string, HTMLElement>();
        for (const element of front().querySelectorAll<HTMLElement & { disabled?: boolean; button?: boolean }>(
            'a[href], button, ion-button, ion-fab-button, ion-item, summary, [role="button"], [role="tab"]',
        )) {
            const isTapped = element.tagName !== 'ION-ITEM' || element.button;
            if (isTapped && !element.disabled && isShown(element) && !element.closest('[contenteditable], ion-tab-bar')) {
                // The toolkit's buttons hand their name on to the real one inside.
                const label = element.ariaLabel ?? element.shadowRoot?.querySelector('button')?.ariaLabel;
                const name = (label || element.innerText).replace(/\s+/g, ' ').trim().slice(0, 60);
                for (let number = 1; name && number; number++) {
                    const key = number > 1 ? `${name} ${number}` : name;
                    if (!found.has(key)) {
                        found.set(key, element);
                        break;
                    }
                }
            }
        }

        return found;
    };
    Object.assign(window, { findFront: front, findTaps: taps });
}
