import { ChangeDetectionStrategy, Component, computed, inject, input, OnInit, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreModals } from '@navigation/modals';
import { CorePages } from '@navigation/pages';
import { CoreLangProvider } from '@providers/lang';
import { CoreSitesProvider } from '@providers/sites';
import { CoreIframeUtilsProvider } from '@providers/utils/iframe';
import { CoreTextUtilsProvider } from '@providers/utils/text';

const PAGES = { CoreRecaptchaModal: () => import('./modal').then((m) => m.CoreRecaptchaModalComponent) };

declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

/** What became of the question in the modal. */
export interface CoreRecaptchaResult {
    /** Whether the answer was given too long ago. */
    expired: boolean;
    value: string;
}

/** Has the user prove to the site that they are a person, and writes the answer into the model of a form. */
@Component({
    selector: 'core-recaptcha',
    template: `
        @if (publicKey()) {
            @if (isOutOfReach()) {
                <p>{{ 'core.login.recaptchaoutofreach' | translate }}</p>
                <ion-button type="button" expand="block" fill="outline" (click)="openPage()">
                    {{ 'core.openinbrowser' | translate }}
                </ion-button>
            } @else if (answer()) {
                <p class="text-success">{{ 'core.answered' | translate }}</p>
            } @else {
                <ion-button type="button" expand="block" fill="outline" (click)="answerRecaptcha()">
                    {{ 'core.resourcedisplayopen' | translate }}
                </ion-button>
            }
            @if (expired()) {
                <p class="text-danger">{{ 'core.login.recaptchaexpired' | translate }}</p>
            }
        }
    `,
    styles: `
        p {
            margin: 0;
        }

        .text-success {
            color: var(--ion-color-success);
        }

        .text-danger {
            color: var(--ion-color-danger);
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [IonButton, TranslatePipe],
})
export class CoreRecaptchaComponent implements OnInit {
    readonly model = input.required<Record<string, unknown>>();
    readonly publicKey = input<string>();
    /** The name of the answer in the model. */
    readonly modelValueName = input('recaptcharesponse');
    /** The current site when absent. */
    readonly siteUrl = input<string>();
    /** Where the site itself asks, for apps that do not learn what was answered in a frame. */
    readonly page = input('');

    protected readonly answer = signal('');
    protected readonly expired = signal(false);
    protected readonly isOutOfReach = computed(() => !!this.page() && !this.iframes.hearsFrame(this.getSiteUrl()));

    private readonly modals = inject(CoreModals);
    private readonly iframes = inject(CoreIframeUtilsProvider);
    private readonly lang = inject(CoreLangProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);

    constructor() {
        inject(CorePages).register(PAGES);
    }

    ngOnInit(): void {
        this.answer.set(String(this.model()[this.modelValueName()] ?? ''));
    }

    async answerRecaptcha(): Promise<void> {
        const language = await this.lang.getCurrentLanguage();
        const src = this.textUtils.concatenatePaths(this.getSiteUrl(), `webservice/recaptcha.php?lang=${language}`);
        const result = await this.modals.open('CoreRecaptchaModal', { src }, { fullscreen: true });
        if (result) {
            this.expired.set(result.expired);
            this.model()[this.modelValueName()] = result.value;
            this.answer.set(result.value);
        }
    }

    protected openPage(): void {
        void this.sites
            .getCurrentSite()
            ?.openInBrowserWithAutoLogin(this.textUtils.concatenatePaths(this.getSiteUrl(), this.page()));
    }

    private getSiteUrl(): string {
        return this.siteUrl() || this.sites.getCurrentSite()?.getURL() || '';
    }
}
