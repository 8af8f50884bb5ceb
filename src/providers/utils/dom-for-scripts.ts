/*
 * Passes calls from site scripts on to the plain functions of the element, scroll and HTML
 * helpers, adding defaults where a script may leave an argument out. The class keeps no state
 * besides the injected provider, which is needed only to open links, so its methods can be called
 * in any order. Small lookups are answered here directly and tolerate a selector that matches
 * nothing.
 */
import { inject, Service } from '@angular/core';

import { CoreDomUtilsProvider } from './dom';
import * as elements from './dom-elements';
import * as html from './dom-html';
import * as scroll from './dom-scroll';
import type { CoreScrollContent } from './dom-types';

/** What scripts of sites find in `CoreDomUtilsProvider` besides its own operations. */
@Service()
export class CoreDomUtilsProviderForScripts {
    private readonly service = inject(CoreDomUtilsProvider);

    // Elements.

    closest(element: Element | null | undefined, selector: string): Element | null {
        return element?.closest(selector) ?? null;
    }

    /**
     * Whole pixels only: "12.7px" gives 12, and a value without a leading number, such as "auto",
     * gives 0.
     */
    getComputedStyleMeasure(style: CSSStyleDeclaration, measure: string): number {
        return elements.getComputedStyleMeasure(style, measure);
    }

    /**
     * Without a selector the container itself is measured; a selector that matches nothing gives
     * null.
     */
    getElementXY(container: HTMLElement, selector?: string, positionParentClass = 'scroll-content'): [number, number] | null {
        return elements.getElementXY(container, selector, positionParentClass);
    }

    /**
     * The vertical middle decides: in a window 800 high, an element from 780 to 840 has its middle
     * at 810 and counts as outside, though its top still shows.
     */
    isElementOutsideOfScreen(scrollElement: HTMLElement, element: HTMLElement): boolean {
        return elements.isElementOutsideOfScreen(scrollElement, element);
    }

    /**
     * The first look comes after 100 ms, even if the element is already there. After 100 failed
     * looks the promise rejects without a reason, so callers must handle that.
     */
    waitElementToExist<T extends Element = HTMLElement>(findFunction: () => T | null | undefined): Promise<T> {
        return elements.waitElementToExist(findFunction);
    }

    // Scrolling.

    scrollTo(content: CoreScrollContent, x: number, y: number, duration?: number): Promise<void> {
        return scroll.scrollTo(content, x, y, duration);
    }

    scrollToBottom(content: CoreScrollContent, duration?: number): Promise<void> {
        return scroll.scrollToBottom(content, duration);
    }

    /** Answers whether there was such an element. */
    scrollToElementBySelector(content: CoreScrollContent, selector: string, duration?: number): boolean {
        return scroll.scrollToElementBySelector(content, selector, duration);
    }

    getContentHeight(content: CoreScrollContent): number {
        return scroll.getScrollElement(content).clientHeight;
    }

    getScrollTop(content: CoreScrollContent): number {
        return scroll.getScrollElement(content).scrollTop;
    }

    getScrollHeight(content: CoreScrollContent): number {
        return scroll.getScrollElement(content).scrollHeight;
    }

    getContentsOfElement(element: Element, selector: string): string | undefined {
        return element.querySelector(selector)?.innerHTML;
    }

    /**
     * Removes the first match only.
     */
    removeElement(element: Element | null | undefined, selector: string): void {
        element?.querySelector(selector)?.remove();
    }

    /** The HTML without attributes whose names are not valid. */
    fixHtml(text: string): string {
        return html.fixHtml(text);
    }

    removeElementFromHtml(text: string, selector: string, removeAll = false): string {
        return html.removeElementFromHtml(text, selector, removeAll);
    }

    extractUrlsFromCSS(code: string): string[] {
        return html.extractUrlsFromCSS(code);
    }

    /** Resolves when all images inside have loaded or failed, with whether there was any to wait for. */
    waitForImages(element: HTMLElement): Promise<boolean> {
        return html.waitForImages(element);
    }

    /** Makes the links inside open in the system's browser, never in place of the app. */
    treatAnchors(container: Element): void {
        // Links added later are not covered. A repeated call still opens a link once, since the
        // second listener finds the event already prevented.
        html.treatAnchors(container, (url) => this.service.openInBrowser(url));
    }
}
