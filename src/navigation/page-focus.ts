import { CoreConfigConstants } from '@configconstants';
import { leadTo } from '@singletons/lead-to';

import { showIconTitles } from './icon-titles';
import { COVER } from './nav-controller';
import { CoreUsedControl, isControl, isField } from './used-control';

const PAGE = '.ion-page';
const TITLE = 'ion-title, h1';
/** Overlays that hold a control of the page below them while they are open, and give it back. */
const OVERLAYS = ['Alert', 'ActionSheet', 'Loading', 'Modal', 'Popover'];

const isCover = (event: Event) => (event as CustomEvent).detail === COVER;

/** A field would open the keyboard of a phone. */
const isWelcome = (control: Element) => !isField(control) || !window.matchMedia('(pointer: coarse)').matches;

/**
 * Leads those who cannot see the screen, or have no pointer, along with it: to the title of the page that opens, and back to the control
 * that they used last where they return, or to what stands in its place. That title is the page's heading, and the window is called after
 * it as well.
 */
export class CorePageFocus {
    private readonly lastUsed = new WeakMap<Element, CoreUsedControl>();
    /** Pages on their way out, which can still be seen. */
    private readonly left = new WeakSet<Element>();
    private readonly titleChanges = new MutationObserver(() => this.nameWindow());
    /** A page that opens again may take away what it gives the focus back to, for good or until it has heard what is new. */
    private readonly changes = new MutationObserver(() => {
        if (this.standIn) {
            // Nothing tells that people have gone on into a frame.
            if (document.activeElement?.localName !== 'iframe') {
                this.goOnFrom(this.watched!);
            }
        } else if (!this.watched?.element.isConnected) {
            if (this.watched?.isPressed) {
                this.findLostFocus(this.watched);
            } else {
                this.follow();
            }
        }
    });
    private used?: CoreUsedControl;
    private watched?: CoreUsedControl;
    /** What has the focus until the control is there again, or people go on from it: the title, or the body. */
    private standIn?: HTMLElement;
    private title?: HTMLElement;
    private isAwaited = false;
    private isLeadingOn = false;

    begin(): void {
        const listen = (name: string, listener: (event: Event) => void) => document.addEventListener(name, listener, true);

        // Not every browser gives the focus to what is tapped.
        listen('focusin', (event) => this.noteUsed(event));
        listen('click', (event) => this.noteUsed(event));
        listen('focusout', (event) => {
            const { used } = this;
            if (used?.isPressed && used.element === event.composedPath()[0]) {
                this.findLostFocus(used);
            }
        });
        listen('ionViewWillLeave', (event) => !isCover(event) && this.left.add(event.target as Element));
        listen('ionViewWillEnter', (event) => !isCover(event) && this.left.delete(event.target as Element));
        for (const name of ['ionViewDidEnter', 'ionViewDidLeave', ...OVERLAYS.map((overlay) => `ion${overlay}DidDismiss`)]) {
            listen(name, () => this.follow());
        }
        showIconTitles();
        this.follow();
    }

    private noteUsed(event: Event): void {
        const path = event.composedPath().filter((element) => element instanceof HTMLElement);
        const page = path.find((element) => element.matches(PAGE));
        const control = path.find(isControl);
        // To send a form, the toolkit clicks a hidden button, and so do browsers when somebody presses Return in a field.
        if (control && (control === this.standIn || !control.getClientRects().length)) {
            return;
        }
        this.standIn = undefined;
        if (control !== this.watched?.element) {
            this.changes.disconnect();
        }
        if (page && control && control !== page && page.contains((control.getRootNode() as ShadowRoot).host ?? control)) {
            // The focus alone, as it comes back from an overlay, makes nothing of how it was used.
            if (event.type === 'click' || this.lastUsed.get(page)?.element !== control) {
                // Neither keys nor screen readers count clicks.
                const isPressed = event.type === 'click' ? !(event as MouseEvent).detail : this.isLeadingOn;
                this.used = new CoreUsedControl(control, page, isPressed);
                this.lastUsed.set(page, this.used);
                if (this.used.isPressed) {
                    // Firefox and Safari do not tell that it has lost the focus by vanishing.
                    this.watch(this.used);
                }
            }
        }
    }

