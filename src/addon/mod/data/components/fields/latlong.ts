import { ChangeDetectionStrategy, Component, computed, inject } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';
import { CoreInputErrorsComponent } from '@components/input-errors/input-errors';
import { CoreEditorFieldDraftDirective } from '@core/editor/components/field-draft/field-draft';
import { CoreLinkDirective } from '@directives/link';
import { DeviceInformation } from '@device/information';
import { CoreScreen } from '@navigation/screen';
import { CoreAppProvider } from '@providers/app';
import { CoreGeolocationError, CoreGeolocationErrorReason, CoreGeolocationProvider } from '@providers/geolocation';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

import { AddonModDataFieldPluginComponent } from '../../classes/field-component';
import { AddonModDataFieldLatlongHandler, readPlace } from '../../fields/latlong-handler';

const ERRORS: Record<CoreGeolocationErrorReason, string> = {
    [CoreGeolocationErrorReason.PermissionDenied]: 'addon.mod_data.locationpermissiondenied',
    [CoreGeolocationErrorReason.LocationNotEnabled]: 'addon.mod_data.locationnotenabled',
};

@Component({
    selector: 'addon-mod-data-field-latlong',
    template: `
        @if (isEdited()) {
            <div class="addon-mod-data-place">
                <label>
                    <input
                        type="text"
                        maxlength="10"
                        dir="ltr"
                        [id]="elementId()"
                        [attr.aria-required]="isRequired()"
                        [formControl]="getControl('0')"
                        [core-field-draft]="drafts()[0]"
                        [attr.aria-label]="'addon.mod_data.latitude' | translate"
                    />
                    <span aria-hidden="true">°N</span>
                </label>
                <label>
                    <input
                        type="text"
                        maxlength="10"
                        dir="ltr"
                        [attr.aria-required]="isRequired()"
                        [formControl]="getControl('1')"
                        [core-field-draft]="drafts()[1]"
                        [attr.aria-label]="'addon.mod_data.longitude' | translate"
                    />
                    <span aria-hidden="true">°E</span>
                </label>
            </div>
            @if (showGeolocation) {
                <ion-button fill="outline" size="small" (click)="getLocation($event)">
                    <core-icon slot="start" name="locate" />
                    {{ 'addon.mod_data.mylocation' | translate }}
                </ion-button>
            }
            <core-input-errors [errorText]="error()" />
        } @else if (isForm()) {
            <input
                type="text"
                [id]="elementId()"
                [formControl]="getControl()"
                [placeholder]="field().name"
                [attr.aria-label]="field().name"
            />
        } @else {
            <a core-link [href]="link()">{{ text() }}</a>
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreEditorFieldDraftDirective,
        CoreIconComponent,
        CoreInputErrorsComponent,
        CoreLinkDirective,
        IonButton,
        ReactiveFormsModule,
        TranslatePipe,
    ],
})
export class AddonModDataFieldLatlongComponent extends AddonModDataFieldPluginComponent {
    private readonly app = inject(CoreAppProvider);
    private readonly device = inject(DeviceInformation);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly geolocation = inject(CoreGeolocationProvider);
    private readonly handler = inject(AddonModDataFieldLatlongHandler);
    private readonly screen = new CoreScreen();

    protected readonly drafts = computed(() => ['0', '1'].map((part) => this.createDraft(part)));
    protected readonly showGeolocation = !this.app.isDesktop();
    protected readonly text = computed(() => this.handler.getText(this.field(), this.value()));
    /** Opens the device's map, or one on the web: computers and iPhones know no addresses of places. */
    protected readonly link = computed(() => {
        const { north, east } = readPlace(this.value())!;
        const place = `${north.toFixed(4)},${east.toFixed(4)}`;

        switch (this.device.system) {
            case 'android':
                return `geo:${place}`;
            case 'ios':
                return `https://maps.apple.com/?ll=${place}&near=${place}`;
            default:
                return `https://www.openstreetmap.org/?mlat=${north.toFixed(4)}&mlon=${east.toFixed(4)}&zoom=15`;
        }
    });

    protected async getLocation(event: Event): Promise<void> {
        event.preventDefault();
        const loading = this.domUtils.showModalLoading('addon.mod_data.gettinglocation', true);
        try {
            const { latitude, longitude } = await loading.orCancel(this.geolocation.getCoordinates());
            // To some ten centimetres, which is more than devices know.
            [latitude, longitude].forEach((degrees, index) => {
                const control = this.getControl(String(index));
                control.setValue(String(Number(degrees.toFixed(6))));
                control.markAsDirty();
            });
        } catch (error) {
            const message = error instanceof CoreGeolocationError ? ERRORS[error.reason] : undefined;
            if (message) {
                void this.domUtils.showErrorModal(message, true);
            } else {
                this.screen.showError(error, 'addon.mod_data.errorgettinglocation');
            }
        } finally {
            loading.dismiss();
        }
    }
}
