import { ChangeDetectionStrategy, Component, computed, inject } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreFilesComponent } from '@components/files/files';
import { CoreInputErrorsComponent } from '@components/input-errors/input-errors';
import { CoreAttachmentsComponent } from '@core/fileuploader/components/attachments/attachments';
import { CoreExternalContentDirective } from '@directives/external-content';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

import { AddonModDataFieldPluginComponent } from '../../classes/field-component';
import { AddonModDataFieldPictureHandler, getFileAddress } from '../../fields/file-handlers';

/** A file or a picture. */
@Component({
    selector: 'addon-mod-data-field-file',
    template: `
        @if (isEdited()) {
            <core-attachments
                [files]="files()"
                [maxSize]="maxSize()"
                maxSubmissions="1"
                [component]="component"
                [componentId]="database()!.coursemodule"
                [allowOffline]="true"
                [acceptedTypes]="isPicture() ? 'image' : undefined"
                [required]="isRequired()"
                [draft]="{
                    contextLevel: 'module',
                    contextInstanceId: database()!.coursemodule,
                    extraParams: { entry: entryId() },
                    part: '' + field().id,
                }"
            />
            <core-input-errors [errorText]="error()" />
            @if (isPicture()) {
                <label class="core-field">
                    <span class="core-field-label">{{ 'addon.mod_data.alttext' | translate }}</span>
                    <input type="text" dir="auto" [formControl]="getControl('alttext')" />
                </label>
            }
        } @else if (isForm()) {
            <input
                type="text"
                dir="auto"
                [id]="elementId()"
                [formControl]="getControl()"
                [placeholder]="field().name"
                [attr.aria-label]="field().name"
            />
        } @else if (!isPicture()) {
            <core-files
                [files]="value()?.files?.slice(0, 1)"
                [component]="component"
                [componentId]="database()!.coursemodule"
                [alwaysDownload]="true"
            />
        } @else if (address()) {
            @if (mode() === 'list') {
                <button type="button" class="addon-mod-data-thumb" (click)="open()?.()">
                    <img
                        core-external-content
                        loading="lazy"
                        [src]="address()"
                        [component]="component"
                        [componentId]="database()!.coursemodule"
                        [alt]="value()?.content1 || field().name"
                    />
                </button>
            } @else {
                <img
                    core-external-content
                    [src]="address()"
                    [component]="component"
                    [componentId]="database()!.coursemodule"
                    [alt]="value()?.content1 || ''"
                    [style.width]="width()"
                    [style.height]="height()"
                />
            }
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreAttachmentsComponent,
        CoreExternalContentDirective,
        CoreFilesComponent,
        CoreInputErrorsComponent,
        ReactiveFormsModule,
        TranslatePipe,
    ],
})
export class AddonModDataFieldFileComponent extends AddonModDataFieldPluginComponent {
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly pictures = inject(AddonModDataFieldPictureHandler);

    protected readonly isPicture = computed(() => this.field().type === 'picture');
    protected readonly maxSize = computed(() => parseInt(this.field().param3 ?? '', 10));
    protected readonly address = computed(() => getFileAddress(this.pictures.getFile(this.value(), this.mode() === 'list')));
    protected readonly width = computed(() => this.domUtils.formatPixelsSize(this.field().param1));
    protected readonly height = computed(() => this.domUtils.formatPixelsSize(this.field().param2));
}
