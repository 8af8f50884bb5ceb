import { CoreContentLinksAction, CoreContentLinksHandler } from '../providers/delegate';

/** Recognises links by a pattern; what a handler does with them is its own. */
export class CoreContentLinksHandlerBase implements CoreContentLinksHandler {
    name = 'CoreContentLinksHandlerBase';
    priority = 0;
    checkAllUsers = false;
    featureName = '';
    /** What stands behind the address of the site: "/mod/quiz/view.php". */
    pattern?: RegExp;

    getActions(
        _siteIds: string[],
        _url: string,
        _params: Record<string, string>,
        _courseId?: number,
        _data?: unknown,
    ): CoreContentLinksAction[] | Promise<CoreContentLinksAction[]> {
        return [];
    }

    handles(url: string): boolean {
        return !!this.pattern && url.search(this.pattern) >= 0;
    }

    getSiteUrl(url: string): string | undefined {
        const position = this.pattern ? url.search(this.pattern) : -1;

        return position >= 0 ? url.slice(0, position) : undefined;
    }

    isEnabled(_siteId: string, _url: string, _params: Record<string, string>, _courseId?: number): boolean | Promise<boolean> {
        return true;
    }
}
