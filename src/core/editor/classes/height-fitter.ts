import { Injectable, OnDestroy } from '@angular/core';

import { getScrollElement } from '@providers/utils/dom-scroll';
import { getElement } from '@singletons/html/selected';

/** Lower than this an editor takes the height of its text, and the page around it scrolls. In pixels. */
const MIN_HEIGHT = 200;

/** Room between the line that is being written and the edge that it would leave by. */
const MARGIN = 8;

/** Keeps an editor as high as the free space of its page, and the line that is being written in sight. */
@Injectable()
export class CoreEditorHeightFitter implements OnDestroy {
    private resizes?: ResizeObserver;
    private element?: HTMLElement;
    private area?: HTMLElement;
    private content?: HTMLElement;

    start(element: HTMLElement, area: HTMLElement): void {
        this.element = element;
        this.area = area;
        window.visualViewport?.addEventListener('resize', this.maximizeEditorSize);
        // What is resized while sizes are being told counts as an endless loop.
        this.resizes = new ResizeObserver(() => requestAnimationFrame(this.maximizeEditorSize));
        // As long as the page is loading, the editor stands nowhere.
        this.resizes.observe(element);
        this.maximizeEditorSize();
    }

    ngOnDestroy(): void {
        this.resizes?.disconnect();
        this.element = undefined;
        window.visualViewport?.removeEventListener('resize', this.maximizeEditorSize);
    }

    private readonly maximizeEditorSize = (): void => {
        if (!this.element?.offsetParent || !(this.content ??= this.findContent())) {
            return;
        }

        const scroller = getScrollElement(this.content);
        const covered = getCoveredHeight(scroller);
        const height = Math.floor(scroller.clientHeight - covered - getSurroundingHeight(this.element, this.content, scroller));
        const style = height > MIN_HEIGHT ? `${height}px` : '';
        if (this.element.style.height !== style) {
            this.element.style.height = style;
            if (covered && style) {
                // There, the browser has moved the page up to show the field. Now all of it fits.
                window.scrollTo(0, 0);
            }
            revealCaret(this.area!, scroller, covered);
        }
    };

    /** Fields above and below come and go as well, so that their sizes are followed from then on. */
    private findContent(): HTMLElement | undefined {
        const content = this.element!.closest<HTMLElement>('ion-content') ?? undefined;
        if (content) {
            this.resizes!.unobserve(this.element!);
            [content, ...content.children].forEach((box) => this.resizes!.observe(box));
        }

        return content;
    }
}

/** How much of a page lies under the keyboard of an iPhone. Elsewhere the keyboard makes room, and a page that is enlarged hides more. */
function getCoveredHeight(scroller: HTMLElement): number {
    const { height = Infinity, scale = 1 } = window.visualViewport ?? {};

    return scale > 1 ? 0 : Math.max(0, scroller.getBoundingClientRect().bottom + window.scrollY - height);
}

/** The height of all that a page shows besides an element. */
function getSurroundingHeight(element: HTMLElement, content: HTMLElement, scroller: HTMLElement): number {
    let height = element.getBoundingClientRect().top - content.getBoundingClientRect().top + scroller.scrollTop;
    for (let box: Element = element; box !== content; box = box.parentElement!) {
        const { bottom } = box.getBoundingClientRect();
        const { paddingBottom, borderBottomWidth } = getComputedStyle(box.parentElement!);
        const lowest = Math.max(bottom, ...Array.from(box.parentElement!.children, getLowerEdge));
        height += lowest - bottom + parseFloat(paddingBottom) + parseFloat(borderBottomWidth);
    }

    return height;
}

function getLowerEdge(element: Element): number {
    const { marginBottom, position } = getComputedStyle(element);

    return /absolute|fixed/.test(position) ? 0 : element.getBoundingClientRect().bottom + parseFloat(marginBottom);
}

/** Scrolls the text, and the page around it, until the line with the caret can be seen. */
function revealCaret(area: HTMLElement, scroller: HTMLElement, covered: number): void {
    const selection = window.getSelection();
    const node = selection?.focusNode;
    if (!node || document.activeElement !== area || !area.contains(node)) {
        return;
    }

    const [line] = selection.getRangeAt(0).getClientRects();
    let { bottom } = line ?? getElement(node)!.getBoundingClientRect();
    for (const box of [area, scroller]) {
        const edge = box.getBoundingClientRect().bottom - (box === scroller ? covered : 0) - MARGIN;
        const before = box.scrollTop;
        if (bottom > edge) {
            box.scrollTop += bottom - edge;
            bottom -= box.scrollTop - before;
        }
    }
}
