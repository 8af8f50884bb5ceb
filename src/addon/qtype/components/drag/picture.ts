import { ChangeDetectionStrategy, Component, effect, inject, input, model, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import type { CoreQuestionContext } from '@core/question/providers/question-helper';
import { CoreLinkDirective } from '@directives/link';
import { CoreFilepoolFiles } from '@providers/filepool/files';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUrlUtilsProvider } from '@providers/utils/url';
import { type CorePictureSize, getPictureSize } from '@singletons/picture-size';

/**
 * The picture of a question, never larger than it is, and what lies on it. What stands inside is shown once the picture is there, and
 * is placed in per cent of it: so it stays where it belongs, whatever the size of the screen.
 */
@Component({
    selector: 'addon-qtype-picture',
    template: `
        @if (browserUrl(); as url) {
            <p dir="auto">{{ 'core.question.errorpicturewithheld' | translate }}</p>
            <ion-button fill="outline" size="small" [attr.href]="url" core-link>{{
                'core.openinbrowser' | translate
            }}</ion-button>
        } @else if (hasFailed()) {
            <core-load-error inline [message]="'core.question.errorpicture' | translate" (retry)="$event(load())" />
        } @else {
            @if (address(); as address) {
                <img alt="" draggable="false" [src]="address" (load)="loaded($event)" (error)="hasFailed.set(true)" />
            }
            @if (size()) {
                <ng-content />
            } @else {
                <ion-spinner [attr.aria-label]="'core.loading' | translate" />
            }
        }
    `,
    styleUrl: './picture.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreLinkDirective, CoreLoadErrorComponent, IonButton, IonSpinner, TranslatePipe],
})
export class AddonQtypePictureComponent {
    readonly src = input.required<string>();
    readonly context = input.required<CoreQuestionContext>();
    /** In pixels of the picture, once it is known. */
    readonly size = model<CorePictureSize>();

    protected readonly address = signal('');
    protected readonly hasFailed = signal(false);
    /** Where the quiz can be answered, if the site hands its files to browsers only. */
    protected readonly browserUrl = signal('');

    private readonly filepool = inject(CoreFilepoolFiles);
    private readonly sites = inject(CoreSitesProvider);
    private readonly urls = inject(CoreUrlUtilsProvider);

    constructor() {
        effect(() => void this.load());
    }

    protected async load(): Promise<void> {
        const url = this.src();
        this.address.set('');
        this.hasFailed.set(!url);
        try {
            const site = await this.sites.getSite();
            const isWithheld = !site.canDownloadFiles() && this.urls.isPluginFileUrl(url);
            const quiz = { id: this.context().contextInstanceId };
            this.browserUrl.set(isWithheld ? site.createSiteUrl('/mod/quiz/view.php', quiz) : '');
            this.address.set(isWithheld ? '' : url && (await this.findAddress(url, site.getId())));
        } catch {
            this.hasFailed.set(true);
        }
    }

    protected async loaded({ target }: Event): Promise<void> {
        const address = this.address();
        const size = await getPictureSize(target as HTMLImageElement);
        if (address === this.address()) {
            this.size.set(size);
            this.hasFailed.set(!size.width);
        }
    }

    /** The copy on the device, if there is one. */
    private async findAddress(url: string, siteId: string): Promise<string> {
        const { component, componentId } = this.context();

        return this.urls.isPluginFileUrl(url)
            ? this.filepool.getSrc({ siteId, url, component, componentId }, { downloadUnknown: true })
            : url;
    }
}
