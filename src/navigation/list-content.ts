import { CoreListPart, CoreListPlace, CorePagedList } from '@classes/paged-list';

import { CorePageContent } from './page-content';

/** The content of a page, or of a part of one, that is a list which comes in parts. To be made in a field of the page. */
export class CoreListContent<Entry> extends CorePageContent<void> {
    readonly list: CorePagedList<Entry>;

    /**
     * @param read Reads the part that begins at a place.
     * @param getId Tells entries apart.
     * @param errorMessage Key of the text for a failure without a message of its own.
     * @param invalidate Makes old what is stored. With it, people can pull the page down to see the list anew, from its top.
     */
    constructor(
        read: (place: CoreListPlace) => Promise<CoreListPart<Entry>>,
        getId: (entry: Entry) => unknown,
        errorMessage?: string,
        invalidate?: () => Promise<unknown>,
    ) {
        const list = new CorePagedList(read, getId, (error) => this.screen.showLoadError(error, this.errorMessage, true));
        const startOver = () => {
            list.startOver();

            return invalidate!();
        };
        super(() => list.load(), errorMessage, invalidate && startOver);
        this.list = list;
    }

    override reset(): void {
        super.reset();
        this.list.reset();
    }

    protected override hasContent(): boolean {
        return this.list.entries().length > 0;
    }
}
