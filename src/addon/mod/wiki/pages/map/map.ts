import { ChangeDetectionStrategy, Component, computed, inject, input } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonNote } from '@ionic/angular/ion-note';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreHeaderComponent } from '@components/header/header';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreLongListComponent } from '@components/long-list/long-list';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreModalRef } from '@navigation/modals';
import { CoreUnsentPipe } from '@pipes/unsent';
import { CoreTextUtilsProvider } from '@providers/utils/text';

import type { AddonModWikiListedPage } from '../../providers/records';
import { groupByLetter } from './letters';

/** A letter, or a page below it. */
interface MapRow {
    label?: string;
    page?: AddonModWikiListedPage;
}

/** All pages of a wiki by their first letters. Closes with the one that the user chose, or with "home". */
@Component({
    selector: 'page-addon-mod-wiki-map',
    templateUrl: './map.html',
    styles: `
        core-format-text {
            display: inline;
        }

        ion-note {
            display: flex;
            gap: var(--core-space-1);
            align-items: center;
            font-size: 0.875rem;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreFormatTextDirective,
        CoreHeaderComponent,
        CoreIconComponent,
        CoreLongListComponent,
        CoreUnsentPipe,
        IonContent,
        IonItem,
        IonItemDivider,
        IonLabel,
        IonList,
        IonNote,
        TranslatePipe,
    ],
})
export class AddonModWikiMapPage {
    readonly pages = input<AddonModWikiListedPage[]>([]);
    /** Id of the page that is shown. */
    readonly selected = input<number>();
    readonly hasHome = input(false);
    readonly moduleId = input<number>();
    readonly courseId = input<number>();

    readonly modal = inject<CoreModalRef<AddonModWikiListedPage | 'home'>>(CoreModalRef);
    private readonly language = inject(TranslateService).getCurrentLang() ?? undefined;
    protected readonly textUtils = inject(CoreTextUtilsProvider);
    protected readonly rows = computed(() =>
        groupByLetter(this.pages(), this.language).flatMap(({ label, pages }): MapRow[] => [
            { label },
            ...pages.map((page) => ({ page })),
        ]),
    );
}
