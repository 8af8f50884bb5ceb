import { ChangeDetectionStrategy, Component, inject, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { injectOpeningNav } from '@components/split-view/split-view-ref';
import { CoreBlockBaseComponent } from '@core/block/classes/base-block-component';
import { CoreExternalContentDirective } from '@directives/external-content';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreNamePipe } from '@pipes/name';
import { CoreWindow } from '@providers/window';

import { AddonBlockStripComponent } from '../../components/strip/strip';
import { AddonBlockRecentlyAccessedItem, AddonBlockRecentlyAccessedItemsProvider } from '../providers/recentlyaccesseditems';

/** What the user opened last, as a row of cards. */
@Component({
    selector: 'addon-block-recentlyaccesseditems',
    templateUrl: './recentlyaccesseditems.html',
    styleUrl: './recentlyaccesseditems.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreNamePipe,
        AddonBlockStripComponent,
        CoreExternalContentDirective,
        CoreFormatTextDirective,
        CoreLoadErrorComponent,
        TranslatePipe,
    ],
})
export class AddonBlockRecentlyAccessedItemsComponent extends CoreBlockBaseComponent {
    protected readonly items = signal<AddonBlockRecentlyAccessedItem[]>([]);

    private readonly getNav = injectOpeningNav();
    private readonly provider = inject(AddonBlockRecentlyAccessedItemsProvider);

    constructor() {
        super('AddonBlockRecentlyAccessedItemsComponent');
        this.fetchContentDefaultError = 'Error getting recently accessed items data.';
    }

    override invalidateContent(): Promise<void> {
        return this.provider.invalidateRecentItems();
    }

    protected override async fetchContent(): Promise<void> {
        this.items.set(await this.provider.getRecentItems());
        this.screen.loadError.set('');
    }

    protected override showLoadError(error: unknown): void {
        this.screen.showLoadError(error, this.fetchContentDefaultError, this.items().length > 0);
    }

    protected open({ viewurl }: AddonBlockRecentlyAccessedItem): void {
        const url = this.textUtils.decodeHTMLEntities(viewurl);
        CoreWindow.open(url, '', { navCtrl: this.getNav() }).catch((error: unknown) =>
            this.screen.showError(error, 'core.error'),
        );
    }
}
