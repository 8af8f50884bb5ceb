import { ChangeDetectionStrategy, Component, inject, input, OnInit, output, signal } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreFilterProvider } from '@providers/filter/filter';
import { CoreSitesProvider } from '@providers/sites';

/** Lets the user choose one of the accounts in the app. */
@Component({
    selector: 'core-site-picker',
    template: `
        <ion-item>
            <ion-select
                interface="action-sheet"
                [label]="'core.site' | translate"
                [value]="selectedSite()"
                [cancelText]="'core.cancel' | translate"
                (ionChange)="select($event.detail.value)"
            >
                @for (site of sites(); track site.id) {
                    <ion-select-option [value]="site.id">{{ site.label }}</ion-select-option>
                }
            </ion-select>
        </ion-item>
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [IonItem, IonSelect, IonSelectOption, TranslatePipe],
})
export class CoreSitePickerComponent implements OnInit {
    /** The account selected at first; by default the current one. */
    readonly initialSite = input<string>();
    readonly siteSelected = output<string>();

    protected readonly selectedSite = signal<string | undefined>(undefined);
    protected readonly sites = signal<{ id: string; label: string }[]>([]);

    private readonly filters = inject(CoreFilterProvider);
    private readonly sitesProvider = inject(CoreSitesProvider);
    private readonly translate = inject(TranslateService);

    async ngOnInit(): Promise<void> {
        this.selectedSite.set(this.initialSite() || this.sitesProvider.getCurrentSiteId() || undefined);
        const accounts = await this.sitesProvider.getSites().catch(() => []);
        if (!this.selectedSite() && accounts.length) {
            this.select(accounts[0].id);
        }

        const options = { clean: true, singleLine: true, filter: false };
        this.sites.set(
            await Promise.all(
                accounts.map(async ({ id, fullName, siteName }) => {
                    const sitename = await this.filters.formatText(siteName ?? '', options, [], id).catch(() => siteName);

                    return { id, label: this.translate.instant('core.fullnameandsitename', { fullname: fullName, sitename }) };
                }),
            ),
        );
    }

    protected select(siteId: string): void {
        this.selectedSite.set(siteId);
        this.siteSelected.emit(siteId);
    }
}
