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
        let range = this.getRange() ?? this.range;
        if (!range || !this.area.contains(range.commonAncestorContainer)) {
            range = document.createRange();
            range.selectNodeContents(this.area.lastElementChild ?? this.area);
            range.collapse(false);
        }
        this.area.focus({ preventScroll: true });
        this.select(range);
    }

    select(range: Range): void {
        const selection = window.getSelection();
        selection?.removeAllRanges();
        selection?.addRange(range);
    }
}
