import { DestroyRef, inject, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import type { CoreFormRef } from '@providers/utils/dom-types';

import { holdPage, NAV_PAGE } from './nav-controller';
import type { CorePagePart } from './page-host';

const forms = new Set<CoreUnsavedForm>();

/** Whether something written on any page would be lost with it, since no draft holds it. */
export const hasUnkeptForm = (): boolean => [...forms].some((form) => form.isUnkept());

/** Whether somebody is writing something on any page, be it kept in a draft or not. */
export const hasBegunForm = async (): Promise<boolean> =>
    (await Promise.all([...forms].map((form) => form.hasBegun()))).includes(true);

/** Saves what would be lost, on any page that can do so without asking. Never fails: what is left, `hasUnkeptForm` tells. */
export const keepForms = (): Promise<unknown> =>
    Promise.allSettled([...forms].filter((form) => form.isUnkept()).map((form) => form.keep()));

/** Closes a form all of which went from another one, since both had the same draft. It would be sent again. */
export const endSentForm = (element: HTMLFormElement): unknown =>
    [...forms]
        .find((form) => form.isOf(element))
        ?.sentElsewhere()
        .catch(() => undefined);

/** What a form says of itself. */
export interface CoreUnsavedFormOptions {
    /** The form's element, by which editors know their form: `viewChild<ElementRef<HTMLFormElement>>('form')`. */
    element: () => CoreFormRef;
    /** Whether the user has written something that is not saved. */
    hasChanged(): boolean | Promise<boolean>;
    /** Whether something of it is kept nowhere else, not even as a draft. Asked when the whole window goes, which cannot wait. */
    isUnkept(): boolean;
    /** Saves it without asking anybody, where that is what its user wants. */
    keep?(): Promise<unknown>;
    /** What people are asked before they lose it, if it is not the usual question. */
    question?: string;
    /** Closes it after another form has sent the same. Without it the form stays as it is. */
    close?(): unknown;
    /** Whether something else asks about it, as the script of a site's template does. */
    isPart?(): boolean;
}

/**
 * The way out of a form: nobody loses unasked what they have written in it. To be made in a field of its page, or of a component there.
 */
export class CoreUnsavedForm implements CorePagePart {
    /** Whether it is being sent by `send`. */
    readonly isOnItsWay = signal(false);

    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly page = inject(NAV_PAGE, { optional: true });
    private readonly sites = inject(CoreSitesProvider);
    private readonly siteId = this.sites.getCurrentSiteId();
    private readonly translate = inject(TranslateService);
    private isSettled = false;
    /** Whether the site did not take it, so that it is nowhere but here, even if it looks unchanged. */
    private wasRefused = false;

    constructor(private readonly options: CoreUnsavedFormOptions) {
        const warn = (event: BeforeUnloadEvent): void => {
            if (this.isUnkept()) {
                event.preventDefault();
            }
        };
        window.addEventListener('beforeunload', warn);
        forms.add(this);
        holdPage(this);
        inject(DestroyRef).onDestroy(() => {
            forms.delete(this);
            window.removeEventListener('beforeunload', warn);
        });
    }

    isUnkept(): boolean {
        // Who has left the account was asked before, and an app that starts anew after that must not be held.
        const isOver = this.isSettled || this.sites.getCurrentSiteId() !== this.siteId;

        return !isOver && (this.wasRefused || this.options.isUnkept());
    }

    async keep(): Promise<void> {
        await this.options.keep?.();
    }

    mayRefuse(): boolean {
        return !this.options.isPart?.();
    }

    /** Whether something would be lost if it went now. */
    async hasBegun(): Promise<boolean> {
        try {
            return !this.isSettled && (this.wasRefused || (await this.options.hasChanged()));
        } catch {
            // A form with a mistake must neither hold people for ever nor lose what they wrote: they are asked.
            return true;
        }
    }

    /** Whether something is being written in another form of the same page, which would go with it. */
    async hasBegunBeside(): Promise<boolean> {
        const others = [...forms].filter((form) => form !== this && !!form.page && form.page === this.page);

        return (await Promise.all(others.map((form) => form.mayRefuse() && form.hasBegun()))).includes(true);
    }

    /**
     * Asks whether what was written may be lost. Then its drafts go.
     *
     * @param isCovered Whether the form stays below another page, as it is. Should it go with that page, its drafts are still there.
     */
    async canLeave(isCovered = false): Promise<boolean> {
        // What was refused has its drafts back, and stays as it is below the other page.
        const isSafe = (isCovered || this.isOnItsWay()) && !this.options.isUnkept();
        if (this.isSettled || this.options.isPart?.() || isSafe) {
            return true;
        }
        if (await this.hasBegun()) {
            try {
                await this.domUtils.showConfirm(this.translate.instant(this.options.question ?? 'core.confirmcanceledit'));
            } catch {
                return false;
            }
        }
        // Who comes back to it may go on writing.
        this.domUtils.triggerFormCancelledEvent(this.options.element(), this.siteId);

        return true;
    }

    /** Does what sends it. People may leave meanwhile, and are asked nothing: it arrives all the same, or is back in its drafts. */
    async send<T>(send: () => Promise<T>): Promise<T> {
        this.isOnItsWay.set(true);
        try {
            return await send();
        } finally {
            this.isOnItsWay.set(false);
        }
    }

    /** The site has it, or it is kept for later. */
    saved(isSent: boolean): void {
        this.isSettled = true;
        this.domUtils.triggerFormSubmittedEvent(this.options.element(), isSent, this.siteId);
    }

    isOf(element: HTMLFormElement): boolean {
        return this.options.element()?.nativeElement === element;
    }

    /** All that drafts hold of it was sent from another form. */
    async sentElsewhere(): Promise<void> {
        const { close, isPart } = this.options;
        // A photo for which the device had no room in the drafts is here alone.
        const isHeld = [...forms].some((form) => form !== this && form.page === this.page && form.isUnkept());
        if (close && !isPart?.() && !isHeld && !this.isOnItsWay() && (await this.hasBegun())) {
            this.saved(true);
            await close();
        }
    }

    /** What it was to change is on the site without that. The drafts stay, and nobody is asked about what they hold. */
    overtaken(): void {
        this.isSettled = !this.options.isUnkept();
    }

    /** It was saved, and people may go on with it in the same form. */
    reopened(): void {
        this.isSettled = this.wasRefused = false;
    }

    /** It could not be saved, and stays in the form. */
    refused(): void {
        this.wasRefused = true;
    }

    /** The user gave it up. */
    cancelled(): void {
        this.isSettled = true;
        this.domUtils.triggerFormCancelledEvent(this.options.element(), this.siteId);
    }
}