    /** What was pressed may have vanished or gone grey, and the focus with it. */
    private findLostFocus(used: CoreUsedControl): void {
        // By then it is known where the focus went.
        setTimeout(() => {
            if (document.activeElement === document.body && !used.isUsable() && !this.isGone(used.page)) {
                this.watch(used);
                this.standIn = document.body;
                this.goOnFrom(used);
            }
        });
    }

    /** Pages that take the focus themselves, and overlays that give it back, come first. */
    private follow(): void {
        if (!this.isAwaited) {
            this.isAwaited = true;
            setTimeout(() => {
                this.isAwaited = false;
                this.lookAround();
            });
        }
    }

    private lookAround(): void {
        const titles = this.findTitles();
        for (const title of titles) {
            // The toolkit gives its titles no role.
            title.role = 'heading';
            title.ariaLevel = '1';
        }
        this.title = titles.at(-1);
        this.titleChanges.disconnect();
        if (this.title) {
            this.titleChanges.observe(this.title, { subtree: true, childList: true, characterData: true });
        }
        this.nameWindow();

        const focused = document.activeElement;
        if (!focused || focused === document.body || this.isGone(focused)) {
            // Where a list and its item stand side by side, one begins at the list, and stays at the item.
            const stack = focused?.closest('ion-nav');
            this.focus(titles.find((title) => stack?.contains(title)) ?? titles[0]);
        }
    }

    /** Titles of the pages that can be seen: one, or those of a list and of its item. */
    private findTitles(): HTMLElement[] {
        const pages = new Map<Element | null, HTMLElement>();
        const modal = [...document.querySelectorAll('ion-modal.show-modal:not(.overlay-hidden)')].at(-1);
        for (const title of (modal ?? document).querySelectorAll<HTMLElement>(TITLE)) {
            const page = title.closest(PAGE);
            if (!pages.has(page) && !this.isGone(title)) {
                pages.set(page, title);
            }
        }

        return [...pages.values()];
    }

    private isGone(element: Element): boolean {
        for (let page = element.closest(PAGE); page; page = page.parentElement?.closest(PAGE) ?? null) {
            if (this.left.has(page)) {
                return true;
            }
        }

        return !element.getClientRects().length || !!element.closest('[inert], .ion-page-hidden');
    }

    private focus(title: HTMLElement | undefined): void {
        const page = title?.closest(PAGE);
        const used = page && this.lastUsed.get(page);
        if (used && isWelcome(used.element)) {
            this.watch(used);
            this.goOnFrom(used);
            if (document.activeElement !== document.body && !this.isGone(document.activeElement!)) {
                return;
            }
            this.standIn = title;
        }
        leadTo(title);
    }

    private goOnFrom(used: CoreUsedControl): void {
        const place = used.findPlace();
        if (!place || !isWelcome(place)) {
            return;
        }
        // What stands there may vanish in its turn, once the site has answered.
        this.isLeadingOn = used.isPressed;
        if (place === used.element || isField(place)) {
            place.focus({ preventScroll: true });
        } else {
            leadTo(place);
        }
        this.isLeadingOn = false;
    }

    private watch(used: CoreUsedControl): void {
        this.changes.disconnect();
        this.watched = used;
        const attributeFilter = ['aria-busy', 'disabled', 'inert'];
        this.changes.observe(used.page, { subtree: true, childList: true, attributeFilter });
    }

    private nameWindow(): void {
        const name = this.title?.textContent.replace(/\s+/g, ' ').trim();
        document.title = name ? `${name} – ${CoreConfigConstants.appname}` : CoreConfigConstants.appname;
    }
}
