import { ChangeDetectionStrategy, Component, computed, input, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';
import { CoreConstants } from '@singletons/constants';

/** The download state of a package or file as one control. It says what was tapped; its host downloads. */
@Component({
    selector: 'core-download-refresh',
    template: `
        @if (isBusy()) {
            <ion-spinner name="crescent" [attr.aria-label]="'core.downloading' | translate" />
        } @else if (enabled()) {
            @if (status() === downloadStatus) {
                <ion-button
                    fill="clear"
                    color="dark"
                    (click)="download($event, false)"
                    [attr.aria-label]="'core.download' | translate"
                >
                    <core-icon slot="icon-only" name="cloud-download-outline" />
                </ion-button>
            } @else if (canRefresh()) {
                <ion-button
                    fill="clear"
                    color="dark"
                    (click)="download($event, true)"
                    [attr.aria-label]="'core.refresh' | translate"
                >
                    <core-icon slot="icon-only" name="refresh" />
                </ion-button>
            } @else if (status() === downloadedStatus) {
                <core-icon
                    class="core-icon-downloaded"
                    name="cloud-done-outline"
                    color="success"
                    role="status"
                    [label]="'core.downloaded' | translate"
                />
            }
        }
    `,
    styles: `
        :host {
            display: inline-flex;
            align-items: center;
            justify-content: center;
            min-width: var(--core-target);
            min-height: var(--core-target);
        }

        ion-button {
            margin: 0;
            --padding-start: 10px;
            --padding-end: 10px;
        }

        core-icon,
        ion-spinner {
            font-size: 22px;
            width: 22px;
            height: 22px;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreIconComponent, IonButton, IonSpinner, TranslatePipe],
})
export class CoreDownloadRefreshComponent {
    readonly status = input<string>();
    readonly enabled = input<unknown>(false);
    readonly loading = input<unknown>(true);
    /** Whether a downloaded package is known to be current, so that no refresh is offered. */
    readonly canTrustDownload = input<unknown>(false);
    /** True for a refresh, false for a first download. */
    readonly action = output<boolean>();

    protected readonly downloadStatus = CoreConstants.NOT_DOWNLOADED;
    protected readonly downloadedStatus = CoreConstants.DOWNLOADED;
    protected readonly isBusy = computed(() => !!this.loading() || this.status() === CoreConstants.DOWNLOADING);
    protected readonly canRefresh = computed(
        () =>
            this.status() === CoreConstants.OUTDATED || (this.status() === CoreConstants.DOWNLOADED && !this.canTrustDownload()),
    );

    protected download(event: Event, refresh: boolean): void {
        event.preventDefault();
        event.stopPropagation();
        this.action.emit(refresh);
    }
}
