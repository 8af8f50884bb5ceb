import { ChangeDetectionStrategy, Component, inject, input, OnInit, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';
import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
import { CoreContentLinksAction, CoreContentLinksDelegate } from '@core/contentlinks/providers/delegate';
import { NavController } from '@navigation/nav-controller';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUrlUtilsProvider } from '@providers/utils/url';

/** The buttons that open what a notification is about. */
@Component({
    selector: 'addon-notifications-actions',
    template: `
        @for (action of actions(); track $index) {
            <ion-button fill="clear" size="small" (click)="run(action)">
                <core-icon slot="start" [name]="action.icon ?? ''" />
                {{ action.message ?? '' | translate }}
            </ion-button>
        }
    `,
    host: { '[hidden]': '!actions().length' },
    styles: `
        :host:not([hidden]) {
            display: flex;
            flex-wrap: wrap;
        }

        core-icon {
            margin-inline-end: var(--core-space-1);
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreIconComponent, IonButton, TranslatePipe],
})
export class AddonNotificationsActionsComponent implements OnInit {
    readonly contextUrl = input<string>();
    readonly courseId = input<number>();
    /** More about the notification; its `appurl` leads more precisely than the page of the site. */
    readonly data = input<Record<string, unknown>>();

    protected readonly actions = signal<readonly CoreContentLinksAction[]>([]);

    private readonly links = inject(CoreContentLinksHelperProvider);
    private readonly linksDelegate = inject(CoreContentLinksDelegate);
    private readonly nav = inject(NavController, { optional: true }) ?? undefined;
    private readonly sites = inject(CoreSitesProvider);
    private readonly urls = inject(CoreUrlUtilsProvider);

    async ngOnInit(): Promise<void> {
        for (const url of [this.getAppUrl(), this.contextUrl()]) {
            const actions = url ? await this.linksDelegate.getActionsFor(url, this.courseId(), undefined, this.data()) : [];
            if (actions.length) {
                const siteId = this.sites.getCurrentSiteId();
                // On another site the same numbers mean other things.
                const openElsewhere = async () => void (await this.links.handleLink(url!, undefined, this.nav));
                this.actions.set(
                    actions.map((action) => (action.sites.includes(siteId) ? action : { ...action, action: openElsewhere })),
                );

                return;
            }
        }
        if (this.getAppUrl() || this.contextUrl()) {
            this.actions.set([{ message: 'core.view', icon: 'eye', action: () => this.defaultAction() }]);
        }
    }

    /** Opens the site's page in the browser, for which the app has no screen. */
    async defaultAction(): Promise<void> {
        const url = this.getAppUrl() || this.contextUrl();
        if (url && this.urls.isHttpURL(url)) {
            await this.sites.getCurrentSite()?.openInBrowserWithAutoLoginIfSameSite(url);
        }
    }

    protected run(action: CoreContentLinksAction): void {
        void action.action(undefined, this.nav);
    }

    private getAppUrl(): string | undefined {
        const url = this.data()?.['appurl'];

        // Any other scheme could start something on the device.
        return typeof url === 'string' && this.urls.isHttpURL(url) ? url : undefined;
    }
}
