/*
 * Lists the examples on one side of a split view and opens the chosen one on the other. The list
 * is drawn from a constant, whose page names serve as the key of each row, as the mark of the
 * current one and as the page to push. The signal with the selected name and the content of the
 * split view are changed together, both on opening and on emptying, so that the list and the other
 * side agree.
 */
import { ChangeDetectionStrategy, Component, signal, viewChild } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';

import type { CorePage } from '@navigation/pages';
import { CoreComponentsModule } from '@components/components.module';
import { CoreHeaderComponent } from '@components/header/header';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreSplitViewComponent } from '@components/split-view/split-view';

/** What the examples are about, each on a page of its own beside this list. */
const examples = [
    {
        page: 'CoreExamplesTabsPage',
        icon: 'browsers-outline',
        name: 'Tabs, buttons and menus',
        about: 'core-tabs, core-context-menu',
    },
    {
        page: 'CoreExamplesTextsPage',
        icon: 'document-text-outline',
        name: 'Texts and files',
        about: 'core-format-text, core-files',
    },
    {
        page: 'CoreExamplesFormsPage',
        icon: 'create-outline',
        name: 'Fields and messages',
        about: 'core-input-errors, core-send-message-form',
    },
    {
        page: 'CoreExamplesWritingPage',
        icon: 'pencil-outline',
        name: 'Writing',
        about: 'core-rich-text-editor',
    },
    {
        page: 'CoreExamplesPeoplePage',
        icon: 'people-outline',
        name: 'People and long lists',
        about: 'core-user-avatar, core-infinite-loading',
    },
    {
        page: 'CoreExamplesNumbersPage',
        icon: 'stats-chart-outline',
        name: 'Numbers, clocks and states',
        about: 'core-chart, core-timer',
    },
    {
        page: 'CoreExamplesStackPage',
        icon: 'layers-outline',
        name: 'Pages and modals',
        about: 'NavController, CoreModals',
    },
] as const;

/**
 * A row that is not selected gets null for aria-current, which makes Angular leave the attribute
 * out; false would be written as the text "false". Rows are tracked by page name, so two examples
 * must not share a page.
 */
@Component({
    selector: 'page-core-examples-index',
    template: `
        <core-header [heading]="'core.examples.title' | translate">
            <core-context-menu end>
                <core-context-menu-item
                    content="Empty the other side"
                    iconDescription="close-circle-outline"
                    (action)="close()"
                />
            </core-context-menu>
        </core-header>
        <core-split-view>
            <ion-content>
                <ion-list>
                    @for (example of examples; track example.page) {
                        <ion-item button [attr.aria-current]="selected() === example.page || null" (click)="open(example.page)">
                            <core-icon slot="start" [name]="example.icon" />
                            <ion-label class="ion-text-wrap">
                                <h2>{{ example.name }}</h2>
                                <p>{{ example.about }}</p>
                            </ion-label>
                        </ion-item>
                    }
                </ion-list>
            </ion-content>
        </core-split-view>
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreComponentsModule,
        CoreHeaderComponent,
        CoreIconComponent,
        IonContent,
        IonItem,
        IonLabel,
        IonList,
        TranslatePipe,
    ],
})
export class CoreExamplesIndexPage {
    /**
     * Templates reach only members of the class, hence this second name for the constant. Its "as
     * const" keeps each page name a literal type, so that the compiler can check the names against
     * CorePage where the template calls open.
     */
    protected readonly examples = examples;
    /**
     * Holds the name of the opened page. No row is marked before the first one is opened.
     */
    protected readonly selected = signal('');

    /**
     * Found by its class in this component's own template. It may be read only once the view
     * exists, which holds for both methods below, as they answer clicks.
     */
    private readonly splitviewCtrl = viewChild.required(CoreSplitViewComponent);

    /**
     * The row is marked at once, without waiting for the push to end, and the promise of the push
     * is dropped on purpose. Opening another example simply moves the mark.
     */
    protected open(page: CorePage): void {
        this.selected.set(page);
        void this.splitviewCtrl().push(page);
    }

    /**
     * The mark has to go along with the page; otherwise the list would still name a current
     * example with nothing open beside it.
     */
    protected close(): void {
        this.selected.set('');
        this.splitviewCtrl().emptyDetails();
    }
}
