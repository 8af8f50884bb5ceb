import { inject, NgModule } from '@angular/core';

import { NAV_PAGE, NavChange, NavController, NavPage, NavView } from '@navigation/nav-controller';
import type { CorePageHooks } from '@navigation/page-host';

/** A stack of pages without a screen, to see where a service leads. */
export class TestStack implements NavView {
    readonly controller: NavController;
    /** What pages have besides their template, by name. */
    hooks: Record<string, CorePageHooks> = {};

    constructor(parent?: NavController, place?: NavPage) {
        this.controller = new NavController(this, async () => class {}, parent, place);
    }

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

    instanceOf({ name }: NavPage): CorePageHooks | undefined {
        return this.hooks[name];
    }

    update(): void {}

    isVisible(): boolean {
        return true;
    }
}

/** Gives a page something to stand on. */
@NgModule({
    providers: [
        { provide: TestStack, useFactory: () => new TestStack() },
        { provide: NavController, useFactory: () => inject(TestStack).controller },
        { provide: NAV_PAGE, useValue: { name: 'Test', params: {} } },
    ],
})
export class TestStackModule {}
