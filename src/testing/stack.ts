import { NavChange, NavController, NavPage, NavView } from '@app/nav/nav-controller';
import { CorePageHooks } from '@app/nav/page-host';

/** A stack of pages without a screen, to see where a service leads. */
export class TestStack implements NavView {
    readonly controller: NavController = new NavController(this, async () => class {});

    /** The names of the pages, from the first to the one shown. */
    get names(): string[] {
        return this.controller.pages().map(({ name }) => name);
    }

    get top(): NavPage | undefined {
        return this.controller.active();
    }

    async show({ removeStart = 0, removeCount = 0, insertStart = 0, insert = [] }: NavChange): Promise<boolean> {
        const pages = [...this.controller.pages()];
        pages.splice(removeStart, removeCount);
        pages.splice(insertStart < 0 ? pages.length : insertStart, 0, ...insert.map(({ page }) => page));
        this.controller.setShown(pages);

        return true;
    }

    instanceOf(_page: NavPage): CorePageHooks | undefined {
        return undefined;
    }

    isVisible(): boolean {
        return true;
    }
}
