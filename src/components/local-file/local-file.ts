import {
    ChangeDetectionStrategy,
    Component,
    computed,
    effect,
    ElementRef,
    EventEmitter,
    inject,
    input,
    linkedSignal,
    output,
    Output,
    signal,
    viewChild,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { getShownName } from '@components/file/file-name';
import { CoreIconComponent } from '@components/icon/icon';
import { DeviceFileError, FileEntry } from '@device/files';
import { CoreAutoFocusDirective } from '@directives/auto-focus';
import { CoreFileProvider } from '@providers/file';
import { CoreFileHelperProvider } from '@providers/file-helper';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreMimetypeUtilsProvider } from '@providers/utils/mimetype';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreTimeUtilsProvider } from '@providers/utils/time';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { isSecondClick } from '@singletons/second-click';

/** A file of the device in a list. It opens on a tap; its host may let it be renamed and deleted. */
@Component({
    selector: 'core-local-file',
    templateUrl: './local-file.html',
    styleUrls: ['../file/file-row.scss', './local-file.scss'],
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreAutoFocusDirective, CoreIconComponent, IonButton, TranslatePipe],
})
export class CoreLocalFileComponent {
    readonly file = input.required<FileEntry>();
    /** Whether the user may rename and delete the file. */
    readonly manage = input<unknown>();
    /** Whether a tap is for the host, and opens nothing. */
    readonly overrideClick = input<unknown>();
    /** The file is gone from the device. */
    // eslint-disable-next-line @angular-eslint/no-output-on-prefix -- templates of sites know it by this name
    readonly onDelete = output<void>();
    /** The file has another name, and so another entry. */
    // eslint-disable-next-line @angular-eslint/no-output-on-prefix -- templates of sites know it by this name
    readonly onRename = output<{ file: FileEntry }>();
    /** This form tells whether anybody listens. */
    // eslint-disable-next-line @angular-eslint/no-output-on-prefix -- templates of sites know it by this name
    @Output() readonly onClick = new EventEmitter<void>();

    private readonly files = inject(CoreFileProvider);
    private readonly fileHelper = inject(CoreFileHelperProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly text = inject(CoreTextUtilsProvider);
    private readonly time = inject(CoreTimeUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly mimetypes = inject(CoreMimetypeUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly formElement = viewChild<ElementRef<HTMLFormElement>>('form');

    /** The file as it is now; a host need not take over its new name. */
    private readonly entry = linkedSignal(() => this.file());
    protected readonly fileName = computed(() => this.entry().name);
    protected readonly shownName = computed(() => getShownName(this.fileName()));
    protected readonly fileIcon = computed(() => this.mimetypes.getFileIcon(this.fileName()));
    /** Empty for a file outside the app's folder. On a full device its host may move it. */
    private readonly relativePath = () => this.files.removeBasePath(this.entry().toURL());
    /** Files of other apps are not ours to change. */
    protected readonly canChange = computed(() => this.utils.isTrueOrOne(this.manage()) && !!this.relativePath());
    protected readonly size = signal('');
    protected readonly timemodified = signal('');
    protected readonly editMode = signal(false);
    protected readonly newFileName = signal('');

    constructor() {
        effect(() => void this.loadMetadata(this.file()));
    }

    async fileClicked(event: Event): Promise<void> {
        if (this.editMode()) {
            return;
        }
        event.preventDefault();
        event.stopPropagation();
        if (isSecondClick(event)) {
            return;
        }
        if (this.utils.isTrueOrOne(this.overrideClick()) && this.onClick.observed) {
            this.onClick.emit();

            return;
        }

        try {
            if (!this.fileHelper.isOpenableInApp(this.entry())) {
                await this.fileHelper.showConfirmOpenUnsupportedFile();
            }
            await this.utils.openFile(this.entry().toURL());
        } catch (error) {
            await this.dom.showErrorModal(error);
        }
    }

    async changeName(newName: string, event: Event): Promise<void> {
        event.preventDefault();
        event.stopPropagation();
        const name = newName.trim();
        const siteId = this.sites.getCurrentSiteId();
        if (name === this.fileName()) {
            this.dom.triggerFormCancelledEvent(this.formElement(), siteId);
            this.editMode.set(false);

            return;
        }
        if (!name || /^\.{1,2}$|[/\\]/.test(name)) {
            await this.dom.showErrorModal('core.errorfilename', true);

            return;
        }

        const loading = this.dom.showModalLoading();
        try {
            const path = this.relativePath();
            const newPath = this.text.concatenatePaths(this.files.getFileAndDirectoryFromPath(path).directory, name);
            const isTaken = await this.utils.promiseWorks(this.files.getFile(newPath));
            if (isTaken) {
                await this.dom.showErrorModal('core.errorfileexistssamename', true);

                return;
            }

            const file = await this.files.moveFile(path, newPath);
            this.dom.triggerFormSubmittedEvent(this.formElement(), false, siteId);
            this.entry.set(file);
            this.editMode.set(false);
            this.onRename.emit({ file });
        } catch (error) {
            await this.dom.showErrorModalDefault(error, 'core.errorrenamefile', true);
        } finally {
            loading.dismiss();
        }
    }

    async deleteFile(event: Event): Promise<void> {
        event.preventDefault();
        event.stopPropagation();
        try {
            await this.dom.showDeleteConfirm('core.confirmdeletefile');
            const loading = this.dom.showModalLoading('core.deleting', true);
            try {
                await this.files.removeFile(this.relativePath()).catch((error) => {
                    // One that is gone already must not stay in the list.
                    if (!(error instanceof DeviceFileError && error.code === DeviceFileError.NOT_FOUND)) {
                        throw error;
                    }
                });
                this.onDelete.emit();
            } finally {
                loading.dismiss();
            }
        } catch (error) {
            await this.dom.showErrorModalDefault(error, 'core.errordeletefile', true);
        }
    }

    protected startEditing(event: Event): void {
        event.preventDefault();
        event.stopPropagation();
        this.newFileName.set(this.fileName());
        this.editMode.set(true);
    }

    protected label(key: string): string {
        return this.translate.instant('core.labelled', { label: this.translate.instant(key), value: this.shownName() });
    }

    private async loadMetadata(file: FileEntry): Promise<void> {
        const metadata = await this.files.getMetadata(file).catch(() => undefined);
        if (file === this.file()) {
            this.size.set(metadata ? this.text.bytesToSize(metadata.size, 2) : '');
            this.timemodified.set(
                metadata ? this.time.userDate(metadata.modificationTime.getTime(), 'core.strftimedatetimeshort') : '',
            );
        }
    }
}
