import { AfterViewInit, ChangeDetectionStrategy, Component, computed, DoCheck, ElementRef, inject, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreTrackedList } from '@classes/tracked-list';
import { CoreFileComponent } from '@components/file/file';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreLocalFileComponent } from '@components/local-file/local-file';
import { CoreMarkRequiredComponent } from '@components/mark-required/mark-required';
import type { CoreEditorDraftIdentity } from '@core/editor/classes/draft-keeper';
import { CoreFilesDraft } from '../../classes/files-draft';
import { CoreAttachment, CoreFileUploaderProvider } from '../../providers/fileuploader';
import { CoreFileUploaderHelperProvider } from '../../providers/fileuploader-helper';
import { FileEntry } from '@device/files';
import { CoreAppProvider } from '@providers/app';
import type { CoreFilepoolComponentId } from '@providers/filepool/records';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreWSExternalFile } from '@providers/ws';

/**
 * The files of a form. It adds and removes them in the host's own list; sending them is up to the host. The form hears of it by the event
 * `core-attachments-change`, as it does of changes in its fields.
 */
@Component({
    selector: 'core-attachments',
    templateUrl: './attachments.html',
    styleUrl: './attachments.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreFileComponent, CoreIconComponent, CoreLocalFileComponent, CoreMarkRequiredComponent, IonButton, TranslatePipe],
})
export class CoreAttachmentsComponent implements AfterViewInit, DoCheck {
    readonly files = input.required<CoreAttachment[]>();
    /** Bytes of one file: 0 is what the site lets the user send, -1 no limit. */
    readonly maxSize = input<number | string | null>();
    /** How many files; a negative number is no limit. */
    readonly maxSubmissions = input<number | string | null>();
    readonly component = input<string>();
    readonly componentId = input<CoreFilepoolComponentId>();
    /** Whether files may be added without a network. */
    readonly allowOffline = input<unknown>();
    readonly acceptedTypes = input<string | null>();
    readonly required = input<unknown>();
    /** Tells what is added here from other drafts. Without it, that goes when the app is stopped. */
    readonly draft = input<Omit<CoreEditorDraftIdentity, 'elementId'> & { part?: string }>();

    private readonly app = inject(CoreAppProvider);
    private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly sites = inject(CoreSitesProvider);
    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly text = inject(CoreTextUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly uploader = inject(CoreFileUploaderProvider);
    private readonly uploaderHelper = inject(CoreFileUploaderHelperProvider);
    private readonly list = new CoreTrackedList<CoreAttachment>();

    private readonly begun = new CoreFilesDraft(this.files, (work) => this.change(work));

    protected readonly entries = computed(() =>
        this.list.entries().map((file) => {
            const isOffline = !!file.offline;

            return 'name' in file && file.name && !isOffline
                ? { key: file, local: file as FileEntry }
                : { key: file, remote: asSiteFile(file), isOffline };
        }),
    );
    /** The limit of one file, as far as it is known. No activity takes more than its site. */
    private readonly sizeLimit = computed(() => {
        const maxSize = toNumber(this.maxSize());
        const siteLimit = this.sites.getCurrentSite()?.getInfo()?.usermaxuploadfilesize ?? 0;

        return maxSize === 0 || (siteLimit > 0 && siteLimit < maxSize) ? siteLimit : maxSize;
    });
    protected readonly maxSizeReadable = computed(() => {
        const limit = this.sizeLimit();
        if (limit > 0) {
            return this.text.bytesToSize(limit, 2);
        }

        return this.translate.instant(toNumber(this.maxSize()) === -1 || limit === -1 ? 'core.unlimited' : 'core.unknown');
    });
    private readonly maxFiles = computed(() => toNumber(this.maxSubmissions()));
    /** Empty when there is no limit. */
    protected readonly maxSubmissionsReadable = computed(() => {
        const maxFiles = this.maxFiles();

        return isNaN(maxFiles) ? this.translate.instant('core.unknown') : maxFiles < 0 ? '' : String(maxFiles);
    });
    protected readonly canAdd = computed(() => !(this.maxFiles() >= 0) || this.entries().length < this.maxFiles());
    protected readonly fileTypes = computed(() => this.uploader.prepareFiletypeList(this.acceptedTypes() ?? ''));

    /** Types that the app does not know are left to the site: an empty list would leave nothing to choose. */
    private readonly acceptedMimetypes = computed(() => {
        const mimetypes = this.fileTypes()?.mimetypes;

        return mimetypes?.length ? mimetypes : undefined;
    });

    ngAfterViewInit(): void {
        const draft = this.draft();
        if (draft) {
            const { part, ...identity } = draft;
            this.begun.follow(this.element, identity, part && `_${part}`);
        }
    }

    ngDoCheck(): void {
        this.list.check(this.files());
    }

    async add(): Promise<void> {
        const allowOffline = !!this.allowOffline() && this.allowOffline() !== 'false';
        if (!allowOffline && !this.app.isOnline()) {
            await this.dom.showErrorModal('core.fileuploader.errormustbeonlinetoupload', true);

            return;
        }

        try {
            await this.uploaderHelper.selectFile(
                this.sizeLimit(),
                allowOffline,
                undefined,
                this.acceptedMimetypes(),
                async (chosen) => {
                    const file = await this.begun.keep(chosen);
                    this.change((files) => files.push(file));
                },
            );
        } catch (error) {
            await this.dom.showErrorModalDefault(error, 'core.fileuploader.errorselectingfile', true);
        }
    }

    async delete(file: CoreAttachment, askConfirm = false): Promise<void> {
        if (askConfirm) {
            try {
                await this.dom.showDeleteConfirm('core.confirmdeletefile');
            } catch {
                return;
            }
        }

        // The list may have changed while the user was asked.
        this.change((files) => files.includes(file) && files.splice(files.indexOf(file), 1));
    }

    renamed(file: CoreAttachment, { file: newFile }: { file: FileEntry }): void {
        this.change((files) => files.includes(file) && files.splice(files.indexOf(file), 1, newFile));
    }

    private change(work: (files: CoreAttachment[]) => void): void {
        work(this.files());
        this.list.check(this.files());
        this.begun.changed();
        this.element.dispatchEvent(new CustomEvent('core-attachments-change', { bubbles: true }));
    }
}

function toNumber(value: number | string | null | undefined): number {
    return value === null || value === undefined ? NaN : Number(value);
}

/** What waits to be sent is shown like a file of the site. */
function asSiteFile(file: CoreAttachment): CoreWSExternalFile & { toURL?: () => string } {
    return 'toURL' in file ? { filename: file.name, toURL: () => file.toURL() } : file;
}
