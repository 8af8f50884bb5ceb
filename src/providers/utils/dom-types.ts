import { ElementRef } from '@angular/core';
import { SafeHtml } from '@angular/platform-browser';
import type { AlertButton, AlertInput, IonContent } from '@ionic/angular';
import { Observable } from 'rxjs';

/** The title of an alert. A text is shown as text; only HTML that the app itself marked as trusted is shown as HTML. */
export type CoreAlertTitle = string | SafeHtml;

export interface CoreAlertOptions {
    title?: CoreAlertTitle;
    /** May hold HTML, which is cleaned. */
    message?: string;
    buttons?: (string | AlertButton)[];
    inputs?: AlertInput[];
    /** Names of style classes, with spaces between them. */
    cssClass?: string;
    /** Closes the alert, as if it was declined, when it completes: there is nothing left to tell or ask. */
    closeAfter?: Promise<unknown>;
}

export interface CoreAlertClosed {
    /** The values of the alert's inputs. */
    data?: unknown;
    /** The role of the button that closed it. */
    role?: string;
}

/** An alert on screen. */
export interface CoreAlertHandle {
    readonly element: HTMLIonAlertElement;
    readonly willDismiss: Observable<CoreAlertClosed>;
    readonly didDismiss: Observable<CoreAlertClosed>;
    dismiss(data?: unknown, role?: string): Promise<boolean>;
}

export interface CoreToastHandle {
    dismiss(): Promise<void>;
}

/** A loading overlay, which appears only if the work takes a moment. */
export interface CoreLoadingHandle {
    /** May be called at any time and any number of times. Never fails. */
    dismiss(): Promise<void>;
    /** Whether people are on another page by now: a silent site lets them go on while it may still do what it was asked. */
    readonly isLeft: boolean;
    /** Changes the text, for work that can tell how far it is. */
    setText(text: string): void;
    /**
     * Gives what comes of the work. While the site does not answer, people may cancel: then this fails with a `CoreCanceledError`.
     * That does not stop the work, so this is for work that changes nothing.
     */
    orCancel<T>(work: Promise<T>): Promise<T>;
}

/** The size of a set of files to download. */
export interface CoreFileSizeSum {
    /** Bytes known of; below 0 when nothing could be found out. */
    size: number;
    /** Whether every file's size was known, so that `size` is the whole. */
    total: boolean;
    /** The account to download them for: nobody else is asked. */
    siteId?: string;
    /** Stands above the question. */
    title?: string;
}

/** The scrollable content of a page: the component, as a view query gives it, or its element. */
export type CoreScrollContent = IonContent | HTMLElement;

export type CoreFormRef = ElementRef<HTMLFormElement> | undefined | null;

/** The data of the event `FORM_ACTION`. */
export interface CoreFormActionEventData {
    action: 'submit' | 'cancel';
    form: HTMLFormElement;
    /** Whether this action sent the data to the site; only for "submit". */
    online?: boolean;
}

/** Replaces an address in `restoreSourcesInHtml`: the link and the decoded address it had. */
export type CoreRestoredLinkFunction = (anchor: HTMLAnchorElement, href: string) => void;
