/*
 * Lets the navigation be tried out with a single page that opens further copies of itself. Each
 * copy gets a number as its input: a push on the same stack adds 1, while a modal starts at ten
 * times the number, so page 3 leads to 4 or to 30. What a modal gives back is kept as the answer
 * on the page that opened it.
 */
import { ChangeDetectionStrategy, Component, computed, inject, input, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonList } from '@ionic/angular/ion-list';
import { IonToggle } from '@ionic/angular/ion-toggle';

import { CoreHeaderComponent } from '@components/header/header';
import { CoreModalRef, CoreModals } from '@navigation/modals';
import { NAV_PAGE, NavController } from '@navigation/nav-controller';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

const PAGE = 'CoreExamplesStackPage';

/** A page that opens itself, on its own stack or in a modal, and may ask before it is left. */
@Component({
    selector: 'page-core-examples-stack',
    templateUrl: './stack.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreHeaderComponent, IonContent, IonItem, IonList, IonToggle],
})
export class CoreExamplesStackPage {
    readonly number = input(1);

    protected readonly nav = inject(NavController);
    /**
     * Null when the page stands on an ordinary stack and not in a modal.
     */
    readonly modal = inject<CoreModalRef<number>>(CoreModalRef, { optional: true });
    protected readonly asks = signal(false);
    protected readonly answer = signal<number | undefined>(undefined);

    private readonly page = inject(NAV_PAGE);
    private readonly modals = inject(CoreModals);
    private readonly domUtils = inject(CoreDomUtilsProvider);

    /** The pages of this kind that stand below this one. */
    protected readonly below = computed(() => {
        const pages = this.nav.pages();

        // Only pages before this one count, and those of other kinds are left out.
        return pages.slice(0, pages.indexOf(this.page)).filter(({ name }) => name === PAGE);
    });

    /**
     * Completes at once unless the question is switched on. Otherwise it waits for the dialog, and
     * a rejection from there is passed on to the caller.
     */
    async ionViewCanLeave(): Promise<void> {
        if (this.asks()) {
            await this.domUtils.showConfirm('Leave this page?');
        }
    }

    protected openNext(): void {
        void this.nav.push(PAGE, { number: this.number() + 1 });
    }

    /**
     * Waits for the result of the modal, and each new one replaces the answer before it.
     */
    protected async openModal(): Promise<void> {
        this.answer.set(await this.modals.open(PAGE, { number: this.number() * 10 }));
    }
}
