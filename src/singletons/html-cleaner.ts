export interface CoreHtmlCleanerOptions {
    /** Whether frames, forms and media may stay. Default true; dialogs, titles and the like want plain text with marks only. */
    rich?: boolean;
}

/** The one place that decides what HTML from a site, or from anyone else, may hold. See "HTML from a site" in ARCHITECTURE.md. */
export class CoreHtmlCleaner {
    /** The HTML without anything that runs or leaves its place. */
    static clean(_html: string, _options: CoreHtmlCleanerOptions = {}): string {
        throw new Error('Not built yet.');
    }

    /** The same as nodes, which saves parsing the text once more. */
    static cleanToFragment(_html: string, _options: CoreHtmlCleanerOptions = {}): DocumentFragment {
        throw new Error('Not built yet.');
    }

    /** Whether an address of a link may be followed: no script, no page made of data. */
    static isSafeLink(_url: string): boolean {
        throw new Error('Not built yet.');
    }

    /** Whether an address may be shown in a frame: http, https and stored files. */
    static isSafeFrameUrl(_url: string): boolean {
        throw new Error('Not built yet.');
    }
}
