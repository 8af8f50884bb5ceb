/** Where the user writes in an edited text, also while the focus is elsewhere. */
export class CoreEditorCaret {
    private range?: Range;

    constructor(private readonly area: HTMLElement) {}

    /** The selected part of the text, or the place of the caret. Nothing if the user is elsewhere. */
    getRange(): Range | undefined {
        const selection = window.getSelection();
        const range = selection?.rangeCount ? selection.getRangeAt(0) : undefined;

        return range && this.area.contains(range.commonAncestorContainer) ? range : undefined;
    }

    /** To be called whenever the selection of the page changes. */
    follow(): void {
        this.range = this.getRange()?.cloneRange() ?? this.range;
    }

    /** Brings the user back to where they were, or else to the end of the text. */
    restore(): void {
        const isThere = !!this.getRange();
        this.area.focus({ preventScroll: true });
        if (isThere) {
            // To select it anew would undo the styles that were chosen for the next words.
            return;
        }
        let { range } = this;
        if (!range || !this.area.contains(range.commonAncestorContainer)) {
            range = document.createRange();
            range.selectNodeContents(this.area.lastElementChild ?? this.area);
            range.collapse(false);
        }
        this.select(range);
    }

    /** How many letters of the text lie before the caret. A selection counts as none. */
    countTextBefore(): number {
        const range = this.getRange();
        if (!range?.collapsed) {
            return 0;
        }
        const before = document.createRange();
        before.setStart(this.area, 0);
        before.setEnd(range.startContainer, range.startOffset);

        return before.toString().length;
    }

    /** Moves the caret on by some letters, into the words that follow. */
    moveOn(letters: number): void {
        const place = this.countTextBefore() + letters;
        const texts = document.createTreeWalker(this.area, NodeFilter.SHOW_TEXT);
        for (let passed = 0; letters > 0 && texts.nextNode();) {
            const text = texts.currentNode as Text;
            if (passed + text.length >= place) {
                window.getSelection()?.collapse(text, place - passed);

                return;
            }
            passed += text.length;
        }
    }

    select(range: Range): void {
        const selection = window.getSelection();
        selection?.removeAllRanges();
        selection?.addRange(range);
    }
}
