import { CoreFilterDefaultHandler } from '@providers/filter/default-filter';

/** A filter that the site applies before it sends a text: the app knows it, and has nothing to do. */
export class AddonFilterSiteHandler extends CoreFilterDefaultHandler {
    readonly needsMarks = true;

    constructor(
        override name: string,
        override filterName: string,
    ) {
        super();
    }

    override shouldBeApplied(): boolean {
        return false;
    }
}
